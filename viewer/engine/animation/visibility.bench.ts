/*
 * Measures how long an animator takes to set up when each element has a visibility track of its
 * own, and whether that time grows in step with their number.
 */
import { test } from 'vitest'
import { fastest, figure } from '../../../test/figure'
import { boxAt, makeWholeModel } from '../../../test/fixtures/makeModel'
import { EventDispatcher } from '../../foundation/EventDispatcher'
import { UnifiedCamera } from '../../navigation/UnifiedCamera'
import type { AnimationHost } from './AnimationHost'
import { KeyFrameAnimator } from './KeyFrameAnimator'

/** Each element appears at a date of its own. */
function building(elements: number) {
  const model = makeWholeModel(Array.from({ length: elements }, (_, x) => ({ matrix: boxAt(x, 0, 0) })))
  const host = {
    api: Object.assign(new EventDispatcher(), { container: null }),
    camera: new UnifiedCamera(100, 100),
    visibilityManager: { setNodeOff() {} },
    matman: () => ({
      addMaterial() {},
      // A real clone, since each track copies its object's material and that is part of the cost.
      cloneMaterial: (material: { clone(): unknown }) => material.clone(),
      loadTexture() {},
    }),
  } as unknown as AnimationHost
  const animations = Array.from({ length: elements }, (_, i) => ({
    type: 'visibility',
    id: i + 1,
    hierarchy: [
      {
        keys: [
          { time: 0, vis: 0 as const },
          { time: i + 1, vis: 1 as const },
        ],
      },
    ],
  }))
  // The model and the records are made beforehand, so the returned function covers only the
  // building of the animator.
  return () => new KeyFrameAnimator(host, model, { animations })
}

test('elements that appear one by one', () => {
  const [few, many] = [1000, 8000].map((elements) => fastest(building(elements), 3))
  figure('milliseconds until 8,000 elements can appear', many)
  // A value near 1 means linear growth; quadratic growth would give 64 / 8 = 8.
  figure('the same ÷ 8 times what 1,000 take', many / few / 8, 2)
})
