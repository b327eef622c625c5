import { Camera, Color, Matrix4, Plane, type Scene, Vector3 } from '../../foundation/three'
import type { RenderBatch } from '../../scene/RenderBatch'
import type { GlimmetWebGLRenderer } from '../GlimmetWebGLRenderer'
import type { RenderCamera } from '../RenderCamera'
import { RenderTarget } from '../RenderTarget'
import { CopyShader } from '../shaders/postShaders'
import { BackgroundPass, meanColor } from './BackgroundPass'
import { GaussianPass } from './GaussianPass'
import { JovShaderPass } from './JovShaderPass'

interface GroundReflectionOptions {
  /** Tint. */
  color?: Color
  alpha?: number
  /** Size of the picture, relative to the canvas in CSS pixels. */
  texScale?: number
  /** Taps to each side. */
  blurRadius?: number
  /** Size of the blur's own target, relative to the picture. */
  blurTexScale?: number
  /** Radians above the ground at which the reflection has its full strength. */
  fadeAngle?: number
}

/**
 * A faint mirror image of the model in the ground below it. It becomes a layer over the background, which is drawn
 * behind everything that the picture holds already.
 */
export class GroundReflection {
  /** The mirrored model, upside down. */
  inTarget!: RenderTarget
  /** The finished layer. */
  outTarget!: RenderTarget

  private readonly options: Required<GroundReflectionOptions>
  private readonly size = { width: 0, height: 0 }
  private readonly ground = new Plane(new Vector3(0, 1, 0), 0)
  private readonly center = new Vector3()
  private readonly background = new BackgroundPass()
  private readonly drawPass = new JovShaderPass(CopyShader)
  private readonly blur: GaussianPass
  private mirrored: (Camera & { worldUpTransform?: Matrix4 }) | undefined
  private isCulled = false

  constructor(
    private readonly renderer: GlimmetWebGLRenderer,
    width: number,
    height: number,
    options: GroundReflectionOptions = {},
  ) {
    this.options = {
      color: new Color(1, 1, 1),
      alpha: 0.3,
      texScale: 0.5,
      blurRadius: 2,
      blurTexScale: 0.5,
      fadeAngle: Math.PI / 18,
      ...options,
    }
    this.blur = new GaussianPass(1, 1, this.options.blurRadius, 1, {
      hasAlpha: true,
      blending: true,
      flipUV: true,
    })
    this.drawPass.material.depthTest = true
    this.setSize(width || 512, height || 512)
    this.setColor(this.options.color)
    this.setAlpha(this.options.alpha)
  }

  /** `upDir` is the ground's unit normal. */
  setTransform(center: Vector3, upDir: Vector3, _scale?: Vector3): void {
    this.center.copy(center)
    this.ground.setFromNormalAndCoplanarPoint(upDir, center)
  }

  /** Of the canvas, in CSS pixels. */
  setSize(width: number, height: number): void {
    const { texScale, blurTexScale } = this.options
    Object.assign(this.size, { width, height })
    this.inTarget?.dispose()
    this.outTarget?.dispose()
    this.inTarget = new RenderTarget(width * texScale, height * texScale, { isSmooth: true, hasDepth: true })
    this.outTarget = this.inTarget.clone()
    this.blur.setSize(width * texScale * blurTexScale, height * texScale * blurTexScale)
  }

  /** Sets up the mirrored view; without one, as seen from below the ground, nothing is drawn. */
  updateCamera(camera: RenderCamera): void {
    const toCamera = new Vector3().subVectors(camera.position, this.center)
    const elevation = Math.PI / 2 - toCamera.angleTo(this.ground.normal)
    this.isCulled = elevation < 0
    if (this.isCulled) return

    const { alpha, fadeAngle } = this.options
    this.blur.setAlpha(fadeAngle > 0 ? (alpha * Math.min(fadeAngle, elevation)) / fadeAngle : alpha)

    camera.updateMatrixWorld()
    const mirrored = Object.assign(new Camera(), { worldUpTransform: camera.worldUpTransform?.clone() })
    mirrored.matrixAutoUpdate = false
    mirrored.matrix.multiplyMatrices(reflection(this.ground), camera.matrixWorld)
    mirrored.matrixWorldNeedsUpdate = true
    // Mirroring turns every triangle round; turning the picture upside down undoes that.
    mirrored.projectionMatrix.copy(camera.projectionMatrix)
    mirrored.projectionMatrix.elements[5] *= -1
    this.mirrored = mirrored
  }

  renderIntoReflection(scene: Scene | RenderBatch): void {
    if (!this.isCulled && this.mirrored) this.renderer.render(scene, this.mirrored, this.inTarget)
  }

  /** Lays the blurred reflection over the background, in `outTarget`. */
  postprocess(camera: RenderCamera): void {
    if (this.isCulled) return
    const { renderer, outTarget, size } = this
    this.background.fill(renderer, camera, size.width, size.height, outTarget)
    this.blur.render(renderer, outTarget, this.inTarget)
  }

  /** Draws the layer behind all that stands in a target. */
  renderReflection(_camera: RenderCamera, target?: RenderTarget | null): void {
    if (this.isCulled) return
    const { context } = this.renderer
    // As far away as the cleared background: anything nearer would cover distant parts of the model.
    context.depthRange(1, 1)
    this.drawPass.render(this.renderer, target, this.outTarget)
    context.depthRange(0, 1)
  }

  clear(): void {
    this.renderer.setClearColor(meanColor(this.renderer.looks), 0)
    this.renderer.clearTarget(this.inTarget, true, true, false)
  }

  // The layer has the background of the renderer's pictures.

  /** Channels from 0 to 1. */
  setClearColors(colorTop: Vector3, colorBottom: Vector3): void {
    this.renderer.looks.change({ colorTop, colorBottom })
  }

  toggleEnvMapBackground(envMapBg: boolean): void {
    this.renderer.looks.change({ envMapBg })
  }

  setEnvRotation(environmentRotation: number): void {
    this.renderer.lighting.change({ environmentRotation })
  }

  isGroundCulled(): boolean {
    return this.isCulled
  }

  setColor(color: Color): void {
    this.options.color = color
    this.blur.setColor(color)
  }

  setAlpha(alpha: number): void {
    this.options.alpha = alpha
    this.blur.setAlpha(alpha)
  }

  cleanup(): void {
    this.blur.cleanup()
    this.background.dispose()
    this.drawPass.dispose()
    this.inTarget.dispose()
    this.outTarget.dispose()
  }
}

function reflection({ normal: { x, y, z }, constant: c }: Plane): Matrix4 {
  // biome-ignore format: a matrix
  return new Matrix4().set(
    1 - 2 * x * x, -2 * x * y, -2 * x * z, -2 * c * x,
    -2 * x * y, 1 - 2 * y * y, -2 * y * z, -2 * c * y,
    -2 * x * z, -2 * y * z, 1 - 2 * z * z, -2 * c * z,
    0, 0, 0, 1,
  )
}
