import type { MeshData } from '../../shared/meshData'
import type { LoadGeometryRequest, PackDownloadedMessage } from '../../shared/protocol'
import { dataError } from '../failures'
import type { WorkerSide } from '../WorkerSide'
import { PackFileReader } from './PackFileReader'
import { readGeometry } from './readGeometry'

/**
 * Fetches a geometry pack and posts its meshes one by one, so that drawing starts before the last is read.
 * Every entry gets its reply, with or without a mesh.
 */
export async function doGeomLoad(request: LoadGeometryRequest, side: WorkerSide): Promise<void> {
  const { url, packId, workerId } = request
  const bytes = await side.fetch(url)
  const downloaded: PackDownloadedMessage = { url, packId, workerId, progress: 0.5 }
  let pack: PackFileReader
  try {
    pack = new PackFileReader(bytes)
  } catch (damage) {
    side.post(downloaded)
    throw damage
  }
  const count = pack.getEntryCounts()
  side.post(count > 0 ? downloaded : { ...downloaded, ended: true })

  const reported = new Set<string>()
  const report = (msg: string, damage?: unknown) => {
    if (!reported.has(msg)) side.post({ ...dataError(msg, url, damage), packId, workerId })
    reported.add(msg)
  }
  for (let meshIndex = 0; meshIndex < count; meshIndex++) {
    let mesh: MeshData | undefined
    try {
      mesh = readGeometry(pack, meshIndex)
    } catch (damage) {
      report('Unhandled exception while reading geometry', damage)
    }
    if (!mesh && reported.size === 0) report('Unable to load geometry')

    const read = meshIndex + 1
    const reply = { packId, meshIndex, mesh: mesh ?? null, workerId, progress: 0.5 + (0.5 * read) / count }
    side.post(read < count ? reply : { ...reply, ended: true }, mesh ? buffersOf(mesh) : [])
  }
}

/** One buffer for a triangle mesh, two for lines; none may be named twice. */
function buffersOf({ vb, indices }: MeshData): Transferable[] {
  return [...new Set([vb.buffer, indices.buffer])]
}
