/*
 * Checks a drawing in a real page: layers, selection marks, legibility, lengths in viewports,
 * saved views, pinching and turning the phone. One viewer with one loaded sheet serves the whole
 * run, and after each test the pixel ratio, selection, layers and view are put back, so a test may
 * change those freely. Where steps are random, the test first seeds the shared generator and then
 * keeps its own simple model of what should be visible or marked, which it compares with the
 * viewer. Other expectations come from the sources of the building and the plan, not from numbers
 * copied out of the viewer.
 */
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { COARSE, heard, loadSample, openViewer, setPixelRatio, settled } from '../../test/fixtures/pageViewer'
import { touch } from '../../test/hands'
import { WALL } from '../../tools/buildings/office/core'
import { CORE } from '../../tools/buildings/office/plan'
import { officePlan } from '../../tools/drawings/officePlan/officePlan'
import { Color, MathUtils, Vector3 } from '../foundation/three'
import { type ShapeListener, VertexBufferReader } from '../scene/VertexBufferReader'
import type { LayerTreeNode } from '../shared/drawing'
import { layersIn } from './layers'
import type { Viewer3D } from './Viewer3D'
import type { ViewerStateRecord } from './ViewerState'

/** One plan, with its layers, objects and viewports. */

let viewer: Viewer3D

beforeAll(async () => {
  // The touch points are faked and the storage is emptied before the viewer opens, so that its
  // start already meets a touch device without stored settings.
  vi.spyOn(navigator, 'maxTouchPoints', 'get').mockReturnValue(5)
  localStorage.clear()
  viewer = openViewer()
  setPixelRatio(viewer, COARSE)
  await loadSample(viewer, 'officePlan/floor')
})

/** As the plan opens. */
afterEach(() => {
  setPixelRatio(viewer, COARSE)
  viewer.clearSelection()
  viewer.activateLayerState('Initial')
  viewer.impl.setViewFromFile(viewer.model!, true)
})

afterAll(() => viewer.finish())

/**
 * A whole number from 0 to below - 1. The generator keeps one state for everybody, so a test that
 * wants the same steps on each run has to seed it first.
 */
const random = (below: number) => Math.floor(MathUtils.seededRandom() * below)

test('layers are shown and hidden as their tree and states say', async () => {
  const root = viewer.model?.getLayersRoot() as LayerTreeNode
  const nodes: LayerTreeNode[] = []
  const collect = (node: LayerTreeNode) => {
    nodes.push(node)
    for (const child of node.children ?? []) collect(child)
  }
  collect(root)
  const layers = nodes.filter(({ isLayer }) => isLayer)
  const all = layersIn(root)
  const furniture = layers.find(({ name }) => name === '家具')?.index as number
  // The model of the test: the indices of the layers that should be visible. It starts as the
  // sheet opens, with the furniture hidden.
  let shown = new Set(all.filter((index) => index !== furniture))
  MathUtils.seededRandom(9)
  for (let i = 0; i < 200; i++) {
    const visible = layers.filter((layer) => viewer.isLayerVisible(layer)).map(({ index }) => index)
    // Without a comparator, `sort` orders numbers as text, 10 before 9. That does no harm, as both
    // sides are sorted alike.
    expect(visible.sort()).toEqual([...shown].sort())
    expect(viewer.anyLayerHidden()).toBe(shown.size < all.length)

    // A chosen node may be a group or a single layer, and both choices may be the same node; the
    // sets below absorb such repeats.
    const chosen = [nodes[random(nodes.length)], nodes[random(nodes.length)]]
    const [value, isolate] = [random(2) === 0, random(3) === 0]
    const touched = chosen.flatMap(layersIn)
    // Isolating goes before the value: the touched layers alone remain, even if value is false.
    // With 1, 2, 3 shown and 3, 4 touched, isolating leaves 3, 4; showing gives 1, 2, 3, 4; hiding
    // leaves 1, 2.
    if (isolate) shown = new Set(touched)
    else if (value) shown = new Set([...shown, ...touched])
    else shown = new Set([...shown].filter((index) => !touched.includes(index)))
    viewer.setLayerVisible(chosen, value, isolate)
  }
  viewer.activateLayerState('仅结构')
  expect(viewer.getLayerStates()?.map(({ active }) => active)).toEqual([false, false, true])
  viewer.showAll()
  expect(viewer.anyLayerHidden()).toBe(false)
})

test('each mesh with a selected object is drawn once more, whatever else is in it', async () => {
  const { impl, model } = viewer
  const { dbId2fragId } = model!.getData().fragments
  const objects = [...dbId2fragId!.keys()].filter((dbId) => dbId > 0)
  const selected = new Set<number>()
  MathUtils.seededRandom(4)
  for (let i = 0; i < 100; i++) {
    const dbId = objects[random(objects.length)]
    impl.selector.toggleSelection(dbId)
    // `delete` answers false for an object that was not in the set, which is then added. So the
    // set toggles just as the selector does.
    if (!selected.delete(dbId)) selected.add(dbId)
    // One mesh can hold several objects and one object can lie in several meshes. The set counts a
    // mesh once, however many of its objects are selected.
    const marked = new Set([...selected].flatMap((id) => dbId2fragId!.get(id)!))
    const drawn = impl.overlayScenes.get('selection2d')!.scene.children as unknown as { fragId: number }[]
    expect(drawn.map(({ fragId }) => fragId).sort()).toEqual([...marked].sort())
  }
  viewer.clearSelection()
  expect(impl.overlayScenes.get('selection2d')!.scene.children).toHaveLength(0)
})

test('the name of a selected room stays readable', async () => {
  // At a ratio of 1, client pixels and buffer pixels are the same, which the reading of pixels
  // below relies on.
  setPixelRatio(viewer, 1)
  const names = officePlan().shapes.filter((shape) => shape.kind === 'text')
  const [x, y] = names.find(({ text, viewport }) => text === '会议室 1' && viewport === 1)!.at
  viewer.impl.setViewFromViewBox(viewer.model!, [x - 12, y - 4, x + 12, y + 8], '', true)
  await settled(viewer)
  // Sheet y goes up and client y goes down, so y + 6 gives the top edge. The area read is 16 by 8
  // sheet units, inside the 24 by 12 that the view shows.
  const { x: left, y: top } = viewer.worldToClient(new Vector3(x - 8, y + 6, 0))
  const { x: right, y: bottom } = viewer.worldToClient(new Vector3(x + 8, y - 2, 0))
  const lights = () => {
    // The browser may clear the drawing buffer once it has shown it, so the picture is presented
    // and read without a pause in between.
    viewer.impl.renderer().presentBuffer()
    const gl = viewer.impl.glrenderer().context
    const [width, height] = [Math.round(right - left), Math.round(bottom - top)]
    const pixels = new Uint8Array(4 * width * height)
    // WebGL counts rows from the bottom, hence the height less the lower edge.
    gl.readPixels(left, gl.drawingBufferHeight - bottom, width, height, gl.RGBA, gl.UNSIGNED_BYTE, pixels)
    const colors = Array.from({ length: width * height }, (_, at) => pixels.subarray(4 * at, 4 * at + 3))
    return colors.map(([r, g, b]) => new Color().setRGB(r / 255, g / 255, b / 255).convertSRGBToLinear())
  }
  const luminance = ({ r, g, b }: Color) => 0.2126 * r + 0.7152 * g + 0.0722 * b
  const before = lights()
  viewer.select([1])
  await settled(viewer)
  const values = lights().map(luminance)
  // Makes sure that the selection changed the picture at all; otherwise the contrast below would
  // say nothing about it. It must come before the sort, which reorders `values` in place.
  expect(values).not.toEqual(before.map(luminance))
  const sorted = values.sort((a, b) => a - b)
  // Letters cover few pixels and are the darkest, the fill of the room covers most. Of 10,000
  // sorted values, number 200 stands for the letters and number 5,000 for the room.
  const [letters, room] = [0.02, 0.5].map((share) => sorted[Math.floor(share * sorted.length)])
  // The contrast ratio of the WCAG, which asks for at least 4.5 for normal text. A room of 0.5 and
  // letters of 0.02 give 0.55 / 0.07, about 7.9.
  expect((room + 0.05) / (letters + 0.05)).toBeGreaterThan(4.5)
})

test('a wall is as long in both viewports as in the building', async () => {
  const model = viewer.model!
  let longest = [0, 0, 0]
  for (const [dbId, fragIds] of model.getData().fragments.dbId2fragId!) {
    // On the paper itself, in the plan, and in the detail of the staircase.
    const lines = [0, 0, 0]
    const listener: ShapeListener = {
      onLineSegment(x, y, x2, y2, vpId) {
        const [from, to] = [
          { x, y },
          { x: x2, y: y2 },
        ]
        // Changes both points in place, from sheet to model coordinates of that viewport, so the
        // length after it is one in the building.
        model.pageToModel(from, to, vpId)
        lines[vpId] = Math.max(lines[vpId], Math.hypot(to.x - from.x, to.y - from.y))
      },
    }
    for (const fragId of fragIds) {
      new VertexBufferReader(model.getFragmentList().getGeometry(fragId)!).enumGeomsForObject(dbId, listener)
    }
    // The detail alone decides which object is taken. Its length in the plan comes along in the
    // same array, so both numbers belong to one object.
    if (dbId > 0 && lines[2] > longest[2]) longest = lines
  }
  expect(model.getUnitString()).toBe('mm')
  // The clear length between the two end walls, turned into millimetres. From south 0 to north 10
  // with walls of 0.2 it would be 9,600.
  const length = 1000 * (CORE.north - CORE.south - 2 * WALL)
  expect(longest.slice(1)).toEqual([expect.closeTo(length), expect.closeTo(length)])
})

test('a saved view brings back layers, part and selection', async () => {
  viewer.activateLayerState('家具布置')
  viewer.impl.setViewFromViewBox(viewer.model!, [592, 118, 828, 580], '', true)
  viewer.select([1, 2])
  const saved = viewer.getState()
  // Selection, layers and view are all moved away from the saved state first, so that a restore
  // that does nothing cannot pass.
  viewer.clearSelection()
  viewer.showAll()
  viewer.impl.setViewFromFile(viewer.model!, true)
  expect(viewer.restoreState(saved, undefined, true)).toBe(true)
  // Six decimals are compared, since a view that is calculated anew may differ in the last digits.
  const rounded = ({ objectSet, viewport }: ViewerStateRecord) =>
    JSON.stringify([objectSet, viewport], (_, value) =>
      typeof value === 'number' ? Number(value.toFixed(6)) : value,
    )
  expect(rounded(viewer.getState())).toBe(rounded(saved))
})

test('a pinch that goes on where zooming ends, and back, leaves the sheet between the fingers', async () => {
  await settled(viewer)
  const between = () => viewer.impl.intersectGround(100, 300)!
  const before = between()
  // The fingers close from 100 pixels apart to 6, which asks for far more zoom than is allowed,
  // and stay down. Their middle remains at 100,300 throughout.
  await touch('50,300 150,300 | > 97,300 103,300 | wait 100')
  const { orthoScale } = viewer.getCamera()
  await touch('> 50,300 150,300 | wait 100 | up')
  await settled(viewer)
  // Width divided by aspect is the height at which the whole width of the sheet fits; zooming ends
  // at three times that. A sheet 840 wide gives 1,568 and so a limit of 4,704.
  expect(orthoScale).toBeCloseTo(3 * (viewer.model!.getBoundingBox()!.max.x / (375 / 700)), 0)
  expect(between().distanceTo(before)).toBeLessThan(5)
})

test('what somebody reads on a sheet keeps its size when the phone is turned', async () => {
  viewer.impl.setViewFromViewBox(viewer.model!, [592, 118, 828, 580], '', true)
  const pixels = () => {
    const [from, to] = [300, 400].map((x) => viewer.worldToClient(new Vector3(x, 200, 0)).x)
    return to - from
  }
  const before = pixels()
  for (const [width, height] of [
    [700, 375],
    [375, 700],
  ]) {
    Object.assign(viewer.clientContainer.style, { width: `${width}px`, height: `${height}px` })
    // Listening starts before the resize, so that the event cannot slip by unheard.
    const turned = heard(viewer, 'viewerResize')
    viewer.resize()
    await turned
    expect(pixels()).toBeCloseTo(before, 3)
  }
})
