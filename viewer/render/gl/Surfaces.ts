import { BackSide, DoubleSide, FrontSide, type Side } from '../../foundation/three'
import { RenderTarget } from '../RenderTarget'
import { cloneUniforms, type Sampled, type ShaderRecord, type UniformSet } from '../ShaderRecord'
import type { ViewerMaterial } from '../ViewerMaterial'
import type { GlState } from './GlState'
import { type Illumination, SURROUNDING_UNIFORMS } from './Illumination'
import type { Program } from './Program'
import type { Programs } from './Programs'
import { isInvisible, PAINT_VECTORS, vectorsOf } from './paints'
import type { Normals, Variant } from './programHeaders'
import type { Targets } from './Targets'
import type { Textures } from './Textures'
import { type ActiveUniform, sendUniform } from './uniforms'
import type { View } from './View'

/** How a shape is drawn. */
export interface Pass {
  program: Program
  /** It is drawn once for each. */
  sides: readonly Side[]
  /** Channel of texture coordinates, from 0. */
  uvChannel: number
  isWireframe: boolean
}

/** What is drawn with one program: an object of a scene, or parts of a model. */
export interface Shape {
  normals: Normals
  /** Whether it is many parts at once, which the shader finds in textures. */
  hasParts: boolean
  /** What these are painted with, if not all with the same material. */
  paints: readonly ViewerMaterial[]
  draw(pass: Pass): void
}

const ONE_PASS: Record<Side, readonly Side[]> = {
  [FrontSide]: [FrontSide],
  [BackSide]: [BackSide],
  [DoubleSide]: [DoubleSide],
}
/** What is behind comes first. */
const BACK_TO_FRONT: readonly Side[] = [BackSide, FrontSide]

function isGlass({ transparent, side, depthTest, forceSinglePass }: ViewerMaterial): boolean {
  return transparent && side === DoubleSide && depthTest && !forceSinglePass
}

/** Whether a shape is drawn in one pass that has both sides, the backs first. */
export function showsBackFirst(material: ViewerMaterial): boolean {
  return isGlass(material) && !material.decals?.length
}

/** Brings materials to the GPU: chooses the program, sends what it doesn't have yet, and draws shapes with it. */
export class Surfaces {
  /** The same record for every pass: most runs are short. */
  private readonly pass = { sides: ONE_PASS[FrontSide], uvChannel: 0, isWireframe: false } as Pass
  private material: ViewerMaterial | null = null
  private readonly variant = { cutplanes: 0, normals: 'none', hasParts: false, hasPaints: false } as Variant
  private readonly paints = new Float32Array(4 * PAINT_VECTORS)
  /** Counts what `begin` starts. */
  private call = 0
  /** Of shaders whose materials have no uniforms of their own: refilled for each material. */
  private readonly shared = new WeakMap<ShaderRecord, UniformSet>()

  constructor(
    private readonly gl: WebGL2RenderingContext,
    private readonly state: GlState,
    private readonly view: View,
    private readonly programs: Programs,
    private readonly textures: Textures,
    private readonly targets: Targets,
  ) {}

  /** After a change of view, target or light. */
  begin(illumination: Illumination): void {
    this.variant.illumination = illumination
    this.call++
    this.material = null
  }

  /** Draws a shape with its decals. */
  draw(material: ViewerMaterial, shape: Shape): void {
    const sides = isGlass(material) ? BACK_TO_FRONT : ONE_PASS[material.side]
    if (!material.decals?.length) {
      this.drawPass(material, shape, sides)
      return
    }
    for (const side of sides) {
      this.drawPass(material, shape, ONE_PASS[side])
      for (const { uv, material: decal } of material.decals) {
        this.drawPass(decal, shape, ONE_PASS[decal.side], uv)
      }
    }
  }

  private drawPass(material: ViewerMaterial, shape: Shape, sides: readonly Side[], uvChannel = 0): void {
    if (!isInvisible(material)) shape.draw(this.use(material, shape, sides, uvChannel))
  }

  private use(material: ViewerMaterial, shape: Shape, sides: readonly Side[], uvChannel: number): Pass {
    const { variant, state, pass } = this
    variant.normals = shape.normals
    variant.hasParts = shape.hasParts
    variant.hasPaints = shape.paints.length > 0
    variant.cutplanes = material.cutplanes?.length ?? 0
    const program = this.programs.programOf(material, variant)
    if (program !== pass.program || material !== this.material) {
      this.material = material
      state.setMaterial(material)
      state.useProgram(program.handle)
      this.targets.activate(program.slots)
      this.sendUniforms(program, material)
    }
    if (variant.hasPaints) this.sendPaints(program, shape.paints)
    pass.program = program
    pass.sides = sides
    pass.uvChannel = uvChannel
    pass.isWireframe = material.wireframe
    return pass
  }

  /** A program is shared: it remembers whose values it holds. */
  private sendUniforms(program: Program, material: ViewerMaterial): void {
    const { view } = this
    const { lights, surroundings: common } = this.variant.illumination
    const own = this.uniformsOf(material)
    material.refreshUniforms(own)
    const surroundings = material.takesLighting ? common : own
    const { samplers } = program
    for (let i = 0; i < samplers.length; i++) {
      const { name, type, unit } = samplers[i]
      const source = SURROUNDING_UNIFORMS.has(name) ? surroundings : own
      this.bindTexture(unit, type, source[name]?.value as Sampled)
    }

    if (program.viewVersion !== view.version) this.send(program.view, view.uniforms)
    if (program.lightsFrom !== lights) this.send(program.lights, lights)
    if (program.surroundingsFrom !== surroundings || surroundings === own) {
      this.send(program.surroundings, surroundings)
    }
    // Values of a material may change between two calls, but not within one.
    if (program.call !== this.call || program.ownFrom !== material) this.send(program.own, own)
    program.call = this.call
    program.viewVersion = view.version
    program.lightsFrom = lights
    program.surroundingsFrom = surroundings
    program.ownFrom = material
  }

  private sendPaints({ parts }: Program, materials: readonly ViewerMaterial[]): void {
    const { paints } = this
    const size = 4 * vectorsOf(materials[0])
    for (let i = 0; i < materials.length; i++) materials[i].writePaint(paints, i * size)
    this.gl.uniform4fv(parts.paints, paints, 0, materials.length * size)
  }

  private send(uniforms: readonly ActiveUniform[], values: UniformSet): void {
    for (let i = 0; i < uniforms.length; i++) {
      sendUniform(this.gl, uniforms[i], values[uniforms[i].name]?.value)
    }
  }

  private bindTexture(unit: number, type: number, value: Sampled): void {
    if (value instanceof RenderTarget) this.targets.bindTexture(unit, value)
    else this.textures.bind(unit, type === this.gl.SAMPLER_CUBE, value ?? null)
  }

  private uniformsOf({ uniforms, shader }: ViewerMaterial): UniformSet {
    const known = uniforms ?? this.shared.get(shader)
    if (known) return known
    const made = cloneUniforms(shader.uniforms)
    this.shared.set(shader, made)
    return made
  }
}
