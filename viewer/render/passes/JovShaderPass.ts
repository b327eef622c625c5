import {
  BufferAttribute,
  BufferGeometry,
  Mesh,
  NoBlending,
  OrthographicCamera,
  Scene,
} from '../../foundation/three'
import type { GlimmetWebGLRenderer } from '../GlimmetWebGLRenderer'
import type { RenderTarget } from '../RenderTarget'
import { ShaderMaterial } from '../ShaderMaterial'
import type { ShaderRecord, UniformSet } from '../ShaderRecord'

/**
 * One triangle that covers the screen: its visible part has texture coordinates from 0 to 1. Each pass has its own,
 * since a geometry knows every renderer that has drawn it.
 */
function screenTriangle(): BufferGeometry {
  return new BufferGeometry()
    .setAttribute('position', new BufferAttribute(new Float32Array([-1, -1, 0, 3, -1, 0, -1, 3, 0]), 3))
    .setAttribute('normal', new BufferAttribute(new Float32Array([0, 0, 1, 0, 0, 1, 0, 0, 1]), 3))
    .setAttribute('uv', new BufferAttribute(new Float32Array([0, 0, 2, 0, 0, 2]), 2))
}

/** Draws a shader over a whole target or the whole screen. */
export class JovShaderPass<Uniforms extends UniformSet = UniformSet> {
  readonly uniforms: Uniforms
  readonly material: ShaderMaterial<Uniforms>
  readonly camera = new OrthographicCamera(-1, 1, 1, -1, 0, 1)
  readonly scene = new Scene()
  readonly quad: Mesh
  renderToScreen = false
  /** For callers; the pass itself draws in any case. */
  enabled = true
  /** Clears the target first. */
  clear = false

  /** `textureID` names the uniform that gets what the pass reads. */
  constructor(
    shader: ShaderRecord<Uniforms>,
    readonly textureID = 'tDiffuse',
  ) {
    this.material = new ShaderMaterial(shader, { blending: NoBlending, depthTest: false, depthWrite: false })
    this.uniforms = this.material.uniforms
    this.quad = new Mesh(screenTriangle(), this.material)
    this.quad.frustumCulled = false
    this.scene.add(this.quad)
  }

  /** Onto the screen without `writeBuffer`. */
  render(
    renderer: GlimmetWebGLRenderer,
    writeBuffer?: RenderTarget | null,
    readBuffer?: RenderTarget | null,
  ): void {
    const input = this.uniforms[this.textureID]
    if (input) input.value = readBuffer ?? null
    const target = this.renderToScreen || !writeBuffer ? undefined : writeBuffer
    renderer.render(this.scene, this.camera, target, target !== undefined && this.clear)
  }

  /** Frees program and geometry; the owner frees the targets. */
  dispose(): void {
    this.material.dispose()
    this.quad.geometry.dispose()
  }
}
