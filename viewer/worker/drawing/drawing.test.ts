/*
 * Sends generated drawings through the worker in two stages: a stream request fetches the files
 * from memory, and its replies become parse requests. The answers are merged into one record and
 * one list of meshes, which makes a drawing parsed as a whole comparable with one parsed in
 * frames. Where single shapes matter, they are decoded from the vertex buffers. The other tests
 * look at damaged ops, bad headers, absent files and awkward layer names.
 */
import { gzip } from 'pako'
import { beforeEach, expect, test, vi } from 'vitest'
import { askWorker, FETCHING } from '../../../test/fixtures/askWorker'
import { type DrawingChoices, type DrawingDescription, writeDrawing } from '../../../tools/modelFiles/drawing'
import type { DrawingOp } from '../../../tools/modelFiles/drawingOps'
import type { DrawingMesh, LayerTreeNode, Q2D, Q2DCumulativeProps } from '../../shared/drawing'
import type { WorkerReply, WorkerRequest } from '../../shared/protocol'
import { VBB_GT_TRIANGLE_INDEXED } from '../../shared/vertexLayout2D'

const FOLDER = 'https://site.test/plan/'
const ADDRESS = `${FOLDER}drawing.q2d`

// Compressed drawings complain about their server.
beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})

/**
 * Keyed by full address, folder included.
 */
type Files = ReadonlyMap<string, Uint8Array>

/** Loads a drawing as the page does, and answers what came of it. */
async function load(files: Files, cut = (bytes: Uint8Array) => [bytes]) {
  // By default the bytes arrive in one run; a test passes its own `cut` to split them.
  const delivery = { pause: () => Promise.resolve(), cut }
  const ask = (request: WorkerRequest) => askWorker(request, files, delivery)
  const parsed: WorkerReply[] = []
  let damaged = false
  let error: unknown
  for (const reply of await ask({ operation: 'STREAM_Q2D', url: ADDRESS, ...FETCHING })) {
    // The first error is kept, since later ones may be mere consequences of it.
    if (reply && 'error' in reply) error ??= reply.error
    // The end message is null and an error has no type, so neither leads to a parse request.
    if (!reply || !('type' in reply) || reply.type === 'Q2DAssetURL') continue
    // Later stream replies lack both, and their parse requests then go out with undefined.
    const { metadata, manifest } = reply
    const common = { url: ADDRESS, metadata, manifest }
    if (reply.type === 'Q2DBLOB') {
      parsed.push(...(await ask({ ...common, operation: 'PARSE_Q2D', data: reply.buffer })))
    } else {
      const { frames: data, finalFrame } = reply
      // Awaited one by one, so that frames are parsed in the order of the file. The closing reply
      // has no frames: its request carries `finalFrame` alone.
      parsed.push(...(await ask({ ...common, operation: 'PARSE_Q2D_FRAME', data, finalFrame })))
      // Damage can show in either stage: here as bytes left over from the download, below in a
      // parser's reply.
      damaged ||= reply.damaged ?? false
    }
  }
  const record = {} as Q2D & Q2DCumulativeProps
  const meshes: DrawingMesh[] = []
  for (const reply of parsed) {
    if (!reply) continue
    if ('error' in reply) error ??= reply.error
    if ('damaged' in reply) damaged ||= reply.damaged ?? false
    if ('q2d' in reply) {
      const { meshes: all, ...rest } = reply.q2d
      meshes.push(...all)
      Object.assign(record, rest)
    } else if ('q2dframe' in reply && reply.q2dframe === true) {
      // A batch has to say how many meshes came before it: after batches of two and one, the next
      // begins at 3.
      expect(reply.baseIndex).toBe(meshes.length)
      meshes.push(...reply.meshes)
      // These properties are running totals, so a later batch replaces the earlier values and
      // nothing is added up.
      Object.assign(record, { bbox: reply.bbox, bgColor: reply.bgColor, ...reply.cumulativeProps })
    } else if ('q2dframe' in reply) {
      Object.assign(record, reply.q2dframe)
    }
  }
  return { record, meshes, damaged, error }
}

function filesOf(drawing: DrawingDescription, choices?: DrawingChoices): Files {
  return new Map(Array.from(writeDrawing(drawing, choices), ([name, bytes]) => [FOLDER + name, bytes]))
}

const SQUARE = [0, 0, 40, 0, 40, 40, 0, 40]

const everything: DrawingOp[] = [
  { layer: 7 },
  { lineWeight: 2 },
  { objectId: 12 },
  { color: 0xff0000ff },
  { polyline: [10, 10, 300, 20, 310, 200] },
  { polyline: { count: 5, places: [1, 2, 3, 4, 5, 6] } },
  { polyline: [] },
  { dot: [100, 100, 120, 130] },
  { circle: [200, 100, 50] },
  { fill: 0xff00ff00 },
  { circle: [200, 100, 20] },
  { fill: false },
  { circularArc: [400, 100, 80, -Math.PI / 2, 0] },
  { ellipticalArc: { at: [500, 100], radii: [90, 30], tilt: 0.5, start: 0, end: 4 } },
  { fontDefinition: { name: 'Song' } },
  { viewport: { units: 'm', transform: [2, 0, 0, 0, 0, 2, 0, 0, 0, 0, 1, 0, 5, 6, 0, 1] } },
  { clip: { contourCounts: [4], places: SQUARE } },
  { polytriangle: { places: SQUARE, indices: [0, 1, 2, 0, 2, 3] } },
  { objectId: 0 },
  {
    text: {
      string: '轴',
      at: [5, 5],
      height: 10,
      glyphs: [{ polytriangle: { places: SQUARE, indices: [0, 1, 2] } }],
    },
  },
  { raster: { at: [100, 300], width: 60, height: 30, image: 'logo' } },
  { font: 1 },
  { other: { meaning: 7, value: { float: 1.5 } } },
  { other: { meaning: 12, value: { bytes: [1, 2, 3] } } },
  { markupId: 300 },
  { polyline: [0, 0, 5, 5] },
]

const description: DrawingDescription = {
  ops: everything,
  paperColor: 0xffc0e0ff,
  metadata: {
    page_dimensions: { page_width: 84, page_height: 59, plot_width: 840, plot_height: 590 },
    layers: { 7: '建筑|墙体', 2: { name: '轴线' } },
  },
  images: new Map([['logo.png', new Uint8Array(3)]]),
}

// The compressed drawing is posted and parsed as a whole, the others frame by frame, so this
// compares the two ways as well as the cuts.
test('a drawing is the same, however its download is cut', async () => {
  const files = filesOf(description)
  const bytes = files.get(ADDRESS)!
  const whole = await load(filesOf(description, { compressed: true }))
  expect(whole).toMatchObject({ error: undefined, damaged: false })
  // The polylines have 2, 2 and 1 segments, which makes five; the empty one isn't counted. The
  // second announces five points but has places for three.
  expect(whole.record).toMatchObject({ numPolylines: 3, numLineSegs: 5, numCircles: 4, numEllipses: 1 })
  expect(whole.meshes).toHaveLength(3)

  // One byte a run splits each number that is longer than a byte.
  const single = (bytes: Uint8Array) => Array.from(bytes, (byte) => Uint8Array.of(byte))
  // The streamed result is the expected side: the whole one may have further properties, but must
  // agree on those that streaming yields.
  expect(whole).toMatchObject(await load(files, single))
  // The cut at 0 makes the first run empty; the next, at 13, lies behind the header.
  for (let at = 0; at <= bytes.length; at += 13) {
    const streamed = await load(files, () => [bytes.subarray(0, at), bytes.subarray(at)])
    expect(whole, `cut at ${at}`).toMatchObject(streamed)
  }
})

test('a picture that no file holds is named', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  await load(filesOf({ ...description, images: new Map() }))
  // Arguments of all calls are joined, so it doesn't matter which of them holds the name.
  expect(warn.mock.calls.flat().join()).toContain('logo')
  warn.mockRestore()
})

/** Kind, colour, object, layer, viewport and the six numbers of every shape; a vertex of a mesh counts as one. */
function shapesOf(meshes: DrawingMesh[]): (number | string)[][] {
  const shapes: (number | string)[][] = []
  for (const { vb } of meshes) {
    // The same bytes seen as integers: a vertex mixes floats with packed words, and reading a
    // packed word as a float would give nonsense.
    const words = new Int32Array(vb.buffer)
    // No step in the loop head, because the kind of the shape decides how far to go.
    for (let at = 0; at < vb.length; ) {
      const kind = (words[at + 8] >> 8) & 0xff
      // The shift makes the word unsigned; otherwise 0xff000000 would print as "-1000000".
      const color = (words[at + 6] >>> 0).toString(16)
      const numbers = Array.from(vb.subarray(at, at + 6), (value) => Math.round(value * 100) / 100)
      // Word 9 holds two numbers: 0x00010002 is layer 2 in viewport 1.
      shapes.push([kind, color, words[at + 7], words[at + 9] & 0xffff, words[at + 9] >>> 16, ...numbers])
      // A vertex has twelve numbers. Shapes other than mesh vertices take up four vertices, of
      // which the first is read and the rest skipped.
      at += kind === VBB_GT_TRIANGLE_INDEXED ? 12 : 48
    }
  }
  return shapes
}

/**
 * What shapes get when no op has set a colour.
 */
const BLACK = 'ff000000'
/**
 * Its sides measure 30, 40 and 50, and the longest rises by atan(40 / 30), about 0.93, which is
 * where the lengths and angles of the border come from.
 */
const triangle = { places: [0, 0, 30, 0, 30, 40], indices: [0, 1, 2] }
const corners = (dbId: number) => [
  [0, BLACK, dbId, 0, 0, 0, 0, 0, 0, 0, 0],
  [0, BLACK, dbId, 0, 0, 30, 0, 0, 0, 0, 0],
  [0, BLACK, dbId, 0, 0, 30, 40, 0, 0, 0, 0],
]
/** The border of the triangle above. */
const border = (dbId: number, halfWidth: number) => [
  [1, BLACK, dbId, 0, 0, 0, 0, 0, 30, halfWidth, 0],
  [1, BLACK, dbId, 0, 0, 0, 0, 0.93, 50, halfWidth, 0],
  [1, BLACK, dbId, 0, 0, 30, 0, 1.57, 40, halfWidth, 0],
]

// The six numbers of a line are its start, angle, length, half its width and the distance covered
// before it. From (1, 2) by (1, 5) to (5, 5), the first segment has angle 1.57 and length 3, so
// the second begins at distance 3. Widths of a filled polygon's border are negative.
test.each<[string, DrawingOp[], (number | string)[][]]>([
  [
    'a polyline with its attributes',
    [
      { color: 0x11223344 },
      { lineWeight: 3 },
      { layer: 7 },
      { objectId: 5 },
      { polyline: [1, 2, 1, 5, 5, 5] },
    ],
    [
      [1, '11223344', 5, 2, 0, 1, 2, 1.57, 3, 1.5, 0],
      [1, '11223344', 5, 2, 0, 1, 5, 0, 4, 1.5, 3],
    ],
  ],
  [
    'dots, whose later places still count',
    [{ dot: [1, 1, 50, 60] }, { polyline: [50, 60, 51, 60] }],
    [
      [2, BLACK, 0, 0, 0, 1, 1, 0, 6.28, 0, 1],
      [1, BLACK, 0, 0, 0, 50, 60, 0, 1, 0, 0],
    ],
  ],
  [
    'a disc in the colour of lines',
    [{ fill: 0xffffffff }, { circle: [4, 4, 2] }],
    [[1, BLACK, 0, 0, 0, 4, 4, 0, 0, 2, 0]],
  ],
  ['a filled polygon', [{ polytriangle: triangle }], [...corners(0), ...border(0, -0.5)]],
  [
    'two texts without an object, and what follows them',
    [1, 2].flatMap(() => [
      { text: { string: 'A', at: [0, 0], height: 1, glyphs: [{ polytriangle: triangle }] } },
      { polyline: [0, 0, 1, 0] },
    ]),
    [-2, -3].flatMap((dbId) => [
      ...corners(dbId),
      ...border(dbId, -0.25),
      [1, BLACK, 0, 0, 0, 0, 0, 0, 1, 0, 0],
    ]),
  ],
  [
    'a viewport, from its end on',
    [{ viewport: { units: 'm', transform: [] } }, { polyline: [0, 0, 1, 0] }],
    [[1, BLACK, 0, 0, 1, 0, 0, 0, 1, 0, 0]],
  ],
  [
    'members that are too many, or come behind an inner object',
    [
      { open: 'polytriangle' },
      { member: { places: [] } },
      { member: { places: triangle.places } },
      { member: { bytes: triangle.indices } },
      { member: { ints: [0xff000000, 0xff000000, 0xff000000] } },
      { member: { string: 'more' } },
      { open: 'fontDefinition' },
      { close: true },
      { member: { places: [9, 9] } },
      { close: true },
    ],
    [...corners(0), ...border(0, -0.5)],
  ],
])('%s', async (_, ops, shapes) => {
  // Layers are numbered from 1 by ascending index, so layer 7 of the file appears as 2 in the
  // shapes.
  const layers = { 2: 'a', 7: 'b' }
  const { meshes, damaged } = await load(filesOf({ ops, metadata: { layers } }))
  expect(shapesOf(meshes)).toEqual(shapes)
  expect(damaged).toBe(false)
})

test('every polygon and polyline fits into its meshes, whatever their size', async () => {
  // The border alone has 33,000 lines of four vertices: 132,000, beyond the 65,536 that a
  // sixteen-bit index can tell apart.
  const count = 33_000
  // Scatters the points over 0 to 999, the same way in each run.
  const places = Array.from({ length: 2 * count }, (_, i) => (i * 7919) % 1000)
  // A fan around corner 0: `i` from 0 to 5 gives 0, 1, 2 and 0, 2, 3. The last index is 32,999,
  // the last point.
  const indices = Uint16Array.from(
    { length: 3 * (count - 2) },
    (_, i) => i % 3 && Math.floor(i / 3) + (i % 3),
  )
  // 20,000 numbers are 10,000 points, so 9,999 segments. With six indices a line, the sum below is
  // 98,994 + 6 × 42,999 = 356,988.
  const ops = [{ polytriangle: { places, indices } }, { polyline: places.slice(0, 20_000) }]
  const { meshes } = await load(filesOf({ ops, metadata: {} }))
  let drawn = 0
  for (const { vb, indices } of meshes) {
    // Indices count from the start of their own mesh, whose vertices have twelve numbers each.
    expect(indices.every((index) => index < vb.length / 12)).toBe(true)
    drawn += indices.length
  }
  // All triangles, the lines of their border, and the polyline.
  expect(drawn).toBe(indices.length + 6 * (count + 9_999))
})

const line: DrawingOp = { polyline: [0, 0, 10, 10] }

// `lines` is the number of shapes that must remain. Ops don't tell their length, so behind one
// that can't be read the next can't be found, and the second line is lost. An object that merely
// lacks its end costs no line.
test.each<[string, DrawingOp[], { lines: number; damaged?: boolean }]>([
  ['an op that nobody knows', [line, { raw: [5, 0] }, line], { lines: 1, damaged: true }],
  ['an object that nobody knows', [line, { raw: [0, 35] }, line], { lines: 1, damaged: true }],
  ['an end without an object', [line, { close: true }, line], { lines: 1, damaged: true }],
  ['an object without an end', [line, { open: 'sheet' }, line], { lines: 2, damaged: true }],
  [
    'a count beyond all bounds',
    [line, { raw: [33, 0, 255, 255, 255, 255, 15] }],
    { lines: 1, damaged: true },
  ],
  ['a number without an end', [line, { raw: [6, 4, ...Array(9).fill(255), 0] }], { lines: 1, damaged: true }],
  ['a huge angle', [line, { circularArc: [0, 0, 5, 1e30, 0] }], { lines: 4 }],
  ['an angle that is no number', [line, { circularArc: [0, 0, 5, Number.NaN, 0] }], { lines: 1 }],
  [
    'a corner that is not there',
    [line, { polytriangle: { places: [0, 0, 1, 1], indices: [0, 1, 9] } }],
    { lines: 1 },
  ],
  [
    'values that mean nothing here',
    [line, { other: { meaning: 5, value: { doubles: [1] } } }, line],
    { lines: 2 },
  ],
])('%s keeps the rest of the drawing', async (_, ops, { lines, damaged = false }) => {
  // Streamed and whole drawings have to lose the same shapes.
  for (const compressed of [false, true]) {
    const drawing = await load(filesOf({ ops, metadata: {} }, { compressed }))
    // Damage is reported by its flag and is no failure of the request.
    expect(drawing.error).toBeUndefined()
    expect([shapesOf(drawing.meshes).length, drawing.damaged]).toEqual([lines, damaged])
  }
})

test.each([
  ['a text file', 'hello world', 'Invalid Q2D header : hel'],
  ['a short file', 'Q2D01.0', 'Invalid Q2D header : Q2D'],
  ['a later version', 'Q2D02.00', 'Only support q2d major version 1; actual version is : 02'],
  ['another delimiter', 'Q2D01-00', 'Invalid version delimiter.'],
  ['the header alone', 'Q2D01.xy', undefined],
])('%s is no drawing, or an empty one', async (_, text, msg) => {
  // Plain and compressed drawings have their headers tested in different places, and both must
  // give the same message.
  for (const pack of [(bytes: Uint8Array) => bytes, gzip]) {
    // A copy that can be changed; metadata and manifest stay valid, so a failure comes from the
    // drawing.
    const files = new Map(filesOf({ ops: [], metadata: {} }))
    files.set(ADDRESS, pack(new TextEncoder().encode(text)))
    const { error, damaged, meshes } = await load(files)
    // Code 2 is `BAD_DATA`, which the header check throws.
    if (msg) expect(error).toMatchObject({ code: 2, msg })
    else expect([error, damaged, meshes]).toEqual([undefined, false, []])
  }
})

test('a drawing needs its metadata, but no manifest', async () => {
  const files = new Map(filesOf(description, { manifest: false }))
  // `[{}]` asks for exactly one mesh, whatever it contains.
  expect(await load(files)).toMatchObject({ error: undefined, meshes: [{}] })
  // Five zero bytes are no JSON. That failure is no `LoadFailure`, so it gets the empty text for
  // drawings.
  files.set(`${FOLDER}metadata.json.gz`, new Uint8Array(5))
  expect(await load(files)).toMatchObject({ error: { code: 2, msg: '' } })
  // Now the request for the file itself fails, which has a code of its own.
  files.delete(`${FOLDER}metadata.json.gz`)
  expect(await load(files)).toMatchObject({ error: { code: 5 } })
})

test('names and numbers from the file do no harm', async () => {
  const names = { 3: '墙', 10: '墙|b', 2: { name: '墙|a' }, 0: '__proto__', 11: '__proto__|墙', 4: '墙' }
  // Spliced in as text, because `__proto__` in an object literal would set the prototype, whereas
  // `JSON.parse` makes it an ordinary key. It isn't numeric, so it adds no layer.
  const layers = JSON.parse(`${JSON.stringify(names).slice(0, -1)},"__proto__":"x"}`)
  const page_dimensions = { page_width: 20, page_height: 10, plot_width: 0, plot_height: 10 }
  const ops = [{ objectId: 2 ** 31 - 1 }, line]
  const { record } = await load(
    filesOf({ ops, paperColor: 0xff112233, metadata: { layers, page_dimensions } }),
  )
  // Seven is six layers and the number for what lies on none. The background drops alpha and swaps
  // red with blue: 0x112233 becomes 0x332211.
  expect(record).toMatchObject({ maxObjectNumber: 2 ** 31 - 1, layerCount: 7, bgColor: 0x332211 })
  // Index 0 is a layer here, so its number 1 replaces the usual entry of 0 for 0.
  expect(record.layersMap).toEqual(
    new Map([
      [0, 1],
      [2, 2],
      [3, 3],
      [4, 4],
      [10, 5],
      [11, 6],
    ]),
  )
  // A group becomes a list, a layer its index.
  const outline = (node: LayerTreeNode): unknown => node.children?.map(outline) ?? node.index
  const { children = [], childCount } = record.layersRoot
  // Groups themselves aren't counted.
  expect(childCount).toBe(6)
  expect(children.map(({ name, isLayer }) => (isLayer ? name : `${name}/`))).toEqual([
    '__proto__',
    '墙',
    '墙',
    '__proto__/',
    '墙/',
  ])
  // Layers precede groups. Layers 3 and 4 share a name and keep the order of their indices; 2 and
  // 10 are sorted as "墙|a" and "墙|b".
  expect(outline(record.layersRoot)).toEqual([0, 3, 4, [11], [2, 10]])
})
