/*
 * Downloads a drawing together with the descriptions in its folder, and passes on each batch of
 * frames that the probe cuts from the arriving bytes. Metadata, manifest and base path travel with
 * the first stream message only, so a receiver has to keep them. What the probe holds at the end
 * decides how the request closes.
 */
import { basePath } from '../../shared/basePath'
import type { DrawingManifest, DrawingMetadata } from '../../shared/drawing'
import type { StreamDrawingRequest } from '../../shared/protocol'
import { inflate } from '../../shared/ViewingService'
import { parseJson } from '../parseJson'
import type { WorkerSide } from '../WorkerSide'
import { withoutHeader } from './header'
import { Q2DProbe } from './Q2DProbe'

/**
 * Fetches a drawing and posts its ops as they arrive, so that another worker can read them during the download. One
 * that arrives compressed is posted as a whole.
 */
export async function doStreamQ2D({ url }: StreamDrawingRequest, side: WorkerSide): Promise<void> {
  const folder = await openFolder(basePath(url), side)
  // Without a manifest or a matching asset there is no size, and progress stays undefined until
  // the end.
  const size = folder.manifest?.assets.find(({ URI }) => url.includes(URI))?.usize
  const probe = new Q2DProbe()
  let news: Partial<typeof folder> = folder
  await side.fetch(url, (run) => {
    const frames = probe.load(run)
    if (!frames) return
    const progress = size ? Math.min(probe.position / size, 1) : undefined
    // The buffer is moved, so `frames` can't be read here afterwards.
    side.post({ type: 'Q2DSTREAM', finalFrame: false, frames, progress, ...news }, [frames.buffer])
    news = {}
  })
  side.post({ type: 'Q2DAssetURL', urls: [] })

  const { rest } = probe
  if (probe.isCompressed) {
    console.error('Q2D streaming broken by non-streaming unzip!')
    const buffer = inflate(url, rest)
    // Called just for its throw: the posted buffer keeps its header.
    withoutHeader(buffer)
    side.post({ type: 'Q2DBLOB', progress: 1, buffer, ...folder }, [buffer.buffer])
    return
  }
  // At position 0 the leftover is tested as a header, so a foreign file fails instead of counting
  // as damaged.
  if (probe.position === 0) withoutHeader(rest)
  const damaged = rest.length > 0
  side.post({ type: 'Q2DSTREAM', finalFrame: true, finished: true, progress: 1, damaged, ...news })
}

async function openFolder(base: string, side: WorkerSide) {
  // Failing metadata ends the request; a failing manifest counts as none.
  const [metadata, manifest] = await Promise.all([
    side.fetch(`${base}metadata.json.gz`).then(parseJson),
    side
      .fetch(`${base}manifest.json.gz`)
      .then(parseJson)
      .catch(() => undefined),
  ])
  return { metadata: metadata as DrawingMetadata, manifest: asManifest(manifest), basePath: base }
}

/** Old drawings have none; they have no images and no properties either. */
function asManifest(manifest: unknown): DrawingManifest | undefined {
  const { assets } = (manifest ?? {}) as Partial<DrawingManifest>
  return Array.isArray(assets) ? { assets } : undefined
}
