import {
  BoxGeometry,
  BufferAttribute,
  BufferGeometry,
  type Camera,
  Color,
  DoubleSide,
  FrontSide,
  type Material,
  Mesh,
  NoBlending,
  NormalBlending,
  OrthographicCamera,
  Scene,
  Vector3,
  Vector4,
} from '../../foundation/three'
import type { RenderBatch } from '../../scene/RenderBatch'
import { BasicMaterial } from '../BasicMaterial'
import type { GlimmetWebGLRenderer } from '../GlimmetWebGLRenderer'
import { RenderTarget } from '../RenderTarget'
import { ShaderMaterial } from '../ShaderMaterial'
import { GroundDepthShader, GroundShadowBlurShader, GroundShadowColorShader } from '../shaders/groundShaders'
import { JovShaderPass } from './JovShaderPass'

interface GroundShadowOptions {
  /** Side of the shadow's picture, in texels. */
  texSize?: number
  /** Distance of the blur's taps, in texels. */
  pixScale?: number
  /** Taps to each side. */
  blurRadius?: number
  /** Shows the box that casts the shadow. */
  debug?: boolean
}

/**
 * A soft shadow below a model. A camera under the ground looks up and keeps for each point how near the lowest
 * surface above it is; a quad on the ground shows that, whatever the viewer's camera does.
 */
export class GroundShadow {
  private readonly camera = new OrthographicCamera()
  private readonly scene = new Scene()
  private readonly target: RenderTarget
  private readonly spareTarget: RenderTarget
  /** The last finished shadow, which stays until the next one is finished. */
  private readonly shownTarget: RenderTarget
  /** Where the shadow lies that is being drawn. */
  private readonly next = { center: new Vector3(), scale: new Vector3() }
  private readonly depthMaterial = new ShaderMaterial(GroundDepthShader, {
    side: DoubleSide,
    blending: NoBlending,
  })
  private readonly colorMaterial = new ShaderMaterial(GroundShadowColorShader, {
    side: FrontSide,
    transparent: true,
    blending: NormalBlending,
    depthWrite: false,
  })
  private readonly blurAcross = new JovShaderPass(GroundShadowBlurShader, 'tDepth')
  private readonly blurAlong = new JovShaderPass(GroundShadowBlurShader, 'tDepth')
  private bufferValid = false

  constructor(
    private readonly renderer: GlimmetWebGLRenderer,
    { texSize, pixScale, blurRadius, debug }: GroundShadowOptions = {},
  ) {
    const size = texSize || 64
    this.target = new RenderTarget(size, size, { isSmooth: true, hasDepth: true })
    this.spareTarget = this.target.clone()
    this.shownTarget = this.target.clone()
    this.colorMaterial.uniforms.tDepth.value = this.shownTarget
    for (const { material } of [this.blurAcross, this.blurAlong]) {
      material.defines.KERNEL_SCALE = ((pixScale || 1) / size).toFixed(4)
      material.defines.KERNEL_RADIUS = (blurRadius || 7).toFixed(2)
    }
    this.blurAcross.material.defines.HORIZONTAL = 1
    this.addToScene(new Mesh(groundQuad(), this.colorMaterial))
    if (debug) {
      const green = new BasicMaterial({ color: new Color(0, 1, 0), wireframe: true })
      this.addToScene(new Mesh(new BoxGeometry(), green))
    }
    this.setTransform(new Vector3(), new Vector3(1, 1, 1), new Vector3(0, 1, 0))
  }

  /**
   * The box that casts the shadow: its centre, and its extents along the camera's up (x), along `lookDir` (y) and
   * along the camera's right (z). `lookDir` points from the ground up. Counts for the shadow that is drawn from now on.
   */
  setTransform(center: Vector3, size: Vector3, lookDir: Vector3, upDir?: Vector3): void {
    const { camera } = this
    camera.left = -size.z / 2
    camera.right = size.z / 2
    camera.top = size.x / 2
    camera.bottom = -size.x / 2
    camera.near = 1
    camera.far = size.y + 1
    camera.updateProjectionMatrix()
    camera.position.copy(center).addScaledVector(lookDir, -(size.y / 2 + 1))
    if (upDir) camera.up.copy(upDir)
    camera.lookAt(center)
    this.next.center.copy(center)
    this.next.scale.set(size.z, size.x, size.y)
  }

  /** Adds a scene or batch to the shadow; ghosts cast none. */
  renderIntoShadow(scene: Scene | RenderBatch): void {
    const { overrideMaterial } = scene
    if ((overrideMaterial as Material | null)?.transparent) return
    scene.overrideMaterial = this.depthMaterial
    this.renderer.render(scene, this.camera, this.target)
    scene.overrideMaterial = overrideMaterial as Material | null
  }

  /** When everything is in the shadow. */
  postprocess(): void {
    this.blurAlong.render(this.renderer, this.spareTarget, this.target)
    this.blurAcross.render(this.renderer, this.shownTarget, this.spareTarget)
    this.bufferValid = true
    for (const object of this.scene.children) {
      object.position.copy(this.next.center)
      object.quaternion.copy(this.camera.quaternion)
      object.scale.copy(this.next.scale)
    }
  }

  /** Has its programs linked. A picture can do without them at first. */
  prepare(): void {
    const { renderer, depthMaterial, colorMaterial, blurAcross, blurAlong } = this
    renderer.prepare([depthMaterial], true, true)
    renderer.prepare([colorMaterial, blurAcross.material, blurAlong.material], false, true)
  }

  /** Draws each step once, and all but nothing, into a target that the next picture clears. */
  rehearse(target: RenderTarget): void {
    const { renderer, camera, scene } = this
    renderer.onOnePixel(() => {
      this.blurAlong.render(renderer, this.spareTarget, this.target)
      this.blurAcross.render(renderer, this.shownTarget, this.spareTarget)
      renderer.render(scene, camera, target)
    })
  }

  /** Onto the screen without a target. */
  renderShadow(camera: Camera, target?: RenderTarget | null): void {
    if (this.bufferValid) this.renderer.render(this.scene, camera, target ?? undefined)
  }

  /** Begins anew. What is shown stays. */
  clear(): void {
    const { renderer } = this
    const color = renderer.getClearColor().clone()
    const alpha = renderer.getClearAlpha()
    renderer.setClearColor(new Color(0, 0, 0), 0)
    renderer.clearTarget(this.target, true, true, false)
    renderer.setClearColor(color, alpha)
  }

  /** Nothing is shown until another shadow is finished. */
  forget(): void {
    this.bufferValid = false
  }

  setColor({ r, g, b }: Color): void {
    const shadow = this.colorMaterial.uniforms.uShadowColor.value
    shadow.set(r, g, b, shadow.w)
  }

  getColor(): Color {
    const { x, y, z } = this.colorMaterial.uniforms.uShadowColor.value
    return new Color(x, y, z)
  }

  setAlpha(alpha: number): void {
    this.colorMaterial.uniforms.uShadowColor.value.w = alpha
  }

  getAlpha(): number {
    return this.colorMaterial.uniforms.uShadowColor.value.w
  }

  /** Links what draws the shadow of a model that so many planes cut. Else the first one would hold up the page. */
  prepareCut(count: number): void {
    const cutplanes = Array.from({ length: count }, () => new Vector4())
    const cut = (material: ShaderMaterial) => [Object.assign(material.clone(), { cutplanes })]
    this.renderer.prepare(cut(this.depthMaterial), true)
    this.renderer.prepare(cut(this.colorMaterial))
  }

  /** World space; on the positive side of a plane the shadow isn't shown. */
  setCutPlanes(planes: Vector4[] | null): void {
    this.colorMaterial.cutplanes = planes
  }

  /** There is something to show. */
  isValid(): boolean {
    return this.bufferValid
  }

  /** For its owner to give it the model's cut planes. */
  getDepthMaterial(): ShaderMaterial {
    return this.depthMaterial
  }

  dispose(): void {
    this.target.dispose()
    this.spareTarget.dispose()
    this.shownTarget.dispose()
    this.depthMaterial.dispose()
    this.colorMaterial.dispose()
    this.blurAcross.dispose()
    this.blurAlong.dispose()
  }

  private addToScene(mesh: Mesh): void {
    mesh.frustumCulled = false
    this.scene.add(mesh)
  }
}

/** Lies in the near plane of the shadow's camera and faces up, away from it. */
function groundQuad(): BufferGeometry {
  const corners = [-0.5, -0.5, 0.5, -0.5, 0.5, 0.5, 0.5, 0.5, 0.5, 0.5, -0.5, 0.5]
  const quad = new BufferGeometry()
  quad.setAttribute('position', new BufferAttribute(new Float32Array(corners), 3))
  quad.setAttribute('uv', new BufferAttribute(new Float32Array([0, 0, 0, 1, 1, 1, 1, 0]), 2))
  quad.setIndex([0, 1, 2, 2, 3, 0])
  return quad
}
