/*
 * Runs a drawing through a DrawingReader and posts the result, either frame by frame or in one go.
 * The frame path keeps its reader and mesh count in module state from the first frame to the final
 * one, so frames of two drawings must not mix. The whole path has a reader of its own and leaves
 * that state alone.
 */
import { basePath } from '../../shared/basePath'
import type { DrawingMesh } from '../../shared/drawing'
import type { ParseDrawingRequest, ParseFrameRequest } from '../../shared/protocol'
import type { WorkerSide } from '../WorkerSide'
import { DrawingReader } from './DrawingReader'
import { withoutHeader } from './header'

/** The drawing whose frames are coming in, and how many of its meshes have gone out. */
let reader: DrawingReader | undefined
let meshCount = 0

/** Reads the next frame of a drawing and posts the meshes that are ready. */
export async function doParseQ2DFrame(request: ParseFrameRequest, side: WorkerSide): Promise<void> {
  reader ??= open(request, side)
  if (request.data) reader.read(request.data)
  // The reader finishes before its meshes are taken, so that whatever this last step completes
  // still goes out with the final frame.
  const damaged = request.finalFrame ? !reader.finish() : undefined
  const meshes = reader.takeMeshes()
  const { bbox, bgColor } = reader.drawing
  // The base index is the count before this portion: after portions of 3 and 2 meshes, the next
  // one starts at 5.
  const portion = { q2dframe: true, meshes, baseIndex: meshCount, bbox, bgColor } as const
  meshCount += meshes.length
  if (request.finalFrame) {
    side.post({ ...portion, finalFrame: true, cumulativeProps: reader.props, damaged }, buffersOf(meshes))
    reader = undefined
  } else if (meshes.length > 0) {
    side.post(portion, buffersOf(meshes))
  }
}

function open(request: ParseFrameRequest, side: WorkerSide): DrawingReader {
  side.post({ progress: 0.5 })
  const opened = readerFor(request)
  meshCount = 0
  side.post({ q2dframe: opened.drawing })
  return opened
}

/** Reads a whole drawing at once. */
export async function doParseQ2D(request: ParseDrawingRequest, side: WorkerSide): Promise<void> {
  if (!request.data) {
    side.post(null)
    return
  }
  side.post({ progress: 0.5 })
  const whole = readerFor(request)
  whole.read(withoutHeader(request.data))
  const damaged = !whole.finish()
  const meshes = whole.takeMeshes()
  side.post(
    { q2d: { ...whole.drawing, ...whole.props, ...whole.counts, meshes }, damaged },
    buffersOf(meshes),
  )
}

function readerFor({ url, metadata, manifest, q2dLoadOptions }: ParseFrameRequest | ParseDrawingRequest) {
  return new DrawingReader(metadata, manifest, basePath(url), q2dLoadOptions)
}

/**
 * The buffers are moved rather than copied, so the meshes can't be read on this side once they are
 * posted.
 */
function buffersOf(meshes: DrawingMesh[]): Transferable[] {
  return meshes.flatMap(({ vb, indices, dbIds }) => [vb.buffer, indices.buffer, dbIds.buffer])
}
