import { Belongings } from '../../core/Belongings'
import type { Viewer3D } from '../../core/Viewer3D'
import { type Color, MathUtils, type Object3D, Raycaster } from '../../foundation/three'
import {
  CAMERA_CHANGE_EVENT,
  CUTPLANES_CHANGE_EVENT,
  MODEL_UNLOADED_EVENT,
  OBJECT_TREE_CREATED_EVENT,
  RENDER_OPTION_CHANGED_EVENT,
  VISIBILITY_CHANGE_EVENT,
} from '../../shared/eventNames'
import { type ToolGestureEvent, ToolInterface, type ToolMouseEvent } from '../../tools/ToolInterface'
import { overlayColor } from '../shared/overlayPaint'
import { SectionCaps } from './caps/SectionCaps'
import { type PointerInput, TransformControls } from './gizmos/TransformControls'
import { AXES, Section } from './Section'
import type { SectionMesh } from './SectionMesh'

export const SECTION = 'section'

const OVERLAY = 'gizmo'
/** A turn catches at right angles to its start, within five degrees. */
const SNAP = Math.PI / 2
const SNAP_DELTA = Math.PI / 36
/** Milliseconds of a frame for closing the cut. Where frames take long it gets half of them, once the plane rests. */
const CLOSING_TIME = 10

type Pointer = ToolMouseEvent | ToolGestureEvent

/**
 * Cuts the model with a plane or a box, which the user pushes, tilts and moves by handles. What a single plane cuts is
 * closed again, a few objects a frame.
 */
export class SectionTool extends ToolInterface {
  override names = [SECTION]
  private readonly own: Belongings
  private readonly caps: SectionCaps
  private readonly raycaster = new Raycaster()
  private section: Section | null = null
  private activeMode = ''
  private active = false
  /** By a handle. Who turns the view doesn't change the section. */
  private isDragging = false
  private planeOn = true
  /** Until the mouse is first over the section; then it shows only there. */
  private visibleAtFirst = true
  /** The scene that the caps were begun for. */
  private closedVersion = -1

  // From the first activation until the tool is deregistered.
  private readonly controls: TransformControls[] = []
  /** Moves a whole box. */
  declare private transControl: TransformControls
  /** Pushes a plane, and tilts it if it is the only one. */
  declare private transRotControl: TransformControls

  constructor(private readonly viewer: Viewer3D) {
    super()
    this.own = new Belongings(viewer)
    this.caps = new SectionCaps(viewer)
  }

  isActive(): boolean {
    return this.active
  }

  // --- Life ---------------------------------------------------------------------------------------------------

  /** The section that was there before comes back, still without handles. */
  override activate(): void {
    if (this.active) return
    this.setUpControls()
    this.active = true
    this.isDragging = false
    this.visibleAtFirst = true
    if (this.section) this.viewer.engine.setCutPlanes(this.section.cutPlanes)
    this.closeAnew()
    this.showPlane(true)
  }

  override deactivate(): void {
    if (!this.active) return
    this.active = false
    this.isDragging = false
    this.attachControl(false)
    this.caps.clear()
    this.showPlane(false)
    // Host pages and saved views cut the model too: only the section's own cut ends with it.
    if (this.hasCut()) this.viewer.engine.setCutPlanes()
  }

  override deregister(): void {
    this.clearSection()
    this.own.release()
    this.controls.length = 0
  }

  private setUpControls(): void {
    if (this.controls.length > 0) return
    const { own } = this
    own.overlay(OVERLAY)
    this.transControl = this.addControl('translate')
    this.transRotControl = this.addControl('transrotate')
    this.transRotControl.setSnap(SNAP, SNAP_DELTA)
    own.listen(CAMERA_CHANGE_EVENT, () => this.updateControls())
    own.listen(VISIBILITY_CHANGE_EVENT, () => this.coverVisible())
    own.listen(CUTPLANES_CHANGE_EVENT, () => this.makeWay())
    own.listen(MODEL_UNLOADED_EVENT, () => this.leaveBuilding())
    for (const type of [MODEL_UNLOADED_EVENT, OBJECT_TREE_CREATED_EVENT, RENDER_OPTION_CHANGED_EVENT]) {
      own.listen(type, () => this.closeAnew())
    }
  }

  private addControl(mode: 'translate' | 'transrotate'): TransformControls {
    const { engine } = this.viewer
    const control = new TransformControls(this.viewer, mode)
    control.addEventListener('change', () => engine.redrawOverlays())
    engine.addOverlay(OVERLAY, control)
    this.own.add(() => control.dispose())
    this.controls.push(control)
    return control
  }

  // --- Section ------------------------------------------------------------------------------------------------

  /** Links what a section of that name will be drawn with, while the user still makes up his mind. */
  prepare(name: string): void {
    const isBox = name === 'BOX'
    this.viewer.engine.prepareCut(isBox ? 6 : 1)
    if (!isBox) this.caps.prepare()
  }

  /** "X", "Y" or "Z" for a plane across that axis, "BOX" for a box; any other name leaves no section. */
  setSection(name: string): void {
    if (!this.active) return
    this.clearSection()
    this.activeMode = name
    const { engine } = this.viewer
    this.section = this.makeSection(name)
    if (!this.section) return
    engine.addOverlay(OVERLAY, this.section)
    this.showPlane(true)
    this.takeHold(this.section.meshes[0])
    engine.setCutPlanes(this.section.cutPlanes)
  }

  /** Without visible parts there is nothing to cut, nor a size for the handles. */
  private makeSection(name: string): Section | null {
    const { engine, navigation } = this.viewer
    const visible = engine.getVisibleBounds()
    if (visible.isEmpty()) return null
    if (name === 'BOX') return Section.ofBox(visible, this.outlineColor())
    if (name !== 'X' && name !== 'Y' && name !== 'Z') return null
    return Section.ofPlane(AXES[name], navigation.getEyeVector(), visible, this.outlineColor())
  }

  /** Stands out from the background. */
  private outlineColor(): Color {
    const [r, g, b] = this.viewer.engine.lightPresetRow().bgColorGradient
    return overlayColor(0xffffff - ((r << 16) | (g << 8) | b))
  }

  hasSection(): boolean {
    return this.section !== null
  }

  clearSection(): void {
    const { engine } = this.viewer
    this.attachControl(false)
    this.caps.clear()
    const { section } = this
    if (!section) return
    engine.removeOverlay(OVERLAY, section)
    const hadCut = this.hasCut()
    this.section = null
    if (hadCut) engine.setCutPlanes()
    section.dispose()
  }

  private hasCut(): boolean {
    const planes = this.viewer.engine.getCutPlanes()
    const own = this.section?.cutPlanes ?? []
    return planes.length === own.length && planes.every((plane, i) => plane.equals(own[i]))
  }

  /** Somebody else cuts the model now. Who drags the section keeps it. Who turns the view loses it when he lets go. */
  private makeWay(): void {
    if (!this.active || !this.section || this.isDragging || this.hasCut()) return
    this.viewer.toolController.deactivateTool(SECTION)
  }

  /** The next building has another size and place. */
  private leaveBuilding(): void {
    if (this.viewer.engine.model) return
    this.isDragging = false
    this.clearSection()
    if (this.active) this.viewer.toolController.deactivateTool(SECTION)
  }

  /** The section is again as it was at first. */
  resetSection(): void {
    this.setSection(this.activeMode)
  }

  isPlaneOn(): boolean {
    return this.planeOn
  }

  showPlane(set: boolean): void {
    if (this.section) this.section.visible = set
    if (set !== this.planeOn) this.viewer.engine.redrawOverlays()
    this.planeOn = set
  }

  /** Puts the handles on the section, or takes them off. */
  attachControl(set: boolean): void {
    if (!set) for (const control of this.controls) control.detach()
    else if (this.section) this.choose(this.section.meshes[0])
  }

  private choose(mesh: SectionMesh): void {
    this.takeHold(mesh)
    this.transRotControl.highlight()
    this.viewer.engine.redrawOverlays()
  }

  private takeHold(mesh: SectionMesh): void {
    const { section, transControl, transRotControl } = this
    if (section?.isBox) transControl.attach(section)
    transControl.visible = Boolean(section?.isBox)
    transRotControl.attach(mesh)
    transRotControl.showRotationGizmos(!section?.isBox)
    transRotControl.visible = true
  }

  private updateControls(): void {
    for (const control of this.controls) control.update()
  }

  /** The square of a single plane is as large as what can be seen. */
  private coverVisible(): void {
    const { section } = this
    if (!this.active || !section || section.isBox) return
    const visible = this.viewer.engine.getVisibleBounds()
    if (visible.isEmpty()) return
    section.meshes[0].cover(visible)
    this.updateControls()
  }

  private closeAnew(): void {
    this.closedVersion = -1
  }

  override update(): boolean {
    this.makeWay()
    const { section } = this
    const { engine } = this.viewer
    if (!this.active || !section || section.isBox) return false
    if (engine.sceneVersion !== this.closedVersion) this.caps.restart(section.meshes[0].plane)
    this.closedVersion = engine.sceneVersion
    // While the plane moves, its caps are soon old.
    const time = this.isDragging ? CLOSING_TIME : MathUtils.clamp(500 / engine.fps(), CLOSING_TIME, 500)
    if (this.caps.work(time)) engine.redrawOverlays()
    return false
  }

  // --- Input --------------------------------------------------------------------------------------------------

  override handleButtonDown(event: ToolMouseEvent, button: number): boolean {
    return this.press(event, button)
  }

  override handleButtonUp(): boolean {
    return this.letGo()
  }

  override handleMouseMove(event: ToolMouseEvent): boolean {
    return this.move(event)
  }

  /** A drag that leaves the page has no end of its own. */
  override handleBlur(): boolean {
    return this.letGo()
  }

  override handleGesture(event: ToolGestureEvent): boolean {
    if (event.type === 'dragstart') {
      // By now the finger has left the handle that it went down on.
      const { x: clientX, y: clientY } = event.start
      return this.press({ pointers: [{ clientX, clientY }] }, 0)
    }
    if (!this.isDragging) return false
    if (event.type === 'dragmove') return this.move(event)
    return event.type === 'dragend' && this.letGo()
  }

  /** A finger that is held still opens nothing while somebody sections. */
  handlePressHold(): boolean {
    return true
  }

  /** Chooses the side of the box that is pushed. What lies below is selected as ever. */
  override handleSingleClick(event: Pointer): boolean {
    const mesh = this.meshUnder(event)
    if (mesh) this.choose(mesh)
    return false
  }

  override handleSingleTap(event: ToolGestureEvent): boolean {
    return this.handleSingleClick(event)
  }

  private press(event: PointerInput, button: number): boolean {
    this.isDragging = this.controls.some((control) => control.onPointerDown(event, button))
    return this.isDragging
  }

  private letGo(): boolean {
    const { section, viewer, isDragging } = this
    this.isDragging = false
    for (const control of this.controls) control.onPointerUp()
    if (isDragging && section && !this.hasCut()) viewer.engine.setCutPlanes(section.cutPlanes)
    viewer.engine.redrawOverlays()
    return false
  }

  private move(event: Pointer): boolean {
    const { section, controls } = this
    if (section && this.isDragging) {
      for (const control of controls) control.onPointerMove(event)
      section.followMeshes()
      this.updateControls()
      this.viewer.engine.setCutPlanes(section.cutPlanes)
      return true
    }
    if (section && !('pointers' in event)) this.showUnder(section, event)
    return controls.some((control) => control.onPointerHover(event))
  }

  /** Once a mouse has found the section, outlines and handles show only while it is there. */
  private showUnder(section: Section, event: ToolMouseEvent): void {
    const isOverMesh = Boolean(this.meshUnder(event))
    if (isOverMesh) this.visibleAtFirst = false
    const isShown = this.visibleAtFirst || isOverMesh || this.isOverHandles(event)
    this.transRotControl.visible = isShown
    this.transControl.visible = isShown && section.isBox
    this.showPlane(isShown)
  }

  private isOverHandles(event: Pointer): boolean {
    const shapes = this.controls.filter(({ object }) => object).flatMap((control) => control.getPicker())
    return this.hit(event, shapes, true) !== undefined
  }

  private meshUnder(event: Pointer): SectionMesh | undefined {
    return this.hit(event, this.section?.meshes ?? [], false)
  }

  /** The nearest one under the pointer, seen or not. Outlines count only with `recursive`, and far beside them too. */
  private hit<Hit extends Object3D>(
    { normalizedX: x, normalizedY: y }: Pointer,
    objects: Hit[],
    recursive: boolean,
  ): Hit | undefined {
    const { raycaster, viewer } = this
    for (const object of objects) object.updateWorldMatrix(true, recursive)
    viewer.engine.viewportToRay({ x, y }, raycaster.ray)
    return raycaster.intersectObjects<Hit>(objects, recursive)[0]?.object
  }
}
