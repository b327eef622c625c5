import { Vector2, Vector3 } from '../../foundation/three'
import type { Gyrel } from '../Gyrel'
import type { CubeScene } from './CubeScene'
import { isArrow, type WantedControls } from './controls'
import type { Fade } from './Fade'
import { menuRows, runMenuRow } from './menu'

/** Pixels that a finger moves before it drags. It never holds quite still. */
const FINGER_SLIP = 6

/** What the pointer works on. */
export interface PointedCube extends WantedControls {
  readonly gyrel: Gyrel
  currentFace: string
  animSpeed: number
  draggable: boolean
}

/** Where a mouse or a finger is on the page, in CSS pixels. */
export type Place = Pick<MouseEvent, 'clientX' | 'clientY' | 'pageX' | 'pageY'>

/** From a press on the cube until its release, wherever that is. */
interface Gesture {
  /** The first one, which alone counts; null for a mouse. */
  finger: number | null
  isDragging: boolean
  readonly end: AbortController
}

/** Clicks, drags and the menu of the cube. What lies under the release acts, not what was pressed. */
export class CubeInput {
  /** Where the pointer was last. */
  last: Place | null = null
  /** A place to highlight once the menu is closed and the view stands still. */
  waiting: Place | null = null
  private gesture: Gesture | null = null
  /** Ends with the open menu. */
  private menu: AbortController | null = null

  constructor(
    private readonly cube: PointedCube,
    private readonly container: HTMLElement,
    private readonly scene: CubeScene,
    private readonly fade: Fade,
    signal: AbortSignal,
  ) {
    container.addEventListener('touchstart', (event) => this.press(event), { signal, passive: false })
    container.addEventListener('mousedown', (event) => this.press(event), { signal })
    container.addEventListener('contextmenu', (event) => event.preventDefault(), { signal })
    container.addEventListener(
      'mousemove',
      (event) => {
        if (!this.gesture && this.isAllowed()) this.hover(event)
      },
      { signal },
    )
    signal.addEventListener('abort', () => {
      this.waiting = null
      this.letGo()
      this.closeMenu()
    })
  }

  /** Highlights what a click there would hit. */
  hover(place: Place): void {
    const { gyrel } = this.cube
    if (gyrel.cubrixMenuOpen || gyrel.currentlyAnimating) {
      this.waiting = place
      return
    }
    this.waiting = null
    this.last = place
    if (this.gesture?.isDragging) return
    const point = this.pointAt(place)
    this.scene.highlight(this.scene.regionAt(point), this.scene.controlAt(point, this.cube))
  }

  private isAllowed(): boolean {
    return this.cube.gyrel.navApi.isActionEnabled('orbit')
  }

  // --- From the press to the release ------------------------------------------------------------------------

  private press(event: MouseEvent | TouchEvent): void {
    keep(event)
    const { cube } = this
    const { gyrel } = cube
    const finger = 'touches' in event ? (event.changedTouches[0]?.identifier ?? 0) : null
    const place = placeOf(event, finger)
    const isFirst = !('touches' in event) || event.touches.length === 1
    if (!place || !isFirst || gyrel.cubrixMenuOpen || gyrel.currentlyAnimating || !this.isAllowed()) return

    this.letGo()
    const end = new AbortController()
    const { signal } = end
    this.gesture = { finger, isDragging: false, end }
    this.last = place
    // The page's other listeners come later, and hear nothing of a gesture on the cube.
    const first = { signal, capture: true, passive: false }
    for (const type of ['mouseup', 'touchend'] as const) {
      document.addEventListener(type, (event) => this.release(event), first)
    }
    document.addEventListener('touchcancel', (event) => placeOf(event, finger) && this.letGo(), first)
    window.addEventListener('blur', () => this.letGo(), { signal })

    this.dropPivot()
    gyrel.startInteraction(place.pageX, place.pageY)
    if (this.isSecondary(event)) return
    if (cube.animSpeed <= 0) {
      console.error('animSpeed cannot be 0 or less, use Cubrix.animate flag to turn on and off animation')
      return
    }
    if (!cube.draggable || !this.scene.regionAt(this.pointAt(place))) return
    for (const type of ['mousemove', 'touchmove'] as const) {
      document.addEventListener(type, (event) => this.drag(event), first)
    }
  }

  /** The cube turns the view about its centre, unless the user wants the pivot to count always. */
  private dropPivot(): void {
    const { navApi, pivot, center } = this.cube.gyrel
    if (navApi.getUsePivotAlways()) return
    pivot.copy(center)
    navApi.setPivotPoint(center)
    navApi.setPivotSetFlag(false)
  }

  private drag(event: MouseEvent | TouchEvent): void {
    // The button went up in another window or in a menu.
    if (event instanceof MouseEvent && event.buttons === 0) this.letGo()
    const { gesture, last, cube } = this
    const place = gesture && placeOf(event, gesture.finger)
    if (!place || !last) return
    keep(event)
    const { gyrel } = cube
    if (cube.animSpeed <= 0) {
      console.error('animSpeed cannot be 0 or less')
      this.letGo()
      return
    }
    if (gyrel.currentlyAnimating) return
    const x = place.clientX - last.clientX
    const y = place.clientY - last.clientY
    if (x === 0 && y === 0) return
    if (!gesture.isDragging && gesture.finger !== null) {
      if (Math.hypot(x, y) < FINGER_SLIP) return
      // Else the view would jump by what the finger has slipped.
      gesture.isDragging = true
      this.last = place
      return
    }
    gesture.isDragging = true
    this.last = place
    gyrel.showPivot(true)
    if (gyrel.startState) gyrel.orbit(undefined, gyrel.startCursor, { x: -x, y }, gyrel.startState)
    gyrel.drawCube()
  }

  private release(event: MouseEvent | TouchEvent): void {
    const { gesture } = this
    const place = gesture && placeOf(event, gesture.finger)
    if (!place) return
    keep(event)
    this.letGo()
    if (gesture.isDragging || this.cube.gyrel.currentlyAnimating) return
    this.last = place
    if (this.isSecondary(event)) this.openMenu(place)
    else this.click(place)
  }

  /** Ends the gesture without a click. */
  private letGo(): void {
    const { gesture } = this
    if (!gesture) return
    this.gesture = null
    gesture.end.abort()
    const { gyrel } = this.cube
    gyrel.endInteraction()
    if (gesture.isDragging) gyrel.showPivot(false)
  }

  // --- Clicks -----------------------------------------------------------------------------------------------

  private click(place: Place): void {
    const { cube, scene } = this
    const { gyrel } = cube
    const point = this.pointAt(place)
    const control = scene.controlAt(point, cube)
    if (control === 'home') gyrel.goHome()
    else if (control === 'menu') this.openMenu(place)
    else {
      const region = scene.regionAt(point)
      if (region) this.turnTo(region, place)
      else if (!gyrel.isFaceView()) return
      else if (isArrow(control)) this.turnTo(gyrel.faceBeyond(control), place)
      else if (control === 'rollLeft') roll(gyrel, -1)
      else if (control === 'rollRight') roll(gyrel, 1)
    }
  }

  private turnTo(region: string, place: Place): void {
    const { gyrel } = this.cube
    this.cube.currentFace = region
    const isFace = !region.includes(',')
    if (gyrel.orthographicFaces && !isFace) gyrel.setCameraOrtho(false)
    gyrel.calculateCubeTransform(region)
    gyrel.elapsedTime = 0
    this.waiting = place
    gyrel.sphericallyInterpolateTransition(() => {
      if (this.waiting) this.hover(this.waiting)
    })
  }

  // --- Menu -------------------------------------------------------------------------------------------------

  private openMenu({ clientX, clientY }: Place): void {
    const { gyrel } = this.cube
    const { left: x, top: y, width: w, height: h } = this.container.getBoundingClientRect()
    gyrel.cubrixMenuOpen = true
    gyrel.drawDropdownMenu(...menuRows(gyrel), clientX, clientY, this.container, { x, y, w, h })
    this.fade.update()
    this.menu = new AbortController()
    const heard = { signal: this.menu.signal, capture: true }
    for (const type of ['mouseup', 'touchend'] as const) {
      document.addEventListener(type, (event) => this.choose(event), heard)
    }
  }

  /** The first release closes the menu, wherever it is. */
  private choose(event: MouseEvent | TouchEvent): void {
    const place = 'changedTouches' in event ? event.changedTouches[0] : event
    const { gyrel } = this.cube
    const row = gyrel.menuRowAt(place.clientX, place.clientY)
    this.closeMenu()
    if (row >= 0 && !gyrel.currentlyAnimating) runMenuRow(row, gyrel)
    if (this.isOutside(place)) this.fade.leave()
    if (this.waiting) this.hover(this.waiting)
  }

  private closeMenu(): void {
    if (!this.menu) return
    this.menu.abort()
    this.menu = null
    const { gyrel } = this.cube
    gyrel.cubrixMenuOpen = false
    gyrel.removeDropdownMenu(this.container)
    this.fade.update()
  }

  // --- Places -----------------------------------------------------------------------------------------------

  /** As the cube's cameras count: from -1 to 1, y up. Measured each time, since the page may have scrolled. */
  private pointAt({ clientX, clientY }: Place): Vector2 {
    const { left, top, width, height } = this.container.getBoundingClientRect()
    return new Vector2((2 * (clientX - left)) / width - 1, 1 - (2 * (clientY - top)) / height)
  }

  private isOutside(place: Place): boolean {
    const { x, y } = this.pointAt(place)
    return Math.abs(x) > 1 || Math.abs(y) > 1
  }

  /** A finger is always the primary button. */
  private isSecondary(event: MouseEvent | TouchEvent): boolean {
    const secondary = this.cube.gyrel.navApi.getUseLeftHandedInput() ? 0 : 2
    return 'button' in event && event.button === secondary
  }
}

/** A quarter turn of the picture; 1 is clockwise. */
function roll(gyrel: Gyrel, direction: 1 | -1): void {
  const view = gyrel.getCurrentView()
  const ahead = new Vector3().subVectors(view.center, view.position)
  view.up.cross(ahead).multiplyScalar(direction).normalize()
  gyrel.elapsedTime = 0
  gyrel.animateTransition(view)
}

/** Of the mouse, or of that finger where the event is about it. */
function placeOf(event: MouseEvent | TouchEvent, finger: number | null): Place | null {
  if (!('changedTouches' in event)) return finger === null ? event : null
  return [...event.changedTouches].find(({ identifier }) => identifier === finger) ?? null
}

function keep(event: Event): void {
  event.preventDefault()
  event.stopPropagation()
}
