/*
 * Draws random scenes in a real WebGL 2 context and compares pixels, colours as well as ids, to
 * show that parts drawn together look like parts drawn one by one. The reference is mostly a
 * second model of the same parts and paints whose meshes are streamed, which takes a call for each
 * part. Every picture gets a new scene and new targets, while lists made for a model last from one
 * picture to the next; the last test counts how often they are filled again. Each test has to make
 * the shared renderer first, since the cleanup reads its error state and disposes of it.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { makeWholeModel } from '../../test/fixtures/makeModel'
import { packedCube } from '../../test/fixtures/packedBoxes'
import { makeRenderer, pixelsOf } from '../../test/fixtures/renderer'
import {
  AmbientLight,
  Color,
  DirectionalLight,
  DoubleSide,
  Euler,
  FrontSide,
  MathUtils,
  Matrix4,
  PerspectiveCamera,
  Quaternion,
  Vector3,
  Vector4,
} from '../foundation/three'
import { RENDER_HIDDEN, RENDER_HIGHLIGHTED, RENDER_NORMAL } from '../scene/flags'
import type { JovBufferGeometry } from '../scene/JovBufferGeometry'
import type { RenderModel } from '../scene/RenderModel'
import { RenderScene } from '../scene/RenderScene'
import type { GlimmetWebGLRenderer } from './GlimmetWebGLRenderer'
import { DrawList } from './gl/DrawList'
import { PartTable } from './gl/PartTable'
import { OmbrelMaterial } from './ombrel/OmbrelMaterial'
import type { OmbrelType } from './ombrel/ombrelProperties'
import { PhongMaterial } from './PhongMaterial'
import { RenderTarget } from './RenderTarget'
import type { ViewerMaterial } from './ViewerMaterial'

const SIZE = 160
/** Where many pictures are compared, a smaller one shows as much. */
const SMALL = 96
const PARTS = 300
const MESHES = 12

let renderer: GlimmetWebGLRenderer

afterEach(() => {
  expect(renderer.context.getError()).toBe(0)
  renderer.dispose()
  vi.restoreAllMocks()
})

/**
 * Without a seed this goes on with the library's one sequence. The parts below are drawn from it
 * when the module loads, before any test sets a seed.
 */
const random = () => MathUtils.seededRandom()
const pick = <Item>(items: readonly Item[]) => items[Math.floor(random() * items.length)]
/**
 * Each coordinate lies within half of `size` on either side of 0.
 */
const spread = (size: number) =>
  new Vector3(random() - 0.5, random() - 0.5, random() - 0.5).multiplyScalar(size)
const turned = () => new Quaternion().setFromEuler(new Euler(random() * 6, random() * 6, random() * 6))

/** Half of the meshes are used once, and a third of the parts is mirrored. */
const parts = Array.from({ length: PARTS }, (_, i) => {
  // Each factor lies between 0.5 and 1.5. The negative x below mirrors a part, which turns the
  // winding of its triangles around.
  const size = spread(1).addScalar(1)
  if (i % 3 === 0) size.x *= -1
  const matrix = new Matrix4().compose(spread(12), turned(), size)
  // Parts 0 to 5 have meshes 0 to 5 to themselves. The other 294 share meshes 6 to 11, 49 parts to
  // each.
  return { matrix, isGlass: i % 7 === 0, mesh: i < MESHES / 2 ? i : MESHES / 2 + (i % (MESHES / 2)) }
})

const paint = (isGlass: boolean) =>
  new PhongMaterial({
    color: Math.floor(random() * 0xffffff),
    shininess: random() * 60,
    mrtIdBuffer: true,
    ...(isGlass && { ...GLASS, opacity: 0.4 }),
  })

/**
 * Panes write no depth, so they don't hide one another and the picture depends on the order in
 * which they are drawn.
 */
const GLASS = { transparent: true, side: DoubleSide, depthWrite: false } as const

function physicalPaint(type: OmbrelType): OmbrelMaterial {
  const material = new OmbrelMaterial(type)
  // Goes through all fields that hold a colour, whatever the type, so that each paint differs in
  // everything that its shader reads as one.
  for (const value of Object.values(material))
    if (value instanceof Color) value.setRGB(random(), random(), random())
  const look = { surface_roughness: random(), surface_anisotropy: 0.5 * random(), mrtIdBuffer: true }
  return Object.assign(material, look, type === 'OmbrelTransparent' && GLASS)
}

/** Plain paints and physical ones of these types. The first two are glass. */
function paintsWith(types: OmbrelType[]): ViewerMaterial[] {
  // With two types, i % 3 gives 13 plain paints and 13 of each type. The two panes of glass go in
  // front, where a caller can leave them out with `slice(2)`.
  const kinds = Array.from({ length: 39 }, (_, i) => {
    const type = [undefined, ...types][i % 3]
    return type ? physicalPaint(type) : paint(false)
  })
  return [paint(true), physicalPaint('OmbrelTransparent'), ...kinds]
}

/** With meshes that are drawn from the page's memory, each part takes a call of its own. */
function modelOf(paints: ViewerMaterial[], isStreamed: boolean): RenderModel {
  const model = makeWholeModel(parts)
  const meshes = Array.from({ length: MESHES }, (_, mesh) => {
    const geometry = packedCube()
    // The first number of every vertex grows by a factor from 1 to 1 + 11/12, so that no two
    // meshes are alike and a part drawn with the wrong one shows.
    for (let i = 0; i < geometry.vb.length; i += geometry.vbstride) geometry.vb[i] *= 1 + mesh / MESHES
    model.getGeometryList().addGeometry(geometry)
    geometry.streamingDraw = isStreamed
    return geometry
  })
  parts.forEach(({ mesh, isGlass }, fragId) => {
    const glass = paints.filter(({ transparent }) => transparent)
    const others = paints.filter(({ transparent }) => !transparent)
    // The paints must hold at least one glass and one other: with an empty list the remainder is
    // NaN and the part gets no material.
    const material = isGlass ? glass[fragId % glass.length] : others[fragId % others.length]
    model.getFragmentList().setMesh(fragId, { geometry: meshes[mesh], material })
  })
  return model
}

/** Colours and ids of a picture in all its phases. */
function pictureOf(model: RenderModel, camera: PerspectiveCamera, size = SIZE): Uint8Array[] {
  const color = new RenderTarget(size, size, { texels: 'rgb', hasDepth: true })
  const ids = new RenderTarget(size, size, { texels: 'rgb', holds: 'id', shareDepthFrom: color })
  renderer.clearTarget(color)
  renderer.clearTarget(ids, true, false)
  const scene = new RenderScene()
  scene.addModel(model)
  for (const [phase, override] of [
    [RENDER_HIGHLIGHTED, highlight],
    [RENDER_NORMAL, null],
    [RENDER_HIDDEN, ghost],
  ] as const) {
    scene.reset(camera, phase, true)
    scene.renderSome((batch) => {
      batch.overrideMaterial = override
      // Hidden parts are drawn into the colours alone, so a ghost never leaves its id. The other
      // phases fill both targets in one go.
      renderer.render(batch, camera, phase === RENDER_HIDDEN ? color : [color, ids])
      batch.overrideMaterial = null
    }, 1e9)
  }
  const pixels = [color, ids].map((target) => pixelsOf(renderer, target))
  // The ids go first, because they borrow the depth buffer of the colours.
  for (const target of [ids, color]) target.dispose()
  return pixels
}

/**
 * It asks for the id output since it is drawn into both targets. The ghost below does without, as
 * only colours are drawn with it.
 */
const highlight = new PhongMaterial({ color: 0x4040ff, mrtIdBuffer: true })
const ghost = new PhongMaterial({ color: 0, transparent: true, opacity: 0.1, depthWrite: false })

/** What takes time is to link the programs, and each type has its own. */
test.each<[what: string, types: OmbrelType[], hasExtension: boolean]>([
  ['one call for many parts', ['OmbrelOpaque', 'OmbrelLayered'], true],
  ['browsers that draw lists in a loop', ['OmbrelMetal', 'OmbrelWood'], false],
])('%s: any scene looks as if each were drawn by itself', (_, types, hasExtension) => {
  const { getExtension } = WebGL2RenderingContext.prototype
  vi.spyOn(WebGL2RenderingContext.prototype, 'getExtension').mockImplementation(function (
    this: WebGL2RenderingContext,
    name: never,
  ) {
    return hasExtension || name !== ('WEBGL_multi_draw' as string) ? getExtension.call(this, name) : null
  } as typeof getExtension)
  renderer = makeRenderer('webgl2', SIZE)
  const sun = new DirectionalLight()
  sun.position.set(1, 2, 3)
  renderer.lighting.change({ lights: [sun, new AmbientLight(0x404040)] })

  // Paints, changes and views repeat from run to run from here on, so a picture that differs can
  // be drawn again.
  MathUtils.seededRandom(11)
  const paints = paintsWith(types)
  // Both models hold the very same paints, and only the second one is streamed. A change to a
  // paint thus reaches both at once, while a change to a part has to be applied to each.
  const models = [modelOf(paints, false), modelOf(paints, true)]
  const planes: Vector4[] = []
  const camera = new PerspectiveCamera(50, 1, 0.1, 100)

  /** What a user or an animation may do; to both models alike. */
  const changes: (() => (model: RenderModel) => void)[] = [
    () => {
      // Random values are drawn out here, once for each change. Inside the returned function they
      // would be drawn once for each model, and the two would drift apart.
      const [fragId, value] = [pick([...parts.keys()]), random() < 0.3]
      return (model) => model.setVisibility(fragId, value)
    },
    () => {
      const [fragId, value] = [pick([...parts.keys()]), random() < 0.7]
      return (model) => model.setHighlighted(fragId, value)
    },
    () => {
      const [fragId, value] = [pick([...parts.keys()]), random() < 0.7]
      return (model) => model.getFragmentList().setFragOff(fragId, value)
    },
    () => {
      const [fragId, size, turn, shift] = [pick([...parts.keys()]), spread(3), turned(), spread(5)]
      return (model) => model.getFragmentList().updateAnimTransform(fragId, size, turn, shift)
    },
    () => {
      // Glass is left out of the choice, so a pane may turn solid but no solid part turns into
      // glass.
      const [fragId, material] = [pick([...parts.keys()]), pick(paints.slice(2))]
      return (model) => model.getFragmentList().setMaterial(fragId, material)
    },
    () => {
      // No `needsUpdate` here, unlike for sides and flags below: colours are read for every
      // picture, and the test would notice if an old one were kept.
      const colours = Object.values(pick(paints)).filter((value) => value instanceof Color)
      pick(colours).set(Math.floor(random() * 0xffffff))
      // Nothing is left to do for a single model, as the paint is shared.
      return () => {}
    },
    () => {
      Object.assign(pick(paints), { side: pick([FrontSide, DoubleSide]), needsUpdate: true })
      return () => {}
    },
    () => {
      // Physical ones would link another program for the same look.
      const plain = paints.filter((material) => material instanceof PhongMaterial)
      Object.assign(pick(plain), { metal: random() < 0.5, needsUpdate: true })
      return () => {}
    },
    () => {
      // The plane is replaced within the one list, so materials that took the list in an earlier
      // change follow too. The normal has length 1, which puts the plane one unit from the origin.
      planes[0] = new Vector4(...spread(2).normalize(), 1)
      // Drawn for each material by itself, so that cut and uncut ones usually meet in the same
      // picture.
      for (const material of paints) material.cutplanes = random() < 0.8 ? planes : null
      return () => {}
    },
  ]

  const differing: number[] = []
  // Changes pile up: the first picture shows the models as they were made, the last one after 19 *
  // 12 = 228 changes.
  for (let picture = 0; picture < 20; picture++) {
    camera.position.copy(spread(1).normalize().multiplyScalar(14))
    camera.lookAt(0, 0, 0)
    camera.updateMatrixWorld()
    const [ours, theirs] = models.map((model) => pictureOf(model, camera, SMALL))
    // Pixels take four bytes, of which alpha is not compared. A difference equal to `step` still
    // passes.
    const differs = (target: number, i: number, step: number) =>
      [0, 1, 2].some(
        (channel) => Math.abs(ours[target][4 * i + channel] - theirs[target][4 * i + channel]) > step,
      )
    let count = 0
    // Colours may be off by 3, from rounding, but ids must be equal, since the next number is
    // another object. A pixel counts once even if both differ.
    for (let i = 0; i < SMALL * SMALL; i++) if (differs(0, i, 3) || differs(1, i, 0)) count++
    differing.push(count)
    for (let change = 0; change < 12; change++) {
      const apply = pick(changes)()
      for (const model of models) apply(model)
    }
  }
  // Edges may be rounded to another pixel.
  expect(Math.max(...differing), `${differing}`).toBeLessThan(5)
})

test('more equal panes of glass than a list takes stand each in its place', () => {
  const { getParameter } = WebGL2RenderingContext.prototype
  vi.spyOn(WebGL2RenderingContext.prototype, 'getParameter').mockImplementation(function (
    this: WebGL2RenderingContext,
    name,
  ) {
    // Room for 32 runs.
    return name === this.MAX_VERTEX_UNIFORM_VECTORS ? 72 : getParameter.call(this, name)
  })
  renderer = makeRenderer('webgl2', SIZE)
  const glass = new PhongMaterial({ color: 0xffffff, mrtIdBuffer: true, ...GLASS, opacity: 0.4 })
  const camera = new PerspectiveCamera(50, 1, 0.1, 100)
  camera.position.z = 14
  camera.updateMatrixWorld()
  const [ours, theirs] = [false, true].map((isStreamed) => {
    // The solid paint only serves `modelOf`, which needs one of each kind. The loop below gives
    // all 300 parts the same mesh and the same glass.
    const model = modelOf([glass, paint(false)], isStreamed)
    const frags = model.getFragmentList()
    const geometry = frags.getGeometry(0) as JovBufferGeometry
    for (const fragId of parts.keys()) frags.setMesh(fragId, { geometry, material: glass })
    // The ids tell the order: as panes write no depth, a pixel keeps the id of the pane that was
    // drawn last.
    return pictureOf(model, camera)[1]
  })
  // Counts bytes and not pixels, so one pixel with another id may count more than once.
  const differing = ours.filter((value, i) => value !== theirs[i]).length
  expect(differing).toBeLessThan(12)
})

test('a pane that has faded away leaves nothing, whatever is drawn with it', () => {
  renderer = makeRenderer('webgl2', SIZE)
  const sun = new DirectionalLight(0xffffff, 5)
  sun.position.z = 1
  renderer.lighting.change({ lights: [sun] })
  // The opacity of 0.4 passes the alpha test of 0.01, and an opacity of 0 fails it. Without the
  // test, a strong highlight could still show on a pane of no opacity.
  const panes = [0, 1].map(() =>
    Object.assign(paint(true), { alphaTest: 0.01, specular: new Color(1, 1, 1) }),
  )
  const model = modelOf([...panes, paint(false)], false)
  const frags = model.getFragmentList()
  const camera = new PerspectiveCamera(50, 1, 0.1, 100)
  camera.position.z = 14
  camera.updateMatrixWorld()
  // This picture is thrown away. It is drawn so that the fading below meets lists that were
  // already made with the old opacity.
  pictureOf(model, camera)
  panes[1].opacity = 0
  const faded = pictureOf(model, camera)
  for (const fragId of parts.keys())
    if (frags.getMaterial(fragId) === panes[1]) frags.setFragOff(fragId, true)
  // For colours and ids alike, -1 says that no byte differs between panes that have faded and
  // panes that are switched off.
  const differing = pictureOf(model, camera).map((pixels, i) =>
    pixels.findIndex((v, at) => v !== faded[i][at]),
  )
  expect(differing).toEqual([-1, -1])
})

test.each([false, true])(
  'of faces in one plane the same one always shows, with calls of their own: %s',
  (isStreamed) => {
    renderer = makeRenderer('webgl2', SIZE)
    const beams = [-4, -2, 0, 2, 4]
    const board = new Matrix4().makeScale(10, 1, 1)
    // For a cube of side 1 the front of the board lies at z = 0.5, and that of a beam at -2 + 5 /
    // 2 = 0.5, in the same plane.
    const ends = beams.map((x) => new Matrix4().makeTranslation(x, 0, -2).scale(new Vector3(0.8, 0.9, 5)))
    const model = makeWholeModel([board, ...ends].map((matrix) => ({ matrix })))
    const frags = model.getFragmentList()
    const paints = [paint(false), paint(false)]
    const geometry = Object.assign(packedCube(), { streamingDraw: isStreamed })
    model.getGeometryList().addGeometry(geometry)
    for (const fragId of [board, ...ends].keys()) {
      // The board is part 0 and has a paint to itself; all beams share the other one.
      const material = Math.min(fragId, 1)
      frags.setMesh(fragId, { geometry, material: paints[material] })
      frags.fragments.materials[fragId] = material
    }
    const camera = new PerspectiveCamera(50, 1, 1, 100)
    const seen = new Set<boolean>()
    for (let view = 0; view < 30; view++) {
      // The camera moves in small steps, x from -1 to 1.03 and y from 0.5 to -0.37, so that depths
      // are rounded differently in each view.
      camera.position.set(-1 + view * 0.07, 0.5 - view * 0.03, 13)
      camera.lookAt(0, 0, 0)
      camera.updateMatrixWorld()
      const [, ids] = pictureOf(model, camera)
      for (const x of beams) {
        for (const [dx, dy] of [
          [0, 0],
          [-0.2, 0.2],
          [0.2, 0.2],
          [0.2, -0.2],
          [-0.2, -0.2],
        ]) {
          // All five points lie well inside the end of a beam, which reaches 0.4 to the sides and
          // 0.45 up and down, so no edge decides what is seen.
          const at = new Vector3(x + dx, dy, 0.5).project(camera)
          // Projected places run from -1 to 1; 0 falls into column or row 80 of 160.
          const [column, row] = [at.x, at.y].map((place) => Math.floor(((place + 1) / 2) * SIZE))
          // The first byte of an id is enough to tell the board from the beams, as there are only
          // six parts.
          seen.add(ids[4 * (row * SIZE + column)] === frags.getDbId(0))
        }
      }
    }
    // Whether the board or the beams win is left open, but it must be the same at all 750 points.
    expect(seen.size).toBe(1)
  },
)

test('a change of one part is no matter of the others', () => {
  renderer = makeRenderer('webgl2', SIZE)
  const model = modelOf([paint(true), paint(false)], false)
  const camera = new PerspectiveCamera(50, 1, 0.1, 100)
  camera.position.z = 20
  camera.updateMatrixWorld()
  // Fills the lists before the spies are set, so that only what a change causes is counted.
  pictureOf(model, camera)
  const made = [vi.spyOn(DrawList.prototype, 'fill'), vi.spyOn(PartTable.prototype, 'fill')]
  const madeBy = (change: () => void) => {
    change()
    pictureOf(model, camera)
    // `splice(0)` empties the record as it is read, so each count belongs to one change alone.
    return made.map((spy) => spy.mock.calls.splice(0).length)
  }
  const frags = model.getFragmentList()
  expect(madeBy(() => {})).toEqual([0, 0])
  expect(madeBy(() => frags.setFragOff(7, true))).toEqual([1, 0])
  // A part that is switched off costs one new list; one that moves also costs a new table.
  expect(madeBy(() => frags.updateAnimTransform(8, null, null, new Vector3(1, 0, 0)))).toEqual([1, 1])
  // With few batches a count of 1 would prove little, so the model must have more than five.
  expect(model.getGeomScenes().filter(Boolean).length).toBeGreaterThan(5)
})
