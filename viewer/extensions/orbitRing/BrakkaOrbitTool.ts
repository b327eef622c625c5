/*
 * Draws the ring as HTML over the canvas and turns what happens on it into camera movements.
 * Registering builds the ring and its Grip, activating shows it, and deregistering drops both. A
 * drag on the rim or a mark comes through Grip to `follow`, which picks one of the turns and
 * changes the camera directly. Clicks, taps and gestures beside those parts come through the tool
 * handlers instead. Mouse moves there set the class `leaving`, which the press listener reads to
 * decide whether to go back to the default tool.
 */
import type { Viewer3D } from '../../core/Viewer3D'
import { markOwn } from '../../foundation/dom'
import { Plane, Ray, Vector3 } from '../../foundation/three'
import { LEFT_BUTTON } from '../../tools/buttons'
import { FREE_ORBIT, ORBIT } from '../../tools/orbit/modes'
import {
  type CanvasPosition,
  type ToolGestureEvent,
  ToolInterface,
  type ToolMouseEvent,
} from '../../tools/ToolInterface'
import { stringToDOM } from '../../ui/stringToDOM'
import { Grip, type RingDrag } from './Grip'
import { html } from './html'
import { centrePivot, roll, turnSideways, turnUpwards } from './turns'
import './orbitRing.css'

export const FREE = 'brakka orbit'
export const CONSTRAINED = 'brakka orbit constrained'

/** Side of the ring's square, as a share of the viewer's smaller side. */
const SIZE = 0.8
/** From here on a press leaves. Half the viewer's smaller side is 1. */
const EXIT = 1.2

/**
 * A ring over the view. Its rim rolls the building, the marks on the rim turn it, and a click brings a point into the
 * middle. All else is left to the default orbit tool, which lies above it or below.
 */
export class BrakkaOrbitTool extends ToolInterface {
  override names = [FREE, CONSTRAINED]
  private viewer: Viewer3D | null = null
  private ring: HTMLElement | null = null
  private grip: Grip | null = null
  private listening = new AbortController()
  private isConstrained = false

  setViewer(viewer: Viewer3D | null): void {
    this.viewer = viewer
  }

  override register(): void {
    const { viewer } = this
    if (!viewer) return
    // An aborted signal stays aborted, and listeners added with it would never be attached. So a
    // tool that is registered again needs a new controller.
    this.listening = new AbortController()
    const { signal } = this.listening
    const ring = stringToDOM(html) as HTMLElement
    for (const part of [ring, ...ring.querySelectorAll<HTMLElement>('*')]) markOwn(part)
    this.ring = ring
    ring.hidden = true
    viewer.canvasWrap.prepend(ring)
    const centre = () => this.centrePivot()
    this.grip = new Grip(
      ring.querySelectorAll<HTMLElement>('.ring, .edgemark-area'),
      centre,
      (drag) => this.follow(drag),
      signal,
    )
    ring
      .querySelector<HTMLElement>('.circle')
      ?.addEventListener('mousedown', ({ button }) => button === LEFT_BUTTON && centre(), { signal })
    ring.querySelector('.outside')?.addEventListener(
      'mousedown',
      () => {
        if (ring.classList.contains('leaving')) viewer.setActiveNavigationTool()
      },
      { signal },
    )
  }

  override deregister(): void {
    this.listening.abort()
    this.ring?.remove()
    this.ring = this.grip = null
  }

  override activate(name: string): void {
    const { viewer, ring } = this
    if (!viewer || !ring) return
    ring.hidden = false
    ring.classList.remove('leaving')
    this.handleResize()
    this.isConstrained = name === CONSTRAINED
    // The default tool gets the same kind of orbit as the ring, constrained or free. When this one
    // is started again, the comparison finds the right default in place, and the round ends there.
    const below = this.isConstrained ? ORBIT : FREE_ORBIT
    // A new default tool starts this one again.
    if (viewer.getDefaultNavigationToolName() !== below) viewer.setDefaultNavigationTool(below)
    viewer.prefs.set('brakkaOrbitConstrained', this.isConstrained)
    viewer.navigation.setZoomTowardsPivot(true)
  }

  /**
   * Ends a drag that is still going on, or later mouse moves would go on turning the camera.
   * Starting the tool overrode the zoom setting without storing that, so the user's own choice can
   * be read back from the preferences.
   */
  override deactivate(): void {
    const { viewer, ring } = this
    this.grip?.letGo()
    if (ring) ring.hidden = true
    viewer?.navigation.setZoomTowardsPivot(Boolean(viewer.prefs.get('zoomTowardsPivot')))
  }

  override handleResize(): void {
    const { viewer, ring } = this
    if (!viewer || !ring) return
    const { clientWidth, clientHeight } = viewer.container
    // In a viewer of 1000 by 600 the side is 480, `--beside` is (480 - 1000) / 2 = -260 and
    // `--above` is -60. Both are half the free space, as negative numbers.
    const side = SIZE * Math.min(clientWidth, clientHeight)
    ring.style.setProperty('--side', `${side}px`)
    ring.style.setProperty('--beside', `${(side - clientWidth) / 2}px`)
    ring.style.setProperty('--above', `${(side - clientHeight) / 2}px`)
  }

  // --- On the ring ------------------------------------------------------------------------------------------

  private centrePivot(): void {
    // The call below goes to the imported function, not to this method. It overwrites the vector
    // it is given and returns it, and the result is set as the new pivot.
    const navigation = this.viewer?.navigation
    const camera = navigation?.getCamera()
    if (camera) navigation?.setPivotPoint(centrePivot(camera, navigation.getPivotPoint()))
  }

  private follow({ part, x, y, dx, dy, isFirst }: RingDrag): void {
    const { viewer, isConstrained } = this
    const navigation = viewer?.navigation
    const camera = navigation?.getCamera()
    const isRoll = part.classList.contains('ring')
    if (!camera || !navigation?.isActionEnabled(isRoll ? 'roll' : 'orbit')) return
    if (isRoll) {
      // Grip reports window pixels, but a roll needs them from the middle of the ring. With the
      // ring's left edge at 260 and a width of 480, a pointer at 740 is 240 to the right of the
      // middle.
      const { left, top, width, height } = part.getBoundingClientRect()
      roll(camera, x - left - width / 2, y - top - height / 2, dx, dy)
    } else if (part.parentElement?.classList.contains('layout-ver')) {
      turnSideways(camera, navigation.getPivotPoint(), dx, isConstrained)
    } else {
      // The first event of a drag carries no way, so it puts the camera upright without turning
      // it. Later turns go about the view's right side, which then stays level.
      turnUpwards(camera, navigation.getPivotPoint(), dy, isConstrained && isFirst)
    }
    // The turns write straight into the camera's vectors, so the change has to be flagged here.
    camera.dirty = true
  }

  // --- What other tools leave -------------------------------------------------------------------------------

  override handleSingleClick(event: ToolMouseEvent, button: number): boolean {
    if (button !== LEFT_BUTTON) return false
    this.focus(event)
    return true
  }

  /**
   * Claims a left double click without doing anything more, so that it isn't passed on.
   */
  override handleDoubleClick(_event: ToolMouseEvent, button: number): boolean {
    return button === LEFT_BUTTON
  }

  /** Two fingers go home. */
  override handleSingleTap(event: ToolGestureEvent): boolean {
    if (event.type !== 'singletap') return false
    this.focus(event)
    return true
  }

  /**
   * Puts the pivot in the middle before a gesture begins, and returns false so that another tool
   * carries the gesture out.
   */
  override handleGesture({ type }: ToolGestureEvent): boolean {
    if (type.endsWith('start')) this.centrePivot()
    return false
  }

  override handleMouseMove({ normalizedX, normalizedY }: ToolMouseEvent): boolean {
    const { viewer, ring } = this
    if (!viewer || !ring) return false
    const { clientWidth, clientHeight } = viewer.container
    const smaller = Math.min(clientWidth, clientHeight)
    // At 1000 by 600, a pointer at 0.8 across and 0 up is 0.8 * 1000 / 600 = 1.33 away and leaves.
    // At the top edge above the middle it is 1 away and stays.
    const away = Math.hypot((normalizedX * clientWidth) / smaller, (normalizedY * clientHeight) / smaller)
    ring.classList.toggle('leaving', away > EXIT)
    return false
  }

  /** Slides the camera until what was clicked stands where the view's middle was. */
  private focus({ normalizedX: x, normalizedY: y }: CanvasPosition): void {
    const { viewer } = this
    const camera = viewer?.navigation.getCamera()
    if (!viewer || !camera) return
    const { engine, navigation } = viewer
    const { position, target } = camera
    const ahead = new Vector3().subVectors(target, position).normalize()
    // Where no model is hit, the click counts on the plane through the target that faces the
    // camera. If the ray misses that as well, the camera stays where it is.
    const clicked =
      engine.hitTestViewport({ x, y }, false)?.intersectPoint ??
      engine
        .viewportToRay({ x, y })
        .intersectPlane(new Plane().setFromNormalAndCoplanarPoint(ahead, target), new Vector3())
    if (!clicked) return
    const middle = engine.rayIntersect(new Ray(position.clone(), ahead))?.intersectPoint ?? target
    // Without perspective the distance to the target is the size of the picture.
    const distance = position.distanceTo(camera.isPerspective ? middle : target)
    // Goes back from the clicked point along the old view, so the direction is kept. If the middle
    // of a perspective view showed something 30 away, the camera ends 30 before the clicked point,
    // even with its target at 10.
    const newPosition = clicked.clone().addScaledVector(ahead, -distance)
    navigation.setRequestTransition(true, newPosition, clicked, navigation.getVerticalFov())
  }
}
