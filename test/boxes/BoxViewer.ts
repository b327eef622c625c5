/*
 * Puts five boxes into a three.js scene and joins them to the viewer's own camera, navigation and
 * tool controller, while the class itself answers what the tools ask of an engine and a public
 * viewer. The constructor builds these parts in the order in which they need each other, sets a
 * view and runs one frame. From then on input reaches the tools through the controller, and
 * `frame` lets them move the camera before it draws. Selection, resizing, overlays and camera
 * syncing share the flag `needsFrame`, which asks for a picture even when no tool moved anything.
 * Whoever creates a viewer drives it with `run` or `frame` and ends it with `dispose`.
 */
import {
  Box3,
  BoxGeometry,
  Color,
  DirectionalLight,
  HemisphereLight,
  type Material,
  Mesh,
  MeshPhongMaterial,
  type Object3D,
  Raycaster,
  Scene,
  Vector3,
  WebGLRenderer,
} from 'three'
import { NavigationTools } from '../../viewer/core/NavigationTools'
import { EventDispatcher } from '../../viewer/foundation/EventDispatcher'
import { linkCameras } from '../../viewer/navigation/cameraLink'
import type { Gyrel } from '../../viewer/navigation/Gyrel'
import { Navigation } from '../../viewer/navigation/Navigation'
import { UnifiedCamera } from '../../viewer/navigation/UnifiedCamera'
import type { ViewportPoint } from '../../viewer/shared/screenSpaces'
import { DefaultHandler } from '../../viewer/tools/DefaultHandler'
import { GestureHandler } from '../../viewer/tools/GestureHandler'
import { type HotkeyManager, theHotkeyManager } from '../../viewer/tools/HotkeyManager'
import type { Hit, ToolEngine, ToolViewer } from '../../viewer/tools/host'
import { OrbitDollyPanTool } from '../../viewer/tools/orbit/OrbitDollyPanTool'
import { ToolController } from '../../viewer/tools/ToolController'
import { ViewingUtilities } from '../../viewer/tools/ViewingUtilities'

/** Width, height and depth in metres, and the middle of the floor. */
type Box = [size: [number, number, number], at: [number, number, number]]

/** A long building of 40 x 12 x 16 m: a slab, three houses, a tower. */
const BOXES: Box[] = [
  [
    [40, 1, 16],
    [0, 0, 0],
  ],
  [
    [8, 5, 6],
    [-15, 1, 2],
  ],
  [
    [10, 7, 10],
    [-3, 1, -1],
  ],
  [
    [6, 4, 6],
    [9, 1, 3],
  ],
  [
    [4, 11, 4],
    [17, 1, -5],
  ],
]
const PLAIN = 0x8fa3b5
const MARKED = 0xf2a33a
/**
 * Spread into `selector` below, which then puts a working `setSelection` over this one;
 * `toggleSelection` stays without effect.
 */
const NO_SELECTION = { setSelection: () => {}, toggleSelection: () => {} }

/** A few boxes behind the viewer's camera and tools, in place of engine and public viewer. */
export class BoxViewer extends EventDispatcher implements ToolViewer, ToolEngine {
  /**
   * One object plays both viewer and engine, which is why the controller and the orbit tool are
   * given `this` twice.
   */
  readonly api = this
  readonly container = document.createElement('div')
  readonly canvasWrap = document.createElement('div')
  readonly canvas = document.createElement('canvas')
  readonly camera: UnifiedCamera
  readonly navigation: Navigation
  readonly gyrel: Gyrel
  readonly utilities: ViewingUtilities
  readonly controller: ToolController
  readonly orbitTool: OrbitDollyPanTool
  private readonly tools: NavigationTools
  /**
   * One manager for the whole page: viewers that exist at the same time share it.
   */
  readonly hotkeys: HotkeyManager = theHotkeyManager
  /**
   * Holds `dbId`s, which count from 1, not indices into `boxes`.
   */
  readonly selected = new Set<number>()
  /** How often the engine was asked. */
  readonly asked = { rays: 0, rollovers: 0 }

  readonly boxes: Mesh<BoxGeometry, MeshPhongMaterial>[]
  private readonly scene = new Scene()
  private readonly overlay = new Scene()
  private readonly renderer: WebGLRenderer | null
  private readonly cameras: ReturnType<typeof linkCameras>
  private needsFrame = true
  /**
   * Handle of the pending animation frame. It is 0 until `run` is called, and cancelling 0 does
   * nothing.
   */
  private running = 0

  /** Without `draws` nothing is drawn, for tests that only look at the camera. */
  constructor(parent: HTMLElement, { draws = true } = {}) {
    super()
    this.canvas.style.cssText = 'display:block;width:100%;height:100%'
    this.container.style.cssText = this.canvasWrap.style.cssText = 'width:100%;height:100%'
    this.canvasWrap.append(this.canvas)
    this.container.append(this.canvasWrap)
    // Attached before the canvas is measured for the camera, since an element outside the document
    // has a `clientWidth` of 0.
    parent.append(this.container)

    this.boxes = BOXES.map(([size, at], i) => {
      const box = new Mesh(new BoxGeometry(...size), new MeshPhongMaterial({ color: PLAIN }))
      // A box geometry lies around its own middle, so half the height lifts it onto its floor: the
      // tower, 11 high on a floor at 1, gets its middle at 6.5 and its top at 12.
      box.position.set(at[0], at[1] + size[1] / 2, at[2])
      box.userData.dbId = i + 1
      return box
    })
    const sun = new DirectionalLight(0xffffff, 2)
    sun.position.set(2, 4, 3)
    this.scene.background = new Color(0xe8edf2)
    this.scene.add(...this.boxes, sun, new HemisphereLight(0xffffff, 0x667788, 2))
    // Rendering would do this too, but without `draws` nothing renders, and ray casts would find
    // every box at the origin.
    this.scene.updateMatrixWorld()
    // Lights act only in their own scene. Without this one, Phong materials in the overlay would
    // come out black.
    this.overlay.add(new HemisphereLight(0xffffff, 0xffffff, 3))
    this.renderer = draws ? new WebGLRenderer({ canvas: this.canvas, antialias: true }) : null

    this.camera = new UnifiedCamera(this.canvas.clientWidth, this.canvas.clientHeight)
    this.camera.near = 0.5
    this.camera.far = 1000
    this.navigation = new Navigation(this.camera)
    this.cameras = linkCameras({
      camera: this.camera,
      canvas: this.canvas,
      navigation: this.navigation,
      events: this,
      syncCamera: () => {
        this.needsFrame = true
      },
      // `utilities` is made further down, because it needs the gyrel that `linkCameras` returns.
      // The arrow function looks it up only when it is called.
      showPivot: (state) => this.utilities.pivotActive(state, false),
    })
    this.gyrel = this.cameras.gyrel
    this.utilities = new ViewingUtilities(this, this.gyrel, this.navigation)
    const clicks = new DefaultHandler(this, this.navigation, this.utilities)
    clicks.setClickBehavior({ click: { onObject: ['selectOnly'], offObject: ['deselectAll'] } })
    this.controller = new ToolController(this, this, this.gyrel, this.utilities, clicks)
    this.orbitTool = new OrbitDollyPanTool(this, this)
    for (const tool of [this.hotkeys, this.orbitTool, new GestureHandler(this)]) {
      this.controller.registerTool(tool)
      // The orbit tool is registered but not activated here; that is left to `NavigationTools`,
      // which gets "orbit" as its default below.
      if (tool !== this.orbitTool) this.controller.activateTool(tool.getName())
    }
    this.tools = new NavigationTools(this.controller, this)
    this.tools.setDefault('orbit')
    this.navigation.setView(new Vector3(30, 25, 50), new Vector3(0, 4, 0))
    this.resize()
    this.frame(0)
    // Comes after the view, the size and the first frame, since this is the view that a later
    // request for the home view goes back to.
    this.controller.recordHomeView()
  }

  dispose(): void {
    // Goes first, so that no further frame runs on tools and a renderer that have been taken
    // apart.
    cancelAnimationFrame(this.running)
    this.controller.uninitialize()
    this.cameras.release()
    this.renderer?.dispose()
    this.container.remove()
  }

  resize(): void {
    const { clientWidth: width, clientHeight: height } = this.canvasWrap
    this.renderer?.setPixelRatio(devicePixelRatio)
    // `false` keeps three.js from writing pixel sizes into the canvas's style, where they would
    // replace the 100% and stop it from following its container.
    this.renderer?.setSize(width, height, false)
    this.camera.setSize(width, height)
    this.controller.handleResize()
    this.needsFrame = true
  }

  /**
   * Each frame asks for the next and stores the new handle, so that `dispose` can cancel the one
   * that is pending. Call it once: a second loop would overwrite the handle of the first.
   */
  run(): void {
    this.running = requestAnimationFrame((time) => {
      this.frame(time)
      this.run()
    })
  }

  /** One frame as the viewer's loop runs it: the tools first, then the picture, then those who follow the camera. */
  frame(time: number): void {
    const moved = this.controller.update(time)
    // The flag is read after the update, because the tools can set it on the way, for example
    // through `redrawOverlays`.
    if (!moved && !this.needsFrame) return
    // Cleared before listeners hear of the frame, so that a picture they ask for is still drawn
    // the next time.
    this.needsFrame = false
    // Not left to the renderer, which is missing without `draws`: hit tests need the camera's
    // current matrices all the same.
    this.camera.updateMatrixWorld()
    this.fireEvent(this.cameraChanged)
    if (!this.renderer) return
    this.renderer.autoClear = true
    this.renderer.render(this.scene, this.camera)
    // The overlay is laid over the finished picture: its colours are kept, but the depths are
    // cleared, so that no box can hide an overlay.
    this.renderer.autoClear = false
    this.renderer.clearDepth()
    this.renderer.render(this.overlay, this.camera)
  }

  private get cameraChanged() {
    return this.camera.getCameraChangedEvent()
  }

  // --- What the tools ask of the engine ---------------------------------------------------------------------

  readonly selector: ToolEngine['selector'] = {
    ...NO_SELECTION,
    // Replaces the former selection. Null, undefined and an empty list all clear it, and every box
    // is coloured again, so that those no longer selected lose their mark.
    setSelection: (dbIds) => {
      this.selected.clear()
      for (const dbId of dbIds ?? []) this.selected.add(dbId)
      for (const { material, userData } of this.boxes) {
        material.color.set(this.selected.has(userData.dbId) ? MARKED : PLAIN)
      }
      this.needsFrame = true
    },
  }

  log(): void {}

  redrawOverlays(): void {
    this.needsFrame = true
  }

  getFitBounds(ignoreSelection: boolean): Box3 {
    const marked = this.boxes.filter(({ userData }) => this.selected.has(userData.dbId))
    const bounds = new Box3()
    // Falls back to all boxes when none is selected, so the bounds are never empty.
    for (const box of marked.length > 0 && !ignoreSelection ? marked : this.boxes) bounds.expandByObject(box)
    return bounds
  }

  /**
   * `x` and `y` run from -1 to 1 with y upwards, as `unproject` expects. The ray goes from the
   * near plane to the far plane through that place, which works for perspective and parallel
   * projection alike. Misses count as ray casts too.
   */
  hitTestViewport({ x, y }: ViewportPoint): Hit | null {
    this.asked.rays++
    const near = new Vector3(x, y, -1).unproject(this.camera)
    const far = new Vector3(x, y, 1).unproject(this.camera)
    // Intersections come sorted by distance, so the first is the nearest; on a miss `hit` is
    // undefined.
    const [hit] = new Raycaster(near, far.sub(near).normalize()).intersectObjects(this.boxes)
    return hit ? { dbId: hit.object.userData.dbId, intersectPoint: hit.point } : null
  }

  intersectGround(): null {
    return null
  }

  rolloverObject(): void {
    this.asked.rollovers++
  }

  rolloverObjectNode(): void {}

  /**
   * Nothing to set up, since all overlays go into one scene, whatever name they are given.
   */
  createOverlayScene(): void {}

  removeOverlayScene(): void {}

  /**
   * Shows with the next frame that is drawn; `redrawOverlays` asks for one.
   */
  addOverlay(_name: string, object: Object3D): void {
    this.overlay.add(object)
  }

  removeOverlay(_name: string, object: Object3D): void {
    this.overlay.remove(object)
  }

  createPivotMaterial(color: number, opacity: number): Material {
    // Without `transparent`, three.js would draw the material solid whatever its `opacity`.
    return new MeshPhongMaterial({ color, opacity, transparent: true })
  }

  // --- What the tools ask of the public viewer --------------------------------------------------------------

  getActiveNavigationTool(): string {
    return this.tools.active
  }
  setActiveNavigationTool(toolName?: string): boolean {
    return this.tools.push(toolName)
  }
  triggerContextMenu(): boolean {
    return false
  }
  triggerSelectionChanged(): void {}
  triggerSingleTapCallback(): void {}
  triggerDoubleTapCallback(): void {}
  isolate(): void {}
  showAll(): void {}
  hide(): void {}
  show(): void {}
  toggleVisibility(): void {}
}
