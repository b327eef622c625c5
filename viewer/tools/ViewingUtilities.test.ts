/*
 * Checks how `ViewingUtilities` serves requested views and handles the pivot, using a real
 * `Navigation` and camera with small fake engines. The camera starts 10 units from its target
 * before each test; requested moves are recorded in `asked` and visible overlays in `shown`. A
 * recorded move also marks a transition as active, and the fakes never end it, so a test must
 * clear that flag before the next request can be served.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Box3, type Mesh, MeshBasicMaterial, Vector3 } from '../foundation/three'
import { Navigation } from '../navigation/Navigation'
import { UnifiedCamera } from '../navigation/UnifiedCamera'
import { ViewingUtilities } from './ViewingUtilities'

let navigation: Navigation
let utilities: ViewingUtilities
let shown: Set<Mesh>
/** What the camera engine was asked for. */
let asked: string[]

beforeEach(() => {
  const camera = new UnifiedCamera(1200, 800)
  camera.position.set(0, 0, 10)
  camera.target.set(0, 0, 0)
  navigation = new Navigation(camera)
  navigation.setScreenViewport({ left: 0, top: 0, width: 1200, height: 800 })
  navigation.updateCamera()
  shown = new Set()
  asked = []
  const engine = {
    log: () => {},
    redrawOverlays: () => {},
    createOverlayScene: () => {},
    addOverlay: (_name: string, mesh: Mesh) => shown.add(mesh),
    removeOverlay: (_name: string, mesh: Mesh) => shown.delete(mesh),
    createPivotMaterial: () => new MeshBasicMaterial(),
    // The centre, 5,5,5, tells a fit from the requested transition to 1,1,1.
    getFitBounds: () => new Box3(new Vector3(4, 4, 4), new Vector3(6, 6, 6)),
  }
  const start = (what: string) => {
    asked.push(what)
    navigation.setTransitionActive(true)
  }
  const gyrel = {
    goHome: () => start('home'),
    goToView: ({ center, isOrtho }: { center: Vector3; isOrtho: boolean }) =>
      start(`to ${center.toArray()}${isOrtho ? ' flat' : ''}`),
  }
  utilities = new ViewingUtilities(engine as never, gyrel as never, navigation)
})

afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

test('requests are served in their order, one transition at a time', () => {
  navigation.setRequestTransition(true, new Vector3(0, 0, 9), new Vector3(1, 1, 1), 45)
  navigation.setRequestFitToView(true)
  utilities.update()
  // Starts nothing, because the move begun by the first update is still active.
  utilities.update()
  // The fit has taken the place of the earlier request.
  expect(asked).toEqual(['to 5,5,5'])

  navigation.setRequestHomeView(true)
  navigation.setRequestFitToView(true)
  utilities.update()
  expect(asked.length).toBe(1)
  navigation.setTransitionActive(false)
  // Withdrawn because `update` looks at a fit before home and would serve it first.
  navigation.setRequestFitToView(false)
  navigation.toOrthographic()
  navigation.setRequestTransition(true, new Vector3(0, 0, 9), new Vector3(1, 1, 1), 45)
  // Home makes the camera busy again within this update, so the transition stays requested until
  // the next release.
  utilities.update()
  navigation.setTransitionActive(false)
  utilities.update()
  expect(asked.slice(1)).toEqual(['home', 'to 1,1,1 flat'])
})

test('the pivot shows as 5 device pixels and fades within half a second', () => {
  vi.stubGlobal('devicePixelRatio', 2)
  const now = vi.spyOn(performance, 'now').mockReturnValue(1000)
  utilities.activatePivot(true)
  const [mesh] = shown as Set<Mesh<never, MeshBasicMaterial>>
  // At distance 10 with a 45 degree lens: 5 * 2 * 10 * tan(22.5°) / (800 * 2) = 0.0258883.
  expect(mesh?.scale.x).toBeCloseTo(0.0258883, 7)
  now.mockReturnValue(1250)
  utilities.pivotUpdate()
  expect(mesh?.material.opacity).toBeCloseTo(0.3, 9)
  now.mockReturnValue(1501)
  utilities.pivotUpdate()
  expect(shown.size).toBe(0)
})

test('a drawing shows no pivot', () => {
  utilities.pivotActive(true)
  expect(shown.size).toBe(1)
  navigation.setIs2D(true)
  // Asking to show it in a drawing hides the pivot that is already there.
  utilities.pivotActive(true)
  expect(shown.size).toBe(0)
})

test('a temporary pivot gives way to the one before, unless another was set', () => {
  const [first, temporary, chosen] = [new Vector3(1, 0, 0), new Vector3(2, 0, 0), new Vector3(3, 0, 0)]
  const pivot = () => [navigation.getPivotPoint().x, navigation.getPivotSetFlag()]
  utilities.setPivotPoint(first, true, false)
  utilities.setTemporaryPivot(temporary)
  expect(pivot()).toEqual([2, false])
  utilities.removeTemporaryPivot()
  expect(pivot()).toEqual([1, false])

  utilities.setTemporaryPivot(temporary)
  // Setting a pivot drops the saved temporary entry, so the removal that follows finds nothing to
  // restore.
  utilities.setPivotPoint(chosen, true, true)
  utilities.removeTemporaryPivot()
  expect(pivot()).toEqual([3, true])
  // Each pivot so far was set with the view preserved, so the target is still at the origin.
  expect(navigation.getTarget().x).toBe(0)

  utilities.savePivot('mine')
  // Without `preserveView` the target follows the pivot.
  utilities.setPivotPoint(first)
  expect(navigation.getTarget().x).toBe(1)
  utilities.restorePivot('mine')
  expect(pivot()).toEqual([3, true])
})
