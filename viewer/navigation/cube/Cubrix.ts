import { markOwn } from '../../foundation/dom'
import { whenLanguageChanges } from '../../foundation/i18n'
import { runtime } from '../../foundation/runtime'
import { Vector3 } from '../../foundation/three'
import { GlimmetWebGLRenderer } from '../../render/GlimmetWebGLRenderer'
import { NoContextError } from '../../render/gl/Device'
import type { Gyrel } from '../Gyrel'
import type { OrientationCube } from '../GyrelView'
import { CubeInput, type Place, type PointedCube } from './CubeInput'
import { CUBE_SIZE, CubeScene } from './CubeScene'
import { Fade } from './Fade'
import { loadLabels } from './loadLabels'

/**
 * A small labelled cube over the viewer, which turns with the building. A click on a face, an edge or a corner shows the
 * building from there, and a drag turns it. The engine moves the camera, and asks for a drawing after every change.
 */
export class Cubrix implements OrientationCube, PointedCube {
  /** The face, edge or corner that the view went to last. */
  currentFace = 'front'
  /** Of the drawing, in CSS pixels; 0 while it is hidden. */
  width = 0
  height = 0
  /** Milliseconds; without a time above 0 nothing can be dragged. */
  animSpeed = 500
  animate = true
  /** Shows the cube smaller. */
  compass = false
  viewScaleFactorCompass = 1.5
  /** From the cube's camera to its centre. */
  viewScale = 3.5 * CUBE_SIZE
  draggable = true
  wantHomeButton = false
  wantRollArrows = true
  wantContextMenu = true
  inactiveOpacity = 0.5
  /** Of the cube, in its own frame. */
  readonly center = new Vector3()
  /** Null where the device gives no GPU context. */
  renderer: GlimmetWebGLRenderer | null

  private readonly scene: CubeScene
  private readonly fade: Fade
  private readonly input: CubeInput
  private readonly end = new AbortController()
  /** The last request for labels; only its answer counts. */
  private wanted: Promise<unknown> | null = null
  private readonly ahead = new Vector3()
  private readonly up = new Vector3()
  private readonly towardsFront = new Vector3()

  /** `localizeResourcePath` is the folder with the labels of the current language. */
  constructor(
    _tagId: string,
    readonly gyrel: Gyrel,
    private readonly cubeContainer: HTMLElement,
    localizeResourcePath: string,
  ) {
    gyrel.setCube(this)
    const { signal } = this.end
    const redraw = () => gyrel.drawCube()
    this.scene = new CubeScene(redraw)
    // Like the viewer, for a page that comes back.
    addEventListener('pageshow', redraw, { signal })
    this.renderer = createRenderer()
    if (this.renderer) {
      this.renderer.autoClear = false
      this.renderer.onContextRestored = redraw
      cubeContainer.append(markOwn(this.renderer.domElement))
    }
    this.fade = new Fade(this, cubeContainer)
    this.input = new CubeInput(this, cubeContainer, this.scene, this.fade, signal)
    this.useTransparency(true)

    void this.showLabels(localizeResourcePath)
    const stop = whenLanguageChanges(() => void this.showLabels(runtime.LOCALIZATION_REL_PATH))
    signal.addEventListener('abort', stop)

    // Also tells when an element around the cube is hidden. A hidden cube draws nothing.
    const sizes = new ResizeObserver(() => this.measure())
    sizes.observe(cubeContainer)
    signal.addEventListener('abort', () => sizes.disconnect())
    this.refreshCube()
    // Clicks may come before the first drawing.
    this.aim()
  }

  /** May run twice. */
  dtor(): void {
    this.end.abort()
    this.fade.use(false)
    this.renderer?.dispose()
    this.renderer = null
    if (this.gyrel.cube === this) this.gyrel.setCube(null)
  }

  get camera() {
    return this.scene.camera
  }

  // --- Input ------------------------------------------------------------------------------------------------

  /** Highlights what a click at that place would hit. */
  processMouseMove(event: Place): void {
    this.input.hover(event)
  }

  /** Lets the cube fade while the mouse is away. */
  useTransparency(on: boolean): void {
    this.fade.use(on)
  }

  get prevCoords(): Place | null {
    return this.input.last
  }

  get prevX(): number | undefined {
    return this.input.last?.clientX
  }

  get prevY(): number | undefined {
    return this.input.last?.clientY
  }

  get mouseMoveSave(): Place | null {
    return this.input.waiting
  }

  // --- Drawing ----------------------------------------------------------------------------------------------

  /** The size is the container's, whatever is given. */
  setSize(_width: number, _height: number): void {
    this.refreshCube()
  }

  refreshCube(): void {
    this.measure()
    this.gyrel.drawCube()
  }

  /** For the next display frame, also as its callback; whoever wants a drawing asks the engine's `drawCube`. */
  readonly render = (): void => {
    const { renderer, gyrel, fade } = this
    this.aim()
    if (!renderer || this.width === 0 || this.height === 0) return
    this.scene.draw(renderer, {
      arrows: !fade.isAway && !gyrel.currentlyAnimating && gyrel.isFaceView(),
      icons: !fade.isAway,
      wanted: this,
    })
  }

  /** Looks at the cube as the viewer's camera looks at the building. */
  private aim(): void {
    const { gyrel, compass, viewScale, viewScaleFactorCompass } = this
    const ahead = this.inCubeFrame(this.ahead.subVectors(gyrel.center, gyrel.camera.position))
    const up = this.inCubeFrame(this.up.copy(gyrel.camera.up))
    this.scene.look(ahead, up, compass ? viewScale * viewScaleFactorCompass : viewScale)
  }

  /** Forces a layout, and so never runs in `render`. */
  private measure(): void {
    const { offsetWidth: width, offsetHeight: height } = this.cubeContainer
    if (width === this.width && height === this.height) return
    this.width = width
    this.height = height
    if (width === 0 || height === 0) return
    this.scene.setAspect(width / height)
    this.renderer?.setSize(width, height)
    this.gyrel.drawCube()
  }

  /** From the world to the cube, whose x is the world's right and whose y is its up. */
  private inCubeFrame(vector: Vector3): Vector3 {
    const { cubeFront: right, sceneUpDirection: up } = this.gyrel
    const towardsFront = this.towardsFront.crossVectors(right, up)
    return vector.set(right.dot(vector), up.dot(vector), towardsFront.dot(vector))
  }

  private async showLabels(folder: string): Promise<void> {
    const loading = loadLabels(folder)
    this.wanted = loading
    const labels = await loading
    if (labels && this.wanted === loading && this.renderer) this.scene.setLabels(labels)
  }
}

function createRenderer(): GlimmetWebGLRenderer | null {
  try {
    return new GlimmetWebGLRenderer({ alpha: true, antialias: true })
  } catch (error) {
    if (error instanceof NoContextError) return null
    throw error
  }
}
