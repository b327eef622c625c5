/*
 * Plays a small animated model in a real browser and compares where its parts stand, what the
 * toolbar shows and where the camera is. One viewer serves all tests: `beforeAll` first measures a
 * still model, as built and exploded, then opens the animated one with the same parts. Before each
 * test the extension is loaded anew, which also rewinds the model. Expected places come from
 * `placesAt`, which adds the movement of the keys to the measured places.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { page as browserPage, userEvent } from 'vitest/browser'
import { contentsOf, keepModel, type OpenedModel, openGuiViewer } from '../../../test/fixtures/guiViewer'
import { COARSE, heard, settled } from '../../../test/fixtures/pageViewer'
import { box } from '../../../test/fixtures/tinyPackage'
import { mouse, touch } from '../../../test/hands'
import { moveTrack } from '../../../tools/modelFiles/animation'
import type { ModelDescription } from '../../../tools/modelFiles/model'
import { Matrix4 } from '../../foundation/three'
import type { GuiViewer3D } from '../../full'
import type { RenderModel } from '../../scene/RenderModel'
import type { AnimationExtension } from './AnimationExtension'

const ID = 'Kelvoran.Vendrix.Animation'

/** Seconds that the animation takes. */
const LENGTH = 40
/**
 * Ids count from 1 in the order of `objects` below, so the house is 1, the parent of both.
 */
const [LIFT, DOOR] = [2, 3]

const plain: ModelDescription = {
  meshes: [box([2, 2, 2])],
  materials: [{ color: [0.8, 0.4, 0.2] }],
  objects: [
    { name: 'House', parts: [{ mesh: 0, material: 0 }] },
    { name: 'Lift', parent: 1, parts: [{ mesh: 0, material: 0, place: { at: [4, 0, 0] } }] },
    { name: 'Door', parent: 1, parts: [{ mesh: 0, material: 0, place: { at: [0, 4, 0] } }] },
  ],
}
const view = { target: [2, 2, 0], up: [0, 0, 1] } as const
/**
 * Lift and door both move 0.2 units a second: 8 in 40 seconds, and 4 in the 20 seconds from the
 * door's first key on. The camera has a track too, so playing also moves the view.
 */
const animated: ModelDescription = {
  ...plain,
  animation: {
    duration: LENGTH,
    animations: [
      moveTrack(LIFT, [
        [0, [0, 0, 0]],
        [LENGTH, [0, 0, 8]],
      ]),
      moveTrack(DOOR, [
        [20, [0, 5, 0]],
        [LENGTH, [0, 9, 0]],
      ]),
      {
        type: 'camera',
        hierarchy: [
          {
            keys: [
              { time: 0, pos: [2, -30, 20], ...view },
              { time: LENGTH, pos: [30, -30, 20], ...view },
            ],
          },
        ],
      },
    ],
  },
}

type Places = number[][]
/** Of the model without an animation, as built and pulled apart by half. */
let built: Places
let apart: Places

let opened: OpenedModel
let page: HTMLElement
let viewer: GuiViewer3D
let animation: AnimationExtension

beforeAll(async () => {
  // Fingers are heard from the start, or never.
  vi.spyOn(navigator, 'maxTouchPoints', 'get').mockReturnValue(5)
  opened = await openGuiViewer('still', plain, COARSE)
  ;({ page, viewer } = opened)
  // `placesIn` returns plain numbers, so these stay as measured when the model is exploded and
  // later unloaded.
  built = placesIn(viewer)
  viewer.explode(0.5)
  apart = placesIn(viewer)
  viewer.explode(0)
  await openAnimated()
  await settled(viewer)
})
afterAll(() => opened.close())

// Unloading rewinds, so a test that stopped midway leaves no time behind for the next.
beforeEach(() => {
  viewer.unloadExtension(ID)
  load()
})

async function openAnimated(): Promise<void> {
  const url = await keepModel('animated', animated)
  viewer.impl.unloadCurrentModel()
  // Listens before the loading starts; an event that came earlier than its listener would be
  // waited for in vain.
  const complete = Promise.all(
    ['animationReady', 'geometryLoaded', 'propertyDbLoaded'].map((type) => heard(viewer, type)),
  )
  viewer.loadModel(url)
  await complete
}

function load(): void {
  viewer.loadExtension(ID)
  animation = viewer.getExtension(ID) as AnimationExtension
}

function placesIn({ impl }: GuiViewer3D): Places {
  const model = impl.model as RenderModel
  const matrix = new Matrix4()
  return [LIFT, DOOR].map((dbId) => {
    let place: number[] = []
    model.enumObjectFragments(dbId, true, (fragId) => {
      model.getFragmentList().getWorldMatrix(fragId, matrix)
      // Elements 12 to 14 of the matrix are the translation. Rounding to three decimals keeps
      // floating-point noise out of the exact comparisons. Each object has a single part, so one
      // place is enough.
      place = matrix.elements.slice(12, 15).map((value) => Number(value.toFixed(3)))
    })
    return place
  })
}

/** Where the keys put lift and door, which waits for its first one. */
function placesAt(time: number): Places {
  // After 10 seconds the lift is 2 higher and the door still 5 further along y, at its first key;
  // after 30 seconds they are at 6 and 7.
  const [[x, y, z], [doorX, doorY, doorZ]] = built as [number[], number[]]
  return [
    [x, y, z + time / 5],
    [doorX, doorY + 5 + Math.max(0, time - 20) / 5, doorZ],
  ]
}

const shown = (selector: string) => page.querySelector<HTMLElement>(selector)?.checkVisibility() ?? false
const texts = () => [...page.querySelectorAll('output')].map(({ value }) => value)
const button = () => page.querySelector('#toolbar-animationPlay > .kelv-control-tooltip')?.textContent
const slider = () => page.querySelector('.animationTimeline') as HTMLInputElement

test('parts stand where the keys or the exploded model have them, whatever came before', () => {
  const { keyFrameAnimator } = viewer.impl
  // Moves the time on by hand. The test never awaits, so no frame of the browser comes between two
  // steps and the times are exact.
  const run = (seconds: number) => keyFrameAnimator?.update(seconds)
  type State = [time: number, places: Places, button: string, timeline: boolean]
  // Each step goes on from the state that the one before has left, so their order matters.
  // Exploding rewinds to 0 but remembers the time: 10 outlasts three changes of the scale, and "go
  // on" returns to it. A remembered 40 is the end, from which playing starts over at 0. "Next key"
  // finds the door's first one at 20 while the parts stay apart. Timeline values are clamped, so
  // 1.5 gives 40 and -1 gives 0.
  const steps: [what: string, act: () => unknown, state: State][] = [
    ['play', () => animation.play(), [0, placesAt(0), 'Pause', true]],
    ['to the end', () => run(99), [LENGTH, placesAt(LENGTH), 'Play', true]],
    ['explode', () => viewer.explode(0.5), [0, apart, 'Play', false]],
    ['play from the end', () => animation.play(), [0, placesAt(0), 'Pause', true]],
    ['for a while', () => run(10), [10, placesAt(10), 'Pause', true]],
    ['explode a little', () => viewer.explode(0.1), [0, expect.anything(), 'Play', false]],
    ['and more', () => viewer.explode(0.5), [0, apart, 'Play', false]],
    ['and back', () => viewer.explode(0), [0, placesAt(0), 'Play', false]],
    ['go on', () => animation.play(), [10, placesAt(10), 'Pause', true]],
    ['rewind', () => animation.rewind(), [0, placesAt(0), 'Play', true]],
    ['play anew', () => animation.play(), [0, placesAt(0), 'Pause', true]],
    ['halfway', () => run(30), [30, placesAt(30), 'Pause', true]],
    ['explode again', () => viewer.explode(0.5), [0, apart, 'Play', false]],
    ['next key', () => animation.nextKeyframe(), [20, apart, 'Play', false]],
    ['play from there', () => animation.play(), [20, placesAt(20), 'Pause', true]],
    ['too far', () => animation.setTimelineValue(1.5), [LENGTH, placesAt(LENGTH), 'Play', true]],
    ['too early', () => animation.setTimelineValue(-1), [0, placesAt(0), 'Play', true]],
  ]
  for (const [what, act, state] of steps) {
    act()
    expect([animation.getCurrentTime(), placesIn(viewer), button(), shown('#animationTools')], what).toEqual(
      state,
    )
  }
})

test('a flight plays on until a finger turns the model; the slider is dragged, and Escape still works', async () => {
  await settled(viewer)
  const camera = viewer.getCamera().position.clone()
  await userEvent.click(page.querySelector('#toolbar-animationPlay') as Element)
  await expect.poll(() => viewer.getCamera().position.distanceTo(camera)).toBeGreaterThan(0.5)
  expect(button()).toBe('Pause')
  await touch('300,300 | > 380,300 | up')
  await expect.poll(button).toBe('Play')

  const { left, top, width, height } = slider().getBoundingClientRect()
  // A point at half the slider's height, by its share of the width. Half of it stands for 20 of
  // the 40 seconds.
  const at = (share: number) => `${left + share * width},${top + height / 2}`
  await touch(`${at(0.25)} | > ${at(0.5)} | up`)
  expect(texts()).toEqual(['0:20.00', '-0:20.00'])
  await expect.poll(() => placesIn(viewer)).toEqual(placesAt(20))
  await mouse.move(300, 300)
  // While the animation plays, Escape would only pause it. It has been paused by now, so one press
  // closes the timeline.
  await userEvent.keyboard('{Escape}')
  await expect.poll(() => shown('#animationTools')).toBe(false)
})

test('a second tap on the play button is not for the slider that has taken its place', async () => {
  // Measured before the first tap, which opens the timeline and lifts the toolbar with the button.
  // The second tap goes to the same spot; if the slider took it, the time would be set and the
  // animation would pause.
  const { left, top } = (page.querySelector('#toolbar-animationPlay') as Element).getBoundingClientRect()
  const camera = viewer.getCamera().position.clone()
  await touch(`${left + 20},${top + 20} | up | ${left + 20},${top + 20} | up`)
  await expect.poll(() => shown('#animationTools')).toBe(true)
  await expect.poll(() => viewer.getCamera().position.distanceTo(camera)).toBeGreaterThan(0.5)
  expect(animation.isPlaying()).toBe(true)
})

test('a second click on the cross presses none of the buttons that come down there', async () => {
  animation.play()
  const { left, top } = (page.querySelector('#toolbar-animationClose') as Element).getBoundingClientRect()
  const press = vi.fn()
  // Listens in the capture phase on the button itself. The toolbar's own capturing listener sits
  // on an ancestor and so is asked first, and can stop the click before it gets here.
  page.querySelector('#toolbar-debugTool')?.addEventListener('click', press, true)
  // All at once: a busy machine would make a slow pair of it.
  const { press: down, release: up } = mouse
  await Promise.all([down, up, down, up].map((act) => act(left + 20, top + 20)))
  expect([shown('#animationTools'), press.mock.calls.length]).toEqual([false, 0])
})

// The viewer's width, whether it is touched, and whether the step buttons fit. The limit is 560
// pixels for fingers and 600 otherwise, so each is tried with one pixel less as well.
test.each([
  [375, true, false],
  [559, true, false],
  [560, true, true],
  [599, false, false],
  [600, false, true],
  [1200, false, true],
])('in a viewer of %i px, touched: %s, the timeline has its place', async (width, isTouched, hasSteps) => {
  vi.spyOn(navigator, 'maxTouchPoints', 'get').mockReturnValue(isTouched ? 5 : 0)
  await browserPage.viewport(width, 700)
  page.style.width = `${width}px`
  const resized = heard(viewer, 'viewerResize')
  viewer.resize()
  await resized
  // Playing opens the timeline, which is fitted only while visible. Pausing keeps it open and
  // stops the flight.
  animation.play()
  animation.pause()

  // Only the innermost visible controls: a group always overlaps the controls that it holds.
  const controls = [...page.querySelectorAll('.kelv-toolbar .kelv-control')].filter(
    (control) => control.checkVisibility() && !control.querySelector('.kelv-control'),
  )
  const areas = controls.map((control) => control.getBoundingClientRect())
  for (const [i, { left, right, top, bottom }] of areas.entries()) {
    const others = areas.filter((other, k) => {
      // Areas that merely share an edge count as beside each other.
      const isBeside =
        other.left >= right || other.right <= left || other.top >= bottom || other.bottom <= top
      return k !== i && !isBeside
    })
    // The id stands on both sides so that a failure names the control.
    expect([controls[i].id, left >= 0 && right <= width && bottom <= 700, others]).toEqual([
      controls[i].id,
      true,
      [],
    ])
  }
  const { width: length, height } = slider().getBoundingClientRect()
  expect([length >= 135, height >= 40]).toEqual([true, true])
  expect([shown('#toolbar-animationForward'), shown('#toolbar-animationClose')]).toEqual([hasSteps, true])
})

test('it comes and goes while the model stays, and serves the next one', async () => {
  viewer.unloadExtension(ID)
  await settled(viewer)
  // Taken without the extension, as the measure for both rounds: after unloading it, with the same
  // model or the next, the viewer must hold exactly this again.
  const before = contentsOf(opened)
  load()
  animation.play()
  viewer.impl.keyFrameAnimator?.update(10)
  viewer.unloadExtension(ID)
  await settled(viewer)
  // Unloading in the middle rewinds, so the door stands at its first key and not where it was
  // built.
  expect([contentsOf(opened), placesIn(viewer)]).toEqual([before, placesAt(0)])

  load()
  animation.play()
  viewer.impl.keyFrameAnimator?.update(10)
  viewer.impl.unloadCurrentModel()
  // The model goes while its animation plays. The extension stays loaded and has to answer without
  // an animator: no duration, neither playing nor paused.
  expect([animation.getDurationLabel(), animation.isPlaying(), animation.isPaused()]).toEqual([
    '0:00.00',
    false,
    false,
  ])
  expect([button(), texts(), shown('#animationTools')]).toEqual(['Play', ['0:00.00', '0:00.00'], false])
  await openAnimated()
  // The controls from before serve the new model: its 40 seconds show as time left, though the
  // timeline is still hidden.
  expect([button(), texts()]).toEqual(['Play', ['0:00.00', '-0:40.00']])
  viewer.unloadExtension(ID)
  await settled(viewer)
  expect(contentsOf(opened)).toEqual(before)
})
