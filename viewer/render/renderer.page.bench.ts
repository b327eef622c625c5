import * as three from 'three'
import { afterAll, test } from 'vitest'
import { fastest, figure } from '../../test/figure'
import { batchOf, type PackedBox, packedCube } from '../../test/fixtures/packedBoxes'
import { makeRenderer } from '../../test/fixtures/renderer'
import { RenderBatch } from '../scene/RenderBatch'
import { PhongMaterial } from './PhongMaterial'
import { RenderContext } from './RenderContext'
import { RenderTarget } from './RenderTarget'

Object.assign(globalThis, { ENABLE_TRACE: false })

const FRAGMENTS = 333 * 150
const GEOMETRIES = 200
const MATERIALS = 20
/** As many as the viewer draws between two looks at the clock. */
const PER_BATCH = 333
const SIZE = 256

const camera = new three.PerspectiveCamera(50, 1, 1, 1000)
camera.position.set(0, 0, 150)
camera.updateMatrixWorld()

const lights = [new three.DirectionalLight(0xffffff, 1), new three.AmbientLight(0x404040)]
lights[0].position.set(1, 2, 3)

/** A cloud of small boxes. */
const places = Array.from({ length: FRAGMENTS }, () => {
  const random = () => three.MathUtils.seededRandom() - 0.5
  const turned = new three.Quaternion().setFromEuler(
    new three.Euler(random() * 6, random() * 6, random() * 6),
  )
  const place = new three.Vector3(random() * 100, random() * 100, random() * 100)
  return new three.Matrix4().compose(place, turned, new three.Vector3(1, 1, 1))
})
const colorOf = (material: number) => new three.Color().setHSL(material / MATERIALS, 0.5, 0.5)

const renderer = makeRenderer('webgl2', SIZE)
const { context: gl } = renderer
const target = new RenderTarget(SIZE, SIZE, { texels: 'rgb', hasDepth: true })
/** Half of them are drawn with another program. */
const isMetal = (material: number) => material >= MATERIALS / 2
const materials = Array.from(
  { length: MATERIALS },
  (_, i) => new PhongMaterial({ color: colorOf(i), metal: isMetal(i), takesLighting: true }),
)
const geometries = Array.from({ length: GEOMETRIES }, packedCube)
const batches = sortedBatches()

function sortedBatches(): RenderBatch[] {
  const boxes: PackedBox[] = places.map((matrix, i) => ({
    matrix,
    material: materials[i % MATERIALS],
    geometry: geometries[i % GEOMETRIES],
  }))
  const { frags } = batchOf(boxes)
  return Array.from({ length: FRAGMENTS / PER_BATCH }, (_, i) => {
    const order = Int32Array.from({ length: PER_BATCH }, (_, at) => i * PER_BATCH + at)
    order.sort((a, b) => (a % MATERIALS) - (b % MATERIALS) || (a % GEOMETRIES) - (b % GEOMETRIES))
    const batch = new RenderBatch(frags, order, 0, PER_BATCH)
    batch.lastItem = PER_BATCH
    batch.forceVisible = true
    return batch
  })
}

function drawOurs(): void {
  renderer.lighting.change({ lights })
  renderer.clearTarget(target)
  for (const batch of batches) renderer.render(batch, camera, target)
  waitFor(gl)
}

const library = new three.WebGLRenderer()
const libraryTarget = new three.WebGLRenderTarget(SIZE, SIZE)
const scene = sceneOfMeshes()

function sceneOfMeshes(): three.Scene {
  const shapes = geometries.map(() => new three.BoxGeometry())
  const paints = materials.map((_, i) => new three.MeshPhongMaterial({ color: colorOf(i) }))
  const made = new three.Scene()
  made.matrixWorldAutoUpdate = false
  places.forEach((place, i) => {
    const mesh = new three.Mesh(shapes[i % GEOMETRIES], paints[i % MATERIALS])
    mesh.matrixWorld.copy(place)
    made.add(mesh)
  })
  return made.add(...lights)
}

function drawTheirs(): void {
  library.setRenderTarget(libraryTarget)
  library.render(scene, camera)
  waitFor(library.getContext())
}

/** Until everything is drawn. */
function waitFor(context: WebGLRenderingContext | WebGL2RenderingContext): void {
  context.readPixels(0, 0, 1, 1, context.RGBA, context.UNSIGNED_BYTE, new Uint8Array(4))
}

/** By turns, because other programs share the machine. */
function ratio(turns: number): number {
  const times = Array.from({ length: turns }, () => [fastest(drawOurs, 1), fastest(drawTheirs, 1)])
  return Math.min(...times.map(([ours]) => ours)) / Math.min(...times.map(([, theirs]) => theirs))
}

/** Calls of one function of the context while something is done. */
function count(
  name: 'drawElements' | 'drawElementsInstanced' | 'uniform3fv' | 'useProgram' | 'linkProgram',
  work: () => void,
): number {
  const original = gl[name] as (...values: unknown[]) => void
  let calls = 0
  Object.assign(gl, {
    [name]: (...values: unknown[]) => {
      calls++
      original.apply(gl, values)
    },
  })
  work()
  Object.assign(gl, { [name]: original })
  return calls
}

afterAll(() => {
  renderer.dispose()
  library.dispose()
})

test('a frame leaves no garbage', () => {
  const { gc } = globalThis as unknown as { gc(): void }
  const heap = () => (performance as unknown as { memory: { usedJSHeapSize: number } }).memory.usedJSHeapSize
  // Now and then the browser puts something of its own there, such as compiled code.
  const garbage = Array.from({ length: 12 }, () => {
    gc()
    const before = heap()
    drawOurs()
    return heap() - before
  })
  figure('bytes of garbage for each fragment of a frame', Math.min(...garbage) / FRAGMENTS, 1)
})

test('50,000 fragments beside one mesh for each', () => {
  figure('time for a frame, ours / library', ratio(5), 1.2)
  const contexts = [gl, library.getContext()]
  const calls = { drawElements: () => {}, drawElementsInstanced: () => {} }
  for (const context of contexts) Object.assign(context, calls)
  figure("page's own work, ours / library", ratio(10), 0.5)
  for (const context of contexts) for (const name in calls) Reflect.deleteProperty(context, name)
})

test('calls of a frame with occlusion and ids', () => {
  const context = new RenderContext()
  context.settings.sao = true
  context.init(renderer, SIZE, SIZE)
  for (const material of materials) context.applyMRTFlags(material)
  const view = Object.assign(camera, { isPerspective: true })
  const draw = () => {
    context.beginScene(new three.Scene(), view, lights, true)
    for (const batch of batches) context.renderScenePart(batch, true, true, true)
    context.composeFinalFrame()
  }
  draw()
  figure('draw calls for each fragment', count('drawElementsInstanced', draw) / FRAGMENTS, 1)
  figure('draw calls beside those of the fragments', count('drawElements', draw), 15)
  // They differ in their colour alone.
  figure(
    'vectors sent for each material of a batch',
    count('uniform3fv', draw) / (MATERIALS * batches.length),
    1.1,
  )
  // Each batch begins with the program with which the one before it did not end.
  figure(
    'program switches for each change along the batches',
    count('useProgram', draw) / (2 * batches.length),
    1.15,
  )
})

test('a step of exposure is no matter of the materials', () => {
  const many = places
    .slice(0, 1000)
    .map((matrix) => ({ matrix, material: new PhongMaterial({ takesLighting: true }) }))
  const batch = batchOf(many)
  renderer.lighting.change({ toneMap: 1 })
  renderer.render(batch, camera, target)
  const brighter = () => {
    renderer.lighting.change({ exposureBias: 1 })
    renderer.render(batch, camera, target)
  }
  figure('programs compiled by one step of exposure', count('linkProgram', brighter), 0)
  figure('materials touched by it', many.filter(({ material }) => material.version > 0).length, 0)
})
