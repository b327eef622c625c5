/*
 * Compares what the line shader draws with a reference: a 2D canvas, distances from projected
 * points, or the same mesh drawn whole. `makePainter` holds a renderer, a target and one material;
 * a test sets defines and uniforms on that material, draws meshes with it and reads alpha as the
 * measure of coverage. Random shapes come from `spread`, whose sequence is shared by the whole
 * module. The tests therefore seed it before they use it, and one more call changes the samples
 * that follow.
 */
import { expect, test, vi } from 'vitest'
import { CONTEXTS, type ContextKind, makeRenderer, pixelsOf } from '../../test/fixtures/renderer'
import { letters } from '../../tools/drawings/letters'
import {
  Box3,
  type BufferGeometry,
  type Camera,
  DataTexture,
  DoubleSide,
  Line3,
  MathUtils,
  Mesh,
  OrthographicCamera,
  PerspectiveCamera,
  Scene,
  Vector3,
} from '../foundation/three'
import { meshToGeometry } from '../scene/meshToGeometry'
import type { FlatMesh } from '../shared/drawing'
import { VertexBufferBuilder } from '../shared/VertexBufferBuilder'
import { MeshWriter } from '../worker/drawing/MeshWriter'
import { RenderTarget } from './RenderTarget'
import { ShaderMaterial } from './ShaderMaterial'
import { LineShader } from './shaders/lineShader'

const SIZE = 64
/**
 * `| 0` makes it a signed 32-bit integer, -16776961. The first and last bytes are full, so it
 * reads as opaque red in either byte order.
 */
const RED = 0xff0000ff | 0
const TAU = 2 * Math.PI

/** A shape for the builder, and the same on a canvas, grown on all sides by so many units. */
interface Sample {
  /**
   * Both methods must describe the same shape, so its random numbers are drawn when the sample is
   * made, not in here.
   */
  build(builder: VertexBufferBuilder): void
  paint(context: CanvasRenderingContext2D, grown: number): void
}

/**
 * Evenly from -reach up to reach. It takes the next number of the seeded sequence, so the order of
 * calls decides which shapes come out.
 */
const spread = (reach: number) => (2 * MathUtils.seededRandom() - 1) * reach

/** In a view that shows so many pixels of that size. */
const SAMPLES: Record<string, (pixel: number) => Sample> = {
  segment(pixel) {
    // One end lies in the view, which reaches 32 pixels from the middle; the other may be up to
    // 500 away on each axis.
    const [x1, y1, x2, y2] = [spread(30), spread(30), spread(500), spread(500)].map((at) => at * pixel)
    const width = Math.abs(spread(20)) * pixel
    return {
      build: (builder) => builder.addSegment(x1, y1, x2, y2, 0, width, RED, 1, 0),
      paint(context, grown) {
        context.moveTo(x1, y1)
        context.lineTo(x2, y2)
        // A line thinner than a pixel is expected to be one pixel wide. `grown` counts on both
        // sides, hence twice: 3 pixels grown by -1 leave 1.
        stroke(context, Math.max(width, pixel) + 2 * grown)
      },
    }
  },
  disc(pixel) {
    const at = [spread(30) * pixel, spread(30) * pixel] as const
    const width = (2 + Math.abs(spread(40))) * pixel
    return {
      // With both ends in one place only the round caps remain, a disc as wide as the line.
      build: (builder) => builder.addSegment(...at, ...at, 0, width, RED, 1, 0),
      paint(context, grown) {
        // `arc` throws on a negative radius. The width is at least 2 pixels, so shrinking by one
        // leaves 0 or more, but for rounding.
        context.arc(...at, Math.max(0, width / 2 + grown), 0, TAU)
        context.fill()
      },
    }
  },
  ring(pixel) {
    // Its centre lies in the middle of a pixel, and some pixels exactly at angle 0.
    const [centre, radius] = [0.5 * pixel, Math.abs(spread(30)) * pixel]
    return {
      build: (builder) => builder.addArc(centre, centre, 0, TAU, radius, radius, 0, 4 * pixel, RED, 1, 0),
      paint(context, grown) {
        context.arc(centre, centre, radius, 0, TAU)
        stroke(context, 4 * pixel + 2 * grown)
      },
    }
  },
  arc: (pixel) => arc(pixel, true),
  'tilted ellipse': (pixel) => arc(pixel, false),
  triangle(pixel) {
    const [x1, y1, x2, y2, x3, y3] = Array.from({ length: 6 }, () => spread(60) * pixel)
    return {
      build: (builder) => builder.addTriangleGeom(x1, y1, x2, y2, x3, y3, RED, 1, 0),
      paint(context, grown) {
        context.moveTo(x1, y1)
        context.lineTo(x2, y2)
        context.lineTo(x3, y3)
        context.closePath()
        fill(context, grown)
      },
    }
  },
  image(pixel) {
    const [x, y, width, height] = [spread(20), spread(20), 8 + spread(6), 30 + spread(20)].map(
      (n) => n * pixel,
    )
    const turn = spread(TAU)
    return {
      build: (builder) => builder.addTexturedQuad(x, y, width, height, turn, RED, 1, 0),
      paint(context, grown) {
        // `x` and `y` are the middle of the image, while `rect` wants a corner. So the origin
        // moves to the middle and half the size is taken off.
        context.translate(x, y)
        context.rotate(turn)
        context.rect(-width / 2, -height / 2, width, height)
        fill(context, grown)
      },
    }
  },
}

function arc(pixel: number, isCircle: boolean): Sample {
  const centre = [spread(20) * pixel, spread(20) * pixel] as const
  const major = (3 + Math.abs(spread(40))) * pixel
  const minor = isCircle ? major : (3 + Math.abs(spread(40))) * pixel
  // The end may lie before the start, or more than a turn after it. From a full turn on, the
  // canvas draws the whole ellipse; otherwise it runs from the start towards growing angles, so 1
  // to -1 goes on to 2π - 1, about 5.28. The builder has to agree.
  const [tilt, start, end] = [isCircle ? 0 : spread(3), spread(2 * TAU), spread(2 * TAU)]
  const width = Math.abs(spread(8)) * pixel
  return {
    build: (builder) => builder.addArc(...centre, start, end, major, minor, tilt, width, RED, 1, 0),
    paint(context, grown) {
      context.ellipse(...centre, major, minor, tilt, start, end)
      stroke(context, Math.max(width, pixel) + 2 * grown)
    },
  }
}

function stroke(context: CanvasRenderingContext2D, width: number): void {
  // A canvas ignores a `lineWidth` of 0 or less and would stroke with the width it had before, so
  // a shape that shrank to nothing has to stop here.
  if (width <= 0) return
  context.lineWidth = width
  context.stroke()
}

function fill(context: CanvasRenderingContext2D, grown: number): void {
  context.fill()
  // The stroke lies half inside and half outside the edge. Painted over the fill it adds `grown`
  // outside; with `destination-out` it erases as much inside. For -1 pixel the stroke is 2 wide
  // and takes off 1.
  if (grown < 0) context.globalCompositeOperation = 'destination-out'
  stroke(context, 2 * Math.abs(grown))
}

/** Four bytes for each pixel, rows from the bottom. The last one tells how much of it is covered. */
function onCanvas({ paint }: Sample, pixel: number, grown: number): Uint8ClampedArray {
  const canvas = document.createElement('canvas')
  canvas.width = canvas.height = SIZE
  const context = canvas.getContext('2d', { willReadFrequently: true }) as CanvasRenderingContext2D
  // Puts the origin in the middle. With 2 units in a pixel, the place (6, -4) lands at (35, 30).
  // The y axis isn't turned over, so row 0 holds the lowest places and bytes can be compared index
  // by index.
  context.translate(SIZE / 2, SIZE / 2)
  context.scale(1 / pixel, 1 / pixel)
  // Round joins keep a grown outline equally far from the shape at its corners, where a mitre
  // would stick out further.
  context.lineCap = context.lineJoin = 'round'
  paint(context, grown * pixel)
  return context.getImageData(0, 0, SIZE, SIZE).data
}

/** Draws shapes with one material. Answers the pixels, as `onCanvas` does. */
function makePainter(kind: ContextKind) {
  const renderer = makeRenderer(kind, SIZE)
  const target = new RenderTarget(SIZE, SIZE)
  // Without a depth test, shapes in the same plane cover each other in the order they are drawn.
  const material = new ShaderMaterial(LineShader, {
    transparent: true,
    depthTest: false,
    depthWrite: false,
    side: DoubleSide,
  })
  const draw = (build: Sample['build'], camera: Camera) => {
    const builder = new VertexBufferBuilder(512)
    build(builder)
    return drawMesh(builder.toMesh(), camera)
  }
  const drawMesh = (mesh: FlatMesh, camera: Camera) => {
    const geometry = meshToGeometry(mesh, true) as unknown as BufferGeometry
    // Starts from alpha 0, so what is read afterwards comes from the shapes alone.
    renderer.setClearColor(0, 0)
    renderer.clearTarget(target)
    renderer.render(new Scene().add(new Mesh(geometry, material)), camera, target)
    // Each geometry serves one picture. The buffers of hundreds of draws would pile up otherwise.
    geometry.dispose()
    return pixelsOf(renderer, target)
  }
  return { material, draw, drawMesh, context: renderer.context, dispose: () => renderer.dispose() }
}

test.each(CONTEXTS)('%s draws shapes as a canvas does, at any size', (kind) => {
  const { material, draw, dispose } = makePainter(kind)
  for (const name of ['CIRCLES', 'ELLIPTICALS', 'TRIANGLE_GEOMS', 'RASTER_QUADS']) {
    material.defines[`HAS_${name}`] = 1
  }
  // One opaque texel, so that an image is full up to its outline.
  const texture = new DataTexture(Uint8Array.of(255, 0, 0, 255), 1, 1)
  texture.needsUpdate = true
  material.uniforms.tRaster.value = texture

  MathUtils.seededRandom(5)
  const faults: string[] = []
  for (const [name, make] of Object.entries(SAMPLES)) {
    for (let i = 0; i < 40; i++) {
      // From 1/10000 of a unit to 10000 units in a pixel, evenly over the powers of ten. At 10 the
      // camera shows -320 to 320.
      const pixel = 10 ** spread(4)
      const reach = (pixel * SIZE) / 2
      const sample = make(pixel)
      // These two have to match the camera: at 10 units in a pixel they are 0.1 and 5.
      material.uniforms.pixelsPerUnit.value = 1 / pixel
      material.uniforms.aaRange.value = pixel / 2
      const camera = new OrthographicCamera(-reach, reach, reach, -reach, -1, 1)
      const pixels = draw(sample.build, camera)
      // The shape shrunk and grown by one pixel. What is full in the first must be nearly full in
      // the picture, and what is empty in the second nearly empty. The band between is left open,
      // since the two may smooth edges differently.
      const [inner, outer] = [-1, 1].map((grown) => onCanvas(sample, pixel, grown))
      // Only alpha bytes count. Byte 2575 is 4 * (10 * 64 + 3) + 3, so column 3 of row 10 from the
      // bottom.
      const wrong = pixels.findIndex(
        (alpha, at) => at % 4 === 3 && ((inner[at] === 255 && alpha < 250) || (outer[at] === 0 && alpha > 5)),
      )
      if (wrong >= 0) faults.push(`${name} ${i}: byte ${wrong}`)
    }
  }
  expect(faults).toEqual([])
  dispose()
})

/** Shows so many pixels of that size, from the lower left corner of the picture. */
function sheetCamera(pixel: number): OrthographicCamera {
  const side = pixel * SIZE
  return new OrthographicCamera(0, side, side, 0, -1, 1)
}

/** Of all that was drawn, in full pixels. */
function inkOf(pixels: ArrayLike<number>): number {
  let sum = 0
  for (let at = 3; at < pixels.length; at += 4) sum += pixels[at]
  return sum / 255
}

test.each(CONTEXTS)('%s writes letters hardly bolder than a canvas, however small they are', (kind) => {
  const { material, drawMesh, dispose } = makePainter(kind)
  const canvas = document.createElement('canvas')
  canvas.width = canvas.height = SIZE
  const context = canvas.getContext('2d', { willReadFrequently: true }) as CanvasRenderingContext2D
  MathUtils.seededRandom(5)
  // Of a figure, in pixels.
  for (const height of [5, 7, 10, 20]) {
    // Takes a figure to be 0.73 units high at size 1. For 5 pixels that makes 0.146 units in a
    // pixel, and the picture is about 9.3 units wide.
    const pixel = 0.73 / height
    material.uniforms.pixelsPerUnit.value = 1 / pixel
    material.uniforms.aaRange.value = pixel / 2
    const ink = { own: 0, canvas: 0 }
    for (let i = 0; i < 5; i++) {
      const writer = new MeshWriter({ min: new Vector3(), max: new Vector3() })
      const path = new Path2D()
      // Random fractions of a pixel, so that the strokes fall differently on the grid each time.
      const place: [number, number] = [pixel * (2 + spread(1)), pixel * (6 + spread(1))]
      for (const { places, triangles } of letters('70室', place, { size: 1 })) {
        writer.addPolytriangle(
          { points: places.flat(), indices: triangles },
          { color: RED, lineWeight: -0.5, dbId: 1, layer: 0, vpId: 0 },
        )
        // The same triangles go into one path that is filled at once. Filled one by one, their
        // smoothed edges would leave faint seams where they meet.
        for (let corner = 0; corner < triangles.length; corner += 3) {
          const [first, ...others] = triangles.slice(corner, corner + 3).map((at) => places[at])
          path.moveTo(...first)
          for (const at of others) path.lineTo(...at)
        }
      }
      writer.flush()
      // Only the first mesh is drawn, so the text has to fit into one.
      ink.own += inkOf(drawMesh(writer.takeMeshes()[0], sheetCamera(pixel)))
      // Set anew rather than multiplied, as the canvas is used again. The origin is the corner
      // that `sheetCamera` starts from.
      context.setTransform(1 / pixel, 0, 0, 1 / pixel, 0, 0)
      context.clearRect(0, 0, 1e3, 1e3)
      context.fill(path)
      ink.canvas += inkOf(context.getImageData(0, 0, SIZE, SIZE).data)
    }
    expect(ink.own / ink.canvas, `figures of ${height} pixels`).toBeGreaterThan(0.95)
    // Measured over five placements together: up to a quarter more ink than the canvas is
    // accepted, but hardly any less.
    expect(ink.own / ink.canvas, `figures of ${height} pixels`).toBeLessThan(1.25)
  }
  dispose()
})

test.each(CONTEXTS)('%s draws a line alike wherever it falls, and a wider one darker', (kind) => {
  const { material, draw, dispose } = makePainter(kind)
  // `pixelsPerUnit` and `aaRange` keep their defaults, 1 and 0.5, which fit `sheetCamera(1)`.
  material.uniforms.deviceWidth.value = material.uniforms.deviceHeight.value = SIZE
  MathUtils.seededRandom(5)
  const darkness = [0, 0.2, 0.5, 0.9, 1.2, 2, 3].map((width) => {
    const found = Array.from({ length: 12 }, (_, i) => {
      // The first lies between two pixels.
      const at = SIZE / 2 + (i === 0 ? 0 : spread(8))
      // Also in pieces, as curves are.
      const pieces = i % 3 === 0 ? 100 : 1
      const build = (builder: VertexBufferBuilder) => {
        for (let piece = 0; piece < pieces; piece++) {
          // Runs from -5 to 69, so the caps stay out of the picture. Neighbouring pieces of 0.74
          // pixels get their common end from the same formula and leave no gap; where their caps
          // overlap, the line must not get darker.
          const [from, to] = [piece, piece + 1].map((end) => -5 + ((SIZE + 10) * end) / pieces)
          if (i % 2) builder.addSegment(from, at, to, at, 0, width, RED, 1, 0)
          else builder.addSegment(at, from, at, to, 0, width, RED, 1, 0)
        }
      }
      const pixels = draw(build, sheetCamera(1))
      // Ink for one pixel of length, which is the width as it appears, and the darkest alpha
      // found.
      return [inkOf(pixels) / SIZE, Math.max(...pixels.filter((_, byte) => byte % 4 === 3)) / 255]
    })
    for (const measure of [0, 1]) {
      const values = found.map((values) => values[measure])
      expect(Math.max(...values) - Math.min(...values), `${width} pixels wide`).toBeLessThan(0.04)
    }
    return found[0][0]
  })
  // A line of width 0 still has to show, with at least half a pixel of ink.
  expect(darkness[0]).toBeGreaterThan(0.5)
  expect(darkness).toEqual([...darkness].sort((a, b) => a - b))
  // Rounded to tenths, no two widths may give the same ink, so the steps between them stay
  // visible.
  expect(new Set(darkness.map((value) => value.toFixed(1))).size).toBe(darkness.length)
  dispose()
})

test('from close up the GPU gets only what is near, and the picture lacks nothing', () => {
  const { material, drawMesh, context, dispose } = makePainter('webgl2')
  material.defines.HAS_CIRCLES = material.defines.HAS_ELLIPTICALS = 1
  const drawn = vi.spyOn(context, 'drawElements')
  MathUtils.seededRandom(5)
  const writer = new MeshWriter({ min: new Vector3(), max: new Vector3() })
  for (let room = 0; room < 400; room++) {
    // A grid of 20 by 20 rooms, each as large as the picture, with one unit to a pixel.
    const [x, y] = [(room % 20) * SIZE, Math.floor(room / 20) * SIZE]
    const place = () => [x + SIZE / 2 + spread(SIZE / 2), y + SIZE / 2 + spread(SIZE / 2)] as const
    const brush = { color: RED, lineWeight: Math.abs(spread(20)), dbId: 1, layer: 0, vpId: 0 }
    for (let i = 0; i < 9; i++) writer.addSegment(...place(), ...place(), brush)
    // Even rooms get an ellipse of 9 by 5, odd ones a circle of 9.
    writer.addArc(...place(), spread(3), spread(3), 9, 5 + (room % 2) * 4, spread(3), brush)
    const points = [place(), place(), place()].flat()
    writer.addPolytriangle({ points, indices: [0, 1, 2] }, { ...brush, lineWeight: -1 })
  }
  writer.flush()
  const [mesh] = writer.takeMeshes()
  for (let i = 0; i < 20; i++) {
    // Corners between 64 and 1216, so the view of 64 stays inside the drawing, which ends at 1280.
    const [x, y] = [10 * SIZE + spread(9 * SIZE), 10 * SIZE + spread(9 * SIZE)]
    const camera = new OrthographicCamera(x, x + SIZE, y + SIZE, y, -1, 1)
    // Forgets the calls of the round before, whose last picture was drawn whole.
    drawn.mockClear()
    const near = drawMesh(mesh, camera)
    // The second argument of `drawElements` is the number of indices. This has to be summed before
    // the mesh is drawn again below.
    const count = drawn.mock.calls.reduce((sum, [, indices]) => sum + indices, 0)
    expect(count).toBeLessThan(mesh.indices.length / 4)
    // The same mesh without its `pieces` is the reference, and the pictures have to agree byte for
    // byte.
    const whole = drawMesh({ ...mesh, pieces: undefined } as unknown as FlatMesh, camera)
    expect(near.findIndex((value, at) => value !== whole[at])).toBe(-1)
  }
  dispose()
})

/** A thin line, a circle, or an arc of an ellipse, and places along it. */
function thinShape(i: number): { build: Sample['build']; places: Vector3[] } {
  // Lines, circles and arcs of ellipses take turns; all have width 0.
  if (i % 3 === 0) {
    const [from, to] = [0, 1].map(() => new Vector3(spread(5), spread(5), 0))
    return {
      build: (builder) => builder.addSegment(from.x, from.y, to.x, to.y, 0, 0, RED, 1, 0),
      places: [from, to],
    }
  }
  const isCircle = i % 3 === 1
  const [x, y, major, tilt] = [spread(3), spread(3), 0.5 + Math.abs(spread(3)), isCircle ? 0 : spread(3)]
  const minor = isCircle ? major : 0.5 + Math.abs(spread(3))
  const start = isCircle ? 0 : TAU / 2 + spread(TAU / 2)
  // At least 0.5 and less than 4.5 after the start, so an arc is neither empty nor a full turn.
  const end = isCircle ? TAU : start + 0.5 + Math.abs(spread(4))
  // 60 straight parts stand for the curve. On a full circle of radius 3.5 a part strays from it by
  // less than 0.005 units.
  const places = Array.from({ length: 61 }, (_, at) => {
    const angle = MathUtils.lerp(start, end, at / 60)
    const place = new Vector3(major * Math.cos(angle), minor * Math.sin(angle), 0)
    return place.applyAxisAngle(new Vector3(0, 0, 1), tilt).add(new Vector3(x, y, 0))
  })
  return { build: (builder) => builder.addArc(x, y, start, end, major, minor, tilt, 0, RED, 1, 0), places }
}

/** How far the middle of each pixel lies from a chain of places. Infinity, where that is more than two pixels. */
function distancesFrom(places: Vector3[]): Float64Array {
  const distances = new Float64Array(SIZE * SIZE).fill(Infinity)
  const [middle, nearest] = [new Vector3(), new Vector3()]
  const within = (at: number) => MathUtils.clamp(Math.floor(at), 0, SIZE)
  places.slice(1).forEach((to, i) => {
    const part = new Line3(places[i], to)
    // Visits only pixels near this part; the rest keep their Infinity. A part outside the picture
    // gives empty loops, because `within` clamps both limits.
    const { min, max } = new Box3().setFromPoints([part.start, part.end]).expandByScalar(2)
    for (let y = within(min.y); y < within(max.y + 1); y++) {
      for (let x = within(min.x); x < within(max.x + 1); x++) {
        middle.set(x + 0.5, y + 0.5, 0)
        // `true` keeps the nearest point between the two ends; without it the part would count as
        // an endless line.
        const distance = part.closestPointToPoint(middle, true, nearest).distanceTo(middle)
        distances[y * SIZE + x] = Math.min(distances[y * SIZE + x], distance)
      }
    }
  })
  return distances
}

test.each(CONTEXTS)(
  '%s draws thin lines and arcs on a plane in space unbroken, however that is seen',
  (kind) => {
    const { material, draw, dispose } = makePainter(kind)
    for (const name of ['IN_SPACE', 'HAS_CIRCLES', 'HAS_ELLIPTICALS']) material.defines[name] = 1
    material.uniforms.deviceHeight.value = SIZE
    MathUtils.seededRandom(5)
    const faults: string[] = []
    for (let i = 0; i < 300; i++) {
      const camera = new PerspectiveCamera(60, 1, 0.1, 1000)
      // Always above the plane, but down to about 4 degrees, where shapes are seen almost edge on.
      // They reach less than 8 units from the middle and the eye is 15 away, so nothing lies
      // behind it.
      camera.position.set(spread(1), spread(1), 0.1 + Math.abs(spread(1))).setLength(15)
      camera.lookAt(0, 0, 0)
      // `project` reads the matrices this brings up to date, so it has to follow the last move of
      // the camera.
      camera.updateMatrixWorld()
      const { build, places } = thinShape(i)
      const seen = places.map((place) => {
        const { x, y } = place.clone().project(camera)
        // From -1..1 to pixels: 0 becomes 32.
        return new Vector3(x + 1, y + 1, 0).multiplyScalar(SIZE / 2)
      })
      const pixels = draw(build, camera)
      distancesFrom(seen).forEach((beside, pixel) => {
        const alpha = pixels[4 * pixel + 3]
        // Close to the line some alpha is required, so a gap shows as a fault; beyond 1.6 pixels
        // there must be none at all. Between the two anything goes. Pixels at Infinity count as
        // beyond.
        if (beside < 0.4 ? alpha < 60 : beside > 1.6 && alpha > 0)
          faults.push(`shape ${i}: ${beside} ${alpha}`)
      })
    }
    expect(faults).toEqual([])
    dispose()
  },
)

/** 0.2 wide, and how far a place on the plane is from the middle. Behind the eye they go on. */
const WIDE_SHAPES: Record<string, { build: Sample['build']; distance(x: number, y: number): number }> = {
  line: {
    build: (builder) => builder.addSegment(0, -9, 0, 30, 0, 0.2, RED, 1, 0),
    distance: (x) => x,
  },
  circle: {
    build: (builder) => builder.addArc(0, 3, 0, TAU, 4, 4, 0, 0.2, RED, 1, 0),
    distance: (x, y) => Math.hypot(x, y - 3) - 4,
  },
  ellipse: {
    // Radii that differ by 0.0001 make it an ellipse for the builder, while the distance from a
    // circle stays right to that amount.
    build: (builder) => builder.addArc(0, 3, 0, TAU, 4, 4.0001, 1, 0.2, RED, 1, 0),
    distance: (x, y) => Math.hypot(x, y - 3) - 4,
  },
}

test.each(CONTEXTS)('%s draws wide lines and arcs sharp that run past the eye', (kind) => {
  const { material, draw, dispose } = makePainter(kind)
  for (const name of ['IN_SPACE', 'HAS_CIRCLES', 'HAS_ELLIPTICALS']) material.defines[name] = 1
  material.uniforms.deviceHeight.value = SIZE
  const faults: string[] = []
  for (const [name, { build, distance }] of Object.entries(WIDE_SHAPES)) {
    // Seeded for each shape, so that all are seen by the same 20 cameras.
    MathUtils.seededRandom(5)
    for (let i = 0; i < 20; i++) {
      const camera = new PerspectiveCamera(60, 1, 0.1, 1000)
      // The eye stands 2 to 3 units above y = 0 and looks towards y = 6, so the line and both
      // rounds have parts behind it.
      camera.position.set(spread(3), 0, 2 + Math.abs(spread(1)))
      camera.up.set(0, 0, 1)
      camera.lookAt(spread(3), 6, 0)
      camera.updateMatrixWorld()
      const pixels = draw(build, camera)
      /** -1 and 1 beside the middle, 0 on the stroke. */
      const sideOf = (x: number, y: number) => {
        const way = new Vector3((2 * x) / SIZE - 1, (2 * y) / SIZE - 1, 0.5)
          .unproject(camera)
          .sub(camera.position)
        // Stretches the ray until it meets the plane z = 0: from a height of 2, a way that sinks
        // by 0.5 is taken 4 times. Negative means that the ray rises and meets the plane only
        // behind the eye.
        const depth = -camera.position.z / way.z
        const place = way.multiplyScalar(depth).add(camera.position)
        // Above the horizon, or close to where the line ends at 30, nothing is expected. NaN
        // doesn't equal itself, so the comparison below can't report such a pixel.
        if (depth < 0 || place.y > 25) return Number.NaN
        const beside = distance(place.x, place.y)
        // Two different signs, not just "off": a distant stroke may slip between the places tested
        // around a pixel, but they then lie on both sides of it and disagree.
        return Math.abs(beside) < 0.1 ? 0 : Math.sign(beside)
      }
      for (let pixel = 0; pixel < SIZE * SIZE; pixel++) {
        const [x, y] = [(pixel % SIZE) + 0.5, Math.floor(pixel / SIZE) + 0.5]
        const alpha = pixels[4 * pixel + 3]
        const side = sideOf(x, y)
        if (side === 0 ? alpha >= 250 : alpha <= 5) continue
        // At an edge it may be anything.
        const around = [-1.5, 0, 1.5].flatMap((dx) => [-1.5, 0, 1.5].map((dy) => sideOf(x + dx, y + dy)))
        // Reported only if the pixel and its surroundings, 1.5 pixels each way, are clearly on the
        // stroke or clearly on one side of it.
        if (around.every((other) => other === side)) faults.push(`${name} ${i}: ${x} ${y} ${alpha}`)
      }
    }
  }
  expect(faults).toEqual([])
  dispose()
})
