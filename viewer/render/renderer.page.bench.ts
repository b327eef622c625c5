import * as three from 'three'
import { afterAll, test } from 'vitest'
import { fastest, figure } from '../../test/figure'
import { makeModel } from '../../test/fixtures/makeModel'
import { batchOf, packedCube } from '../../test/fixtures/packedBoxes'
import { makeRenderer } from '../../test/fixtures/renderer'
import { RenderScene } from '../scene/RenderScene'
import { PhongMaterial } from './PhongMaterial'
import { RenderContext } from './RenderContext'
import { RenderTarget } from './RenderTarget'

Object.assign(globalThis, { ENABLE_TRACE: false })

const PARTS = 50_000
const MESHES = 200
const MATERIALS = 20
const SIZE = 256

/**
 * `pixelProjection` asks for `isPerspective`, a flag that the library's camera doesn't have.
 */
const camera = Object.assign(new three.PerspectiveCamera(50, 1, 1, 1000), { isPerspective: true })
const lights = [new three.DirectionalLight(0xffffff, 1), new three.AmbientLight(0x404040)]
lights[0].position.set(1, 2, 3)
const colorOf = (material: number) => new three.Color().setHSL(material / MATERIALS, 0.5, 0.5)

/** A cloud of small boxes. */
function placesOf(count: number): three.Matrix4[] {
  // Seeded, so each run of the file measures the same cloud. The sequence goes on from call to
  // call, so a second cloud differs from the first. Places run from -50 to 50 on each axis.
  const random = () => three.MathUtils.seededRandom() - 0.5
  return Array.from({ length: count }, () => {
    const turned = new three.Quaternion().setFromEuler(
      new three.Euler(random() * 6, random() * 6, random() * 6),
    )
    const place = new three.Vector3(random() * 100, random() * 100, random() * 100)
    return new three.Matrix4().compose(place, turned, new three.Vector3(1, 1, 1))
  })
}

const renderer = makeRenderer('webgl2', SIZE)
renderer.lighting.change({ lights })
const { context: gl } = renderer
const target = new RenderTarget(SIZE, SIZE, { texels: 'rgb', hasDepth: true })
const materials = Array.from(
  { length: MATERIALS },
  (_, i) => new PhongMaterial({ color: colorOf(i), metal: i % 2 === 0, takesLighting: true }),
)

/** The parts as a loaded model. */
function queueOf(places: three.Matrix4[]): RenderScene {
  const made = makeModel(places.map((matrix) => ({ matrix })))
  const meshes = Array.from({ length: MESHES }, packedCube)
  for (const mesh of meshes) made.model.getGeometryList().addGeometry(mesh)
  const frags = made.model.getFragmentList()
  places.forEach((_, i) => {
    // As 20 divides 200, a mesh always comes with the same material: parts 37 and 237 both have
    // mesh 37 and material 17. That makes 200 pairs, each with 250 parts.
    frags.setMesh(i, { geometry: meshes[i % MESHES], material: materials[i % MATERIALS] })
  })
  const { fragments } = made.model.getData()
  fragments.packIds = null
  fragments.materials.set(places.map((_, i) => 2 + (i % MATERIALS)))
  made.giveBvh({})
  made.finish()
  const queue = new RenderScene()
  queue.addModel(made.model)
  return queue
}

/** One picture of a building that is turned. */
function draw(queue: RenderScene, override: PhongMaterial | null = null): void {
  // Each picture has another direction, so the parts have to be chosen and sorted again and not
  // just repeated.
  turn()
  renderer.clearTarget(target)
  queue.reset(camera)
  queue.renderSome((batch) => {
    // Set for each batch in each picture, also to null, so an override from an earlier test
    // doesn't stay.
    batch.overrideMaterial = override
    renderer.render(batch, camera, target)
  }, Infinity)
}

let angle = 0
function turn(): void {
  angle += 0.03
  camera.position.set(150 * Math.sin(angle), 0, 150 * Math.cos(angle))
  camera.lookAt(0, 0, 0)
  camera.updateMatrixWorld()
}

const library = new three.WebGLRenderer()
const libraryTarget = new three.WebGLRenderTarget(SIZE, SIZE)

/** The same parts in the library's way to draw many at once, which chooses and sorts them too. */
function batchedMeshOf(places: three.Matrix4[]): three.Scene {
  const box = new three.BoxGeometry()
  const vertices = box.attributes.position.count
  const indices = box.index?.count ?? 0
  const paint = new three.MeshPhongMaterial()
  // The library wants its room reserved beforehand. A box has 24 vertices and 36 indices, so 200
  // copies need 4,800 and 7,200.
  const mesh = new three.BatchedMesh(places.length, MESHES * vertices, MESHES * indices, paint)
  const meshes = Array.from({ length: MESHES }, () => mesh.addGeometry(box))
  places.forEach((place, i) => {
    const part = mesh.addInstance(meshes[i % MESHES])
    mesh.setMatrixAt(part, place)
    mesh.setColorAt(part, colorOf(i % MATERIALS))
  })
  return new three.Scene().add(mesh, ...lights)
}

function drawTheirs(scene: three.Scene): void {
  turn()
  library.setRenderTarget(libraryTarget)
  library.render(scene, camera)
}

/** Until everything is drawn. */
function waitFor(context: WebGLRenderingContext | WebGL2RenderingContext): void {
  // Drawing calls return before the GPU is done. Reading a pixel back makes the page wait for it,
  // so the time includes the drawing.
  context.readPixels(0, 0, 1, 1, context.RGBA, context.UNSIGNED_BYTE, new Uint8Array(4))
}

/** The fastest of each, by turns: other programs share the machine. Clocks count in tenths of a millisecond. */
function times(works: (() => void)[], turns: number, repeats = 1): number[] {
  // Work shorter than a step of the clock can't be timed alone. With 50 repeats, a step of 0.1 ms
  // becomes 0.002 ms for each.
  const repeated = (work: () => void) => () => {
    for (let i = 0; i < repeats; i++) work()
  }
  // Each round measures all the works once, so a slow spell of the machine doesn't fall on one of
  // them alone.
  const rounds = Array.from({ length: turns }, () =>
    works.map((work) => fastest(repeated(work), 1) / repeats),
  )
  return works.map((_, i) => Math.min(...rounds.map((round) => round[i])))
}

/** Replaces functions of a context, or of the extension that draws lists, while something is done. */
function during(
  context: WebGLRenderingContext | WebGL2RenderingContext,
  names: string[],
  call: (name: string, given: unknown[]) => void,
  work: () => void,
): void {
  // A context gives the same extension object each time it is asked, so a replacement here also
  // reaches the renderer that fetched it earlier.
  const owners: object[] = [context, context.getExtension('WEBGL_multi_draw') ?? {}]
  for (const owner of owners) {
    for (const name of names) {
      // The replacement is a property of the object itself and covers the method of its prototype.
      // Names that the owner lacks are passed over.
      if (name in owner) Object.assign(owner, { [name]: (...given: unknown[]) => call(name, given) })
    }
  }
  work()
  // With the covering property gone, the prototype's method is found again, so nothing had to be
  // saved.
  for (const owner of owners) for (const name of names) Reflect.deleteProperty(owner, name)
}

const DRAWS = [
  'drawElements',
  'drawElementsInstanced',
  'multiDrawElementsWEBGL',
  'multiDrawElementsInstancedWEBGL',
]

/** With a GPU that takes no time. */
function withoutDrawing(work: () => void): void {
  // Nested, so that the drawing calls of both contexts do nothing. All other WebGL calls still run
  // and count as the page's work.
  during(
    gl,
    DRAWS,
    () => {},
    () => during(library.getContext(), DRAWS, () => {}, work),
  )
}

afterAll(() => {
  renderer.dispose()
  library.dispose()
})

const places = placesOf(PARTS)
const queue = queueOf(places)

test('a picture of 50,000 parts beside the library’s', () => {
  const theirs = batchedMeshOf(places)
  const [ourTime, theirTime] = times(
    [
      () => {
        draw(queue)
        waitFor(gl)
      },
      () => {
        drawTheirs(theirs)
        waitFor(library.getContext())
      },
    ],
    5,
  )
  figure('time for a picture, ours ÷ theirs', ourTime / theirTime, 1.2)
  withoutDrawing(() => {
    // Within this function `library` is a time in milliseconds and hides the renderer of that
    // name. `drawTheirs` still uses the renderer.
    const [ours, library] = times([() => draw(queue), () => drawTheirs(theirs)], 10, 50)
    console.log(`page's own work: ${ours.toFixed(2)} ms, theirs ${library.toFixed(2)} ms`)
    figure("page's own work, ours ÷ theirs", ours / library, 0.1)
  })
})

test('everything selected', () => {
  const twoSided = new PhongMaterial({ side: three.DoubleSide, takesLighting: true })
  const selected = new PhongMaterial({ twoSided, takesLighting: true })
  const [plain, marked] = times(
    [null, selected].map((override) => () => {
      draw(queue, override)
      waitFor(gl)
    }),
    5,
  )
  figure('time for a picture with everything selected ÷ without', marked / plain, 1.1)
})

test('six times the parts', () => {
  const large = queueOf(placesOf(6 * PARTS))
  const [model] = large.getModels()
  // Only places that hold a batch count as leaves.
  const leaves = model.getGeomScenes().filter(Boolean).length
  let next = 0
  // The first picture also prepares what later ones reuse, so it is drawn before the clock starts.
  draw(large)
  withoutDrawing(() => {
    // Hides another part on each call, since hiding the same one again would change nothing. The
    // 500 calls leave nearly all of the 300,000 parts shown.
    const hideOne = () => {
      model.setVisibility(next++, false)
      draw(large)
    }
    const changeAll = () => {
      model.getFragmentList().lookChanges.addForAll()
      draw(large)
    }
    const [small, plain, hidden, all] = times(
      [() => draw(queue), () => draw(large), hideOne, changeAll],
      10,
      50,
    )
    figure("page's own work, 300,000 parts ÷ 50,000", plain / small, 6)
    // Hiding one part should cost a picture and the update of a single leaf. If a picture took 2
    // ms, a change of everything 100 ms and there were 50 leaves, the yardstick would be 2 + 100 /
    // 50 = 4 ms.
    figure(
      'one hidden object, then a picture ÷ the picture before and one leaf',
      hidden / (plain + all / leaves),
      1.5,
    )
  })
})

test('memory', () => {
  // Bytes for each texel. A format that isn't listed counts as NaN and spoils the whole sum, so it
  // can't be overlooked.
  const sizes = new Map<number, number>([
    [gl.RGBA32F, 16],
    [gl.RGBA8, 4],
  ])
  let bytes = 0
  // The shared queue has been drawn already and would not upload everything again.
  const fresh = queueOf(places)
  during(
    gl,
    ['texImage2D'],
    (_, [, , format, width, height]) => {
      bytes += (width as number) * (height as number) * (sizes.get(format as number) ?? Number.NaN)
    },
    () => draw(fresh),
  )
  figure('bytes on the GPU for each part beside its mesh', bytes / PARTS, 64)

  const { gc } = globalThis as unknown as { gc(): void }
  const heap = () => (performance as unknown as { memory: { usedJSHeapSize: number } }).memory.usedJSHeapSize
  // Now and then the browser puts something of its own there, such as compiled code.
  const garbage = Array.from({ length: 12 }, () => {
    // `gc` exists only in a browser that was started with it exposed, and `performance.memory`
    // only in those built on Chromium.
    gc()
    const before = heap()
    draw(queue)
    return heap() - before
  })
  // Foreign allocations mostly add to a measurement, so the smallest of the twelve is nearest to
  // the picture's own garbage.
  figure('bytes of garbage for each part of a picture', Math.min(...garbage) / PARTS, 1)
})

test('calls of a picture with occlusion and ids', () => {
  const context = new RenderContext()
  context.settings.sao = true
  context.init(renderer, SIZE, SIZE)
  // The flags depend on the targets, so this has to follow `init`.
  for (const material of materials) context.applyMRTFlags(material)
  const calls = { single: 0, lists: 0 }
  const count = (name: string) => {
    if (name.startsWith('multi')) calls.lists++
    else calls.single++
  }
  // The counter takes the place of the drawing functions, so the calls are counted but nothing is
  // drawn.
  during(gl, DRAWS, count, () => {
    context.beginScene(new three.Scene(), camera, lights, true)
    queue.reset(camera)
    queue.renderSome((batch) => context.renderScenePart(batch, true, true, true), Infinity)
    context.composeFinalFrame()
  })
  figure('draw calls for 50,000 parts', calls.lists, 50)
  figure('draw calls beside those of the parts', calls.single, 15)
})

test('a step of exposure is no matter of the materials', () => {
  const many = places
    .slice(0, 1000)
    .map((matrix) => ({ matrix, material: new PhongMaterial({ takesLighting: true }) }))
  const batch = batchOf(many)
  renderer.lighting.change({ toneMap: 1 })
  // This first picture links the programs that the batch needs, before the counting starts.
  renderer.render(batch, camera, target)
  let programs = 0
  const { linkProgram } = gl
  gl.linkProgram = (program) => {
    programs++
    linkProgram.call(gl, program)
  }
  renderer.lighting.change({ exposureBias: 1 })
  renderer.render(batch, camera, target)
  figure('programs compiled by one step of exposure', programs, 0)
  // The library raises `version` when a material is marked as needing an update. These materials
  // are new, so any number above zero shows a touch.
  figure('materials touched by it', many.filter(({ material }) => material.version > 0).length, 0)
})
