import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { ONE_BLOCK, type OpenedModel, openGuiViewer } from '../../../test/fixtures/guiViewer'
import { COARSE } from '../../../test/fixtures/pageViewer'
import { RandomHands } from '../../../test/fixtures/RandomHands'
import { WALK_TO } from '../../core/viewerSettings'
import { Vector3 } from '../../foundation/three'

/** What fits into two seconds. For a change of the tools it is worth running some thousands. */
const USERS = 60
const SLOW_FRAME = 30

/** What moves the camera, and what lies above it. */
const CHOICES = [
  '',
  'pan',
  'dolly',
  'freeorbit',
  'fov',
  'worldup',
  'firstperson',
  'tarvik',
  'brakka orbit constrained',
]
const ABOVE = ['', '', 'measure', 'section']

let opened: OpenedModel

beforeAll(async () => {
  vi.spyOn(navigator, 'maxTouchPoints', 'get').mockReturnValue(5)
  opened = await openGuiViewer('anyInput', ONE_BLOCK, COARSE)
  opened.viewer.loadExtension(WALK_TO)
  // Here frames come when the test says so, and nothing is drawn.
  opened.viewer.impl.loop.stop()
  vi.useFakeTimers()
})

afterAll(async () => {
  vi.useRealTimers()
  await opened.close()
})

function frames(count: number): void {
  const { viewer } = opened
  const { impl } = viewer
  for (let i = 0; i < count; i++) {
    vi.advanceTimersByTime(SLOW_FRAME)
    if (!impl.controls.update(performance.now())) continue
    impl.camera.updateMatrixWorld()
    viewer.fireEvent(impl.cameraChangedEvent)
  }
}

const oneOf = (names: string[]) => names[Math.floor(Math.random() * names.length)] as string

test('whatever was pressed, and whoever heard of its release, an ordinary drag turns the building again', () => {
  const { viewer } = opened
  const { navigation, toolController } = viewer
  const lookAtBlock = () => {
    navigation.setWorldUpVector(new Vector3(0, 0, 1))
    viewer.applyCamera({
      position: new Vector3(0, -20, 5),
      target: new Vector3(),
      up: new Vector3(0, 0, 1),
      isPerspective: true,
      fov: 45,
    })
    frames(1)
  }
  for (let user = 0; user < USERS; user++) {
    const [chosen, above] = [oneOf(CHOICES), oneOf(ABOVE)]
    const hands = new RandomHands(viewer.canvasWrap, () => performance.now())
    lookAtBlock()
    viewer.setActiveNavigationTool(chosen)
    if (above) toolController.activateTool(above)
    for (let i = 5 + 30 * Math.random(); i > 0; i--) {
      hands.act()
      if (Math.random() < 0.6) frames(1)
    }
    hands.letGo()
    // Until views that were asked for have come, and the wheel's last step.
    frames(150)

    const what = `${chosen} ${above}: ${hands.done.join(', ')}`
    expect(toolController.getIsLocked(), what).toBe(false)
    // Escape ends a tool, and so does a press outside the ring. What was borrowed has gone back in any case.
    expect([chosen || 'orbit', 'orbit'], what).toContain(viewer.getActiveNavigationTool())
    const { position, target, up, fov } = viewer.getCamera()
    expect([...position, ...target, ...up, fov].every(Number.isFinite), what).toBe(true)

    if (above && toolController.isToolActive(above)) toolController.deactivateTool(above)
    viewer.setActiveNavigationTool()
    lookAtBlock()
    const before = navigation.getEyeVector()
    hands.drag(() => frames(1))
    expect(navigation.getEyeVector().angleTo(before), what).toBeGreaterThan(0.05)
  }
})
