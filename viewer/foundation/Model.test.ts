/*
 * Checks what a model answers from small hand-made records: units, cameras, metadata, paper
 * coordinates, clip regions, and the answers without a record. The builders cast partial records
 * to the full type, so a test states just the fields that its getters read. Expected paper
 * coordinates are computed by a second route, with three's matrices.
 */
import { expect, test, vi } from 'vitest'
import type { ModelMetadata } from '../shared/modelPackage'
import { Model } from './Model'
import type { ModelCamera, ModelData } from './ModelData'
import { Matrix4, Vector3 } from './three'

const model = (data: Partial<ModelData>) => new Model(data as ModelData)
const drawing = (page: ModelMetadata['page_dimensions'], data: Partial<ModelData> = {}) =>
  model({ is2d: true, metadata: { page_dimensions: page }, ...data })
const building = (unit: string, overriddenUnits?: string) =>
  model({ metadata: { 'distance unit': { value: unit } }, overriddenUnits })

// Overridden units change the measuring unit alone: millimetres overridden by ft still display as
// mm at 0.001. A drawing measures in page units but displays and scales by model units; without
// those it displays the page unit, at scale 1.
test.each([
  [building('Feet and Inches'), 'ft', 'ft', 0.3048],
  [building('millimeters', 'ft'), 'ft', 'mm', 0.001],
  [building('yards'), null, null, 1],
  [drawing({ page_units: 'in' }), 'in', 'in', 1],
  [drawing({ page_units: 'in', model_units: 'cm' }), 'in', 'cm', 0.01],
  [new Model(), null, null, 1],
])('units of %#', (subject, measured, displayed, metres) => {
  expect([subject.getUnitString(), subject.getDisplayUnit(), subject.getUnitScale()]).toEqual([
    measured,
    displayed,
    metres,
  ])
})

test('the default camera is the one that the file names, else one with perspective, else any', () => {
  const flat = { isPerspective: false } as ModelCamera
  const deep = { isPerspective: true } as ModelCamera
  const choice = (cameras: ModelData['cameras'], index?: number) =>
    model({
      cameras,
      metadata: index === undefined ? {} : { 'default camera': { index } },
    }).getDefaultCamera()
  // Without an index the lookup uses -1, which misses as 9 does below, so both go on to the search
  // for perspective.
  expect(choice([flat, deep])).toBe(deep)
  expect(choice([flat, deep], 0)).toBe(flat)
  expect(choice([flat, deep], 9)).toBe(deep)
  expect(choice([undefined, flat])).toBe(flat)
  expect(choice([])).toBeNull()
})

test('metadata is read by whole names, and null is a value', () => {
  const subject = model({ metadata: { item: { empty: null, full: 1 } } })
  const read = (item: string, value?: string) => subject.getMetadata(item, value, 'default')
  expect([read('item', 'empty'), read('item', 'none'), read('none', 'x')]).toEqual([
    null,
    'default',
    'default',
  ])
  // Plain objects inherit `constructor`, so a lookup not limited to own properties would find a
  // function here.
  expect([read('constructor', 'name'), read('item', 'constructor')]).toEqual(['default', 'default'])
  expect(read('item')).toEqual({ empty: null, full: 1 })
})

test('a point of the paper lands where the viewport shows it, also with its axes swapped', () => {
  const toLogical = new Matrix4().makeTranslation(3, 4, 0).scale(new Vector3(2, 2, 1))
  const swapped = toLogical.toArray()
  swapped.splice(0, 8, ...swapped.slice(4, 8), ...swapped.slice(0, 4))
  const page = {
    page_width: 10,
    page_height: 20,
    logical_width: 100,
    logical_height: 100,
    logical_offset_x: 5,
  }
  const viewports = [0, toLogical.toArray(), swapped, new Array(16).fill(0)].map(
    (transform) => transform && { units: 'm', transform },
  ) as ModelData['viewports']
  const subject = drawing(page, { viewports })
  const onPaper = new Vector3(1 * (100 / 10) + 5, 2 * (100 / 20), 0)
  // `invert` changes `toLogical` itself, so the viewports had to copy its numbers before. Paper
  // (1, 2) is (15, 10) in logical units; (15 - 3) / 2 and (10 - 4) / 2 give (6, 3).
  const { x, y } = onPaper.applyMatrix4(toLogical.invert())
  const moved = (vpId: number) => {
    const point = { x: 1, y: 2 }
    subject.pageToModel(point, { x: 0, y: 0 }, vpId)
    return point
  }
  expect([moved(1), moved(2)]).toEqual([
    { x, y },
    { x, y },
  ])
  // Entry 0 is the paper, 3 has a matrix without an inverse, and 9 does not exist: the point stays
  // put.
  expect([moved(0), moved(3), moved(9)]).toEqual(new Array(3).fill({ x: 1, y: 2 }))
  expect(subject.getPageToModelTransform(1)).toBe(subject.getPageToModelTransform(1))
})

test('clip regions have holes, and a viewport does not clip itself', () => {
  const square = (from: number, to: number) => [from, from, to, from, to, to, from, to]
  // The hole runs from 4 to 6, so (5.5, 5.5) misses this region, and region 2 ends at 5.
  const ring = { contourCounts: [4, 4], points: [...square(0, 10), ...square(4, 6)] }
  const subject = drawing({}, { clips: [0, ring, { contourCounts: [4], points: square(0, 5) }] })
  const hits = (x: number, y: number, vpId = 0) => subject.pointInClip({ x, y }, vpId)
  expect([hits(1, 1), hits(5.5, 5.5), hits(8, 4), hits(1, 1, 1), hits(11, 4)]).toEqual([
    [1, 2],
    [],
    [1],
    [2],
    [],
  ])
  expect(subject.getClip(7)).toEqual({ contours: [], points: [] })
})

test('a model without a record answers nothing, and tells those who wait for its tree', () => {
  const subject = new Model()
  const failed = vi.fn()
  subject.getObjectTree(undefined, failed)
  subject.search('x', undefined, failed)
  // One call without arguments: `getObjectTree` reports the failure, while `search` calls neither
  // callback.
  expect(failed.mock.calls).toEqual([[]])
  expect([subject.getRoot(), subject.getRootId(), subject.getBoundingBox(), subject.is2d()]).toEqual([
    null,
    0,
    null,
    false,
  ])
})
