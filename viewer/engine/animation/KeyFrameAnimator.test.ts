/*
 * Checks the animator on a small model whose viewer is mostly stubs, with a real camera. `animate`
 * builds model, host and animator together and hands back what the tests read: fragment places,
 * nodes switched off and materials waiting for textures. Time passes only through `update` and
 * `goto`, so results don't depend on a clock. The constructor already goes to time 0, which leaves
 * each new animator paused at its start, and the first `play` resumes it.
 */
import { InterpolateLinear, QuaternionKeyframeTrack, VectorKeyframeTrack } from 'three'
import { describe, expect, test, vi } from 'vitest'
import { boxAt, makeWholeModel } from '../../../test/fixtures/makeModel'
import { EventDispatcher } from '../../foundation/EventDispatcher'
import { Matrix4, Quaternion, Vector3 } from '../../foundation/three'
import { UnifiedCamera } from '../../navigation/UnifiedCamera'
import type { AnimationHost } from './AnimationHost'
import type { AnimationKey, AnimationSet } from './animationDocument'
import { KeyFrameAnimator } from './KeyFrameAnimator'

const PARTS = [0, 1, 2].map((x) => ({ matrix: boxAt(x, 0, 0) }))

/**
 * Object 9 is the parent of objects 1 and 2, which own fragments 0 and 1. Fragment 2 is outside it
 * and shows whether a track touches too much.
 */
function animate(set: AnimationSet) {
  const model = makeWholeModel(PARTS, { 9: [1, 2] })
  const off = new Map<number, boolean>()
  /** Materials that want their textures. */
  const waiting: unknown[] = []
  const viewer = {
    api: Object.assign(new EventDispatcher(), { container: null }),
    camera: new UnifiedCamera(100, 100),
    visibilityManager: { setNodeOff: (dbId: number, value: boolean) => off.set(dbId, value) },
    // Cloning is real, because a fade writes to the copy and the tests compare it with materials
    // that were left alone.
    matman: () => ({
      addMaterial() {},
      cloneMaterial: (material: { clone(): unknown }) => material.clone(),
      loadTexture: (material: unknown) => waiting.push(material),
    }),
  } as unknown as AnimationHost
  const animator = new KeyFrameAnimator(viewer, model, set)
  const matrix = new Matrix4()
  // The clone is needed: the matrix is reused, so a second call would otherwise change the first
  // answer.
  const placeOf = (fragId: number) => {
    model.getFragmentList().getWorldMatrix(fragId, matrix)
    return matrix.clone()
  }
  return { animator, model, viewer, off, waiting, placeOf }
}

const track = (type: string, keys: AnimationKey[], id = 9) => ({ type, id, hierarchy: [{ keys }] })

// Compares the animator with three's own linear and spherical interpolation over the same random
// keys.
test('an object moves and turns as the keys say, at any time', () => {
  const times = [0, 1, 2.5, 6]
  const random = () => Math.random() * 4 - 2
  const keys = times.map((time) => ({
    time,
    pos: [random(), random(), random()],
    rot: new Quaternion(random(), random(), random(), random()).normalize().toArray(),
  }))
  const { animator, placeOf } = animate({ duration: 6, animations: [track('mesh', keys)] })
  const place = new VectorKeyframeTrack(
    'x',
    times,
    keys.flatMap(({ pos }) => pos),
    InterpolateLinear,
  )
  const turn = new QuaternionKeyframeTrack(
    'x',
    times,
    keys.flatMap(({ rot }) => rot),
  )
  const places = place.InterpolantFactoryMethodLinear(new Float32Array(3))
  const turns = turn.InterpolantFactoryMethodLinear(new Float32Array(4))
  // Random times jump backwards as well as forwards, so a result may not depend on the time shown
  // before.
  for (let round = 0; round < 100; round++) {
    const time = Math.random() * 6
    animator.goto(time)
    const expected = new Matrix4().compose(
      new Vector3().fromArray(places.evaluate(time)),
      new Quaternion().fromArray(turns.evaluate(time)),
      new Vector3(1, 1, 1),
    )
    // The animation is applied on top of the fragment's own matrix. Multiplying by the inverse of
    // that matrix leaves only the move and turn of the keys.
    const actual = placeOf(1).multiply(PARTS[1].matrix.clone().invert())
    actual.elements.forEach((value, i) => {
      expect(value).toBeCloseTo(expected.elements[i], 4)
    })
  }
  expect(placeOf(2)).toEqual(PARTS[2].matrix)
})

// The step of 30 passes both the last key at 8 and the end at 10. Time is cut to 10, which gives
// 100 percent, and the part rests at the x of the last key, 8.
test('one long step across the end leaves parts in their last place', () => {
  const keys = [0, 2, 8].map((time) => ({ time, pos: [time, 0, 0] }))
  const { animator, placeOf } = animate({ duration: 10, animations: [track('mesh', keys)] })
  const percents: number[] = []
  animator.play(0, (percent) => percents.push(percent))
  animator.update(1)
  expect(placeOf(0).elements[12]).toBeCloseTo(1)
  animator.update(30)
  expect(placeOf(0).elements[12]).toBeCloseTo(8)
  expect(percents).toEqual([10, 100])
  expect([animator.isPaused, animator.currentTime]).toEqual([true, 10])
  // Playing at the end first goes back to 0. This callback pauses by itself at 100 percent; since
  // `pause` toggles, a second call from `update` would set it going again.
  animator.play(0, (percent) => percent === 100 && animator.pause())
  expect([animator.isPaused, animator.currentTime, placeOf(0).elements[12]]).toEqual([false, 0, 0])
  animator.update(30)
  expect(animator.isPaused).toBe(true)
})

// The stops are 0, 2 and 5: the key at 3 carries `xk`, and the track with a single key is dropped,
// so its time 1 doesn't count.
test('play pauses and resumes; the user steps from key to key', () => {
  const keys = [{ time: 0 }, { time: 2 }, { time: 3, xk: 1 }, { time: 5 }].map((key) => ({
    ...key,
    pos: [1, 0, 0],
  }))
  const { animator } = animate({
    duration: 10,
    animations: [track('mesh', keys), track('mesh', [{ time: 1 }])],
  })
  // The first step reports the scene change left by the constructor. The next one reports nothing,
  // as the animator is still paused.
  expect(animator.update(0)).toBe(1)
  expect(animator.update(1)).toBe(0)
  animator.play()
  animator.update(3)
  animator.play()
  expect([animator.currentTime, animator.update(1)]).toEqual([3, 0])
  animator.prev()
  expect(animator.currentTime).toBe(2)
  // From 2 the next stop is 5, and at the last stop `next` stays there.
  for (const expected of [5, 5]) {
    animator.next()
    expect(animator.currentTime).toBe(expected)
  }
  // Without a duration the last stop gives it.
  expect(animate({ animations: [track('mesh', keys)] }).animator.duration).toBe(5)
})

describe('tracks', () => {
  test('the camera flies and changes its angle', () => {
    const { animator, viewer } = animate({
      duration: 2,
      animations: [
        track('camera', [
          { time: 0, pos: [0, 0, 10], target: [0, 0, 0], up: [0, 1, 0], fov: 30 },
          { time: 2, pos: [10, 0, 0], target: [0, 0, 0], up: [0, 1, 0], fov: 60 },
        ]),
      ],
    })
    animator.goto(1)
    expect(viewer.camera.fov).toBe(45)
    expect(viewer.camera.position.toArray()).toEqual([5, 0, 5])
    // Bit 1 stands for the scene and bit 2 for the camera, so 3 means that both changed.
    expect(animator.update(0)).toBe(3)
    // It is no program that waits for its move to be applied.
    expect(viewer.camera.dirty).toBe(false)
  })

  test('an orthographic flight keeps the angle for the way back', () => {
    const view = { pos: [0, 0, 10], target: [0, 0, 0], up: [0, 1, 0], fov: 30, perspective: false }
    // The last place lacks a number.
    const keys = [view, view, { ...view, pos: [0, 0] }].map((key, time) => ({ ...key, time }))
    const { animator, viewer } = animate({ animations: [track('camera', keys)] })
    // The switch to orthographic is applied before the angle, so 30 goes to `saveFov`. At 1.5 the
    // blend has no finite z, and the camera keeps its position.
    for (const time of [0, 0.1, 1.5]) animator.goto(time)
    const { camera } = viewer
    expect(camera).toMatchObject({ fov: UnifiedCamera.ORTHO_FOV, orthoScale: 10, saveFov: 30 })
    expect(camera.position.toArray()).toEqual([0, 0, 10])
    camera.toPerspective()
    expect(camera.fov).toBe(30)
  })

  test('an object is switched off shortly before its key, and fades', () => {
    const { animator, off, model, waiting } = animate({
      duration: 5,
      animations: [
        track(
          'visibility',
          [
            { time: 0, vis: 1 },
            { time: 3, vis: 0 },
          ],
          1,
        ),
        track(
          'visibility',
          [
            { time: 0, opa: 1 },
            { time: 2, opa: 0 },
          ],
          2,
        ),
      ],
    })
    expect(off.get(1)).toBe(false)
    // Vis 0 belongs to the key at 3, yet the object is still on at 2.85 and off at 2.95.
    animator.goto(2.85)
    expect(off.get(1)).toBe(false)
    animator.goto(2.95)
    expect(off.get(1)).toBe(true)
    animator.goto(1)
    // Fragment 1 belongs to object 2, halfway from 1 to 0 at time 1. Fragment 2 keeps opacity 1,
    // because the fade works on a copy.
    const material = model.getFragmentList().getMaterial(1)
    expect([material?.opacity, material?.transparent]).toEqual([0.5, true])
    expect(model.getFragmentList().getMaterial(2)?.opacity).toBe(1)
    expect(waiting).toContain(material)
  })

  test('unusable records do nothing', () => {
    const log = vi.spyOn(console, 'error')
    // An unknown kind, a record without keys and an object without fragments are each skipped
    // silently.
    const { animator } = animate({
      animations: [
        track('sound', [{ time: 0 }, { time: 1 }]),
        { type: 'mesh' },
        track('mesh', [{ time: 0 }, { time: 1 }], 77),
      ],
    })
    expect([animator.animations, animator.keys, log.mock.calls]).toEqual([[], [], []])
    // With no stops `next` passes undefined to `goto`, which returns at once.
    animator.next()
  })
})
