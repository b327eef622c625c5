/*
 * Checks how a scene with several models deals out picture ids, that they lead back to model and
 * dbId, and how they change when the main model leaves.
 */
import { expect, test } from 'vitest'
import { boxAt, makeModel } from '../../test/fixtures/makeModel'
import type { RenderModel } from './RenderModel'
import { RenderScene } from './RenderScene'

function modelWith(...dbIds: number[]): RenderModel {
  return makeModel(dbIds.map((dbId) => ({ dbId, matrix: boxAt(0, 0, 0) }))).model
}

test('each object has an id of its own in the picture that leads back to it, while there is room', () => {
  const scene = new RenderScene()
  const [first, sparse, third] = [modelWith(1, 5, 2 ** 23 - 1), modelWith(1, 8_000_000), modelWith(5, 6)]
  const tooLarge = modelWith(5, 2 ** 31 - 1)
  const idsOf = (model: RenderModel, ...dbIds: number[]) =>
    dbIds.map((dbId) => {
      const id = model.getFragmentList().idInPicture(dbId)
      if (id !== 0) expect(scene.ids.objectOf(id)).toEqual({ model, dbId })
      return id
    })
  for (const model of [first, sparse, tooLarge, third]) scene.addModel(model)
  scene.dealIds()
  // The shared ids start at -8388607. The sparse model spans 8,000,000 of them, so the third
  // begins at -388607; the one that is too large lies between them in order but uses up none.
  const others = [...idsOf(sparse, 1, 8_000_000), ...idsOf(third, 5, 6)]
  expect(new Set(others).size).toBe(4)
  expect(others.every((id) => id < -1 && id > -(2 ** 23))).toBe(true)
  expect(idsOf(first, 1, 5, 2 ** 23 - 1, 2 ** 23)).toEqual([1, 5, 2 ** 23 - 1, 0])
  expect(idsOf(tooLarge, 5, 2 ** 31 - 1)).toEqual([0, 0])
  expect([0, -1, -2].map((id) => scene.ids.objectOf(id))).toEqual([null, null, null])

  scene.removeModel(first)
  scene.dealIds()
  // Now the main model, it has shift 0, so its ids equal its dbIds.
  expect(idsOf(sparse, 1, 8_000_000)).toEqual([1, 8_000_000])
  expect(idsOf(third, 5)[0]).toBeLessThan(-1)
})
