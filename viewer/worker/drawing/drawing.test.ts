import { expect, test } from 'vitest'
import { askWorker, FETCHING } from '../../../test/fixtures/askWorker'
import { type DrawingChoices, type DrawingDescription, writeDrawing } from '../../../test/fixtures/drawing'
import type { DrawingOp } from '../../../test/fixtures/drawingOps'
import type { DrawingMesh, Q2D, Q2DCumulativeProps } from '../../shared/drawing'
import type { WorkerReply, WorkerRequest } from '../../shared/protocol'

const FOLDER = 'https://site.test/plan/'
const ADDRESS = `${FOLDER}drawing.q2d`

type Files = ReadonlyMap<string, Uint8Array>

/** Loads a drawing as the page does, and answers what came of it. */
async function load(files: Files, cut = (bytes: Uint8Array) => [bytes]) {
  const delivery = { pause: () => Promise.resolve(), cut }
  const ask = (request: WorkerRequest) => askWorker(request, files, delivery)
  const parsed: WorkerReply[] = []
  let damaged = false
  let error: unknown
  for (const reply of await ask({ operation: 'STREAM_Q2D', url: ADDRESS, ...FETCHING })) {
    if (reply && 'error' in reply) error ??= reply.error
    if (!reply || !('type' in reply) || reply.type === 'Q2DAssetURL') continue
    const { metadata, manifest } = reply
    const common = { url: ADDRESS, metadata, manifest }
    if (reply.type === 'Q2DBLOB') {
      parsed.push(...(await ask({ ...common, operation: 'PARSE_Q2D', data: reply.buffer })))
    } else {
      const { frames: data, finalFrame } = reply
      parsed.push(...(await ask({ ...common, operation: 'PARSE_Q2D_FRAME', data, finalFrame })))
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
      expect(reply.baseIndex).toBe(meshes.length)
      meshes.push(...reply.meshes)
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

test('a drawing is the same, however its download is cut', async () => {
  const files = filesOf(description)
  const bytes = files.get(ADDRESS)!
  const whole = await load(filesOf(description, { compressed: true }))
  expect(whole).toMatchObject({ error: undefined, damaged: false })
  expect(whole.record).toMatchObject({ numPolylines: 3, numLineSegs: 5, numCircles: 4, numEllipses: 1 })
  expect(whole.meshes).toHaveLength(3)

  const single = (bytes: Uint8Array) => Array.from(bytes, (byte) => Uint8Array.of(byte))
  expect(whole).toMatchObject(await load(files, single))
  for (let at = 0; at <= bytes.length; at += 13) {
    const streamed = await load(files, () => [bytes.subarray(0, at), bytes.subarray(at)])
    expect(whole, `cut at ${at}`).toMatchObject(streamed)
  }
})
