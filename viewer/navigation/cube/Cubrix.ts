import { whenLanguageChanges } from '../../foundation/i18n'
import { runtime } from '../../foundation/runtime'
import { Vector3 } from '../../foundation/three'
import { GlimmetWebGLRenderer } from '../../render/GlimmetWebGLRenderer'
import { NoContextError } from '../../render/gl/Device'
import type { Gyrel } from '../Gyrel'
import type { OrientationCube } from '../GyrelView'
import { CUBE_SIZE, CubeScene } from './CubeScene'
import { loadLabels } from './pictures'

/** A small labelled cube in a corner of the viewer, which turns with the building. */
export class Cubrix implements OrientationCube {
  /** The face, edge or corner that the view went to last. */
  currentFace = 'front'
  width = 0
  height = 0
  /** Makes the cube smaller. */
  compass = false
  viewScaleFactorCompass = 1.5
  /** From the cube's camera to its centre. */
  viewScale = 3.5 * CUBE_SIZE
  wantHomeButton = false
  wantRollArrows = true
  wantContextMenu = true
  renderer: GlimmetWebGLRenderer | null
  readonly center = new Vector3()

  private readonly scene: CubeScene
  private readonly end = new AbortController()
  private labelsAsked = 0
  private readonly direction = new Vector3()
  private readonly up = new Vector3()

  constructor(
    _tagId: string,
    readonly gyrel: Gyrel,
    private readonly cubeContainer: HTMLElement,
    localizeResourcePath: string,
  ) {
    gyrel.setCube(this)
    this.scene = new CubeScene(this.redraw)
    this.renderer = createRenderer()
    if (this.renderer) {
      this.renderer.autoClear = false
      this.renderer.onContextRestored = this.redraw
      cubeContainer.append(this.renderer.domElement)
    }
    void this.showLabels(localizeResourcePath)
    const { signal } = this.end
    signal.addEventListener(
      'abort',
      whenLanguageChanges(() => void this.showLabels(runtime.LOCALIZATION_REL_PATH)),
    )
    this.refreshCube()
  }

  get camera() {
    return this.scene.camera
  }

  /** May run twice. */
  dtor(): void {
    this.end.abort()
    this.renderer?.dispose()
    this.renderer = null
  }

  /** Measures the container again. */
  refreshCube(): void {
    const { offsetWidth: width, offsetHeight: height } = this.cubeContainer
    this.width = width
    this.height = height
    if (width > 0 && height > 0) this.scene.setAspect(width / height)
    this.renderer?.setSize(width, height)
    this.redraw()
  }

  render(): void {
    if (!this.renderer || this.width === 0 || this.height === 0) return
    const { gyrel, compass, viewScale, viewScaleFactorCompass } = this
    const { cubeFront, sceneUpDirection, center, camera } = gyrel
    const toCube = (vector: Vector3) =>
      vector.set(cubeFront.dot(vector), sceneUpDirection.dot(vector), -gyrel.sceneFrontDirection.dot(vector))
    this.scene.look(
      toCube(this.direction.subVectors(center, camera.position)),
      toCube(this.up.copy(camera.up)),
      compass ? viewScale * viewScaleFactorCompass : viewScale,
    )
    this.scene.draw(this.renderer, { arrows: gyrel.isFaceView(), icons: true, wanted: this })
  }

  private readonly redraw = () => this.gyrel.drawCube()

  private async showLabels(folder: string): Promise<void> {
    const asked = ++this.labelsAsked
    const labels = await loadLabels(folder)
    if (labels && asked === this.labelsAsked && this.renderer) this.scene.setLabels(labels)
  }
}

/** A device without a GPU context has no cube. */
function createRenderer(): GlimmetWebGLRenderer | null {
  try {
    return new GlimmetWebGLRenderer({ alpha: true, antialias: true })
  } catch (error) {
    if (error instanceof NoContextError) return null
    throw error
  }
}
