import { BVHBuilder } from '../../shared/BVHBuilder'
import type { BvhBuildOptions, BvhTransfer } from '../../shared/bvh'
import { isAndroidDevice, isIOSDevice } from '../../shared/device'
import type { Manifest, Package } from '../../shared/modelPackage'
import type { WorkerSide } from '../WorkerSide'

/** Compressed bytes of the fragment list above which a phone has to be sparing with memory. */
const MAX_FRAGMENT_PACK_SIZE = 6 * 1024 * 1024

/**
 * Posts the package first and its hierarchy of boxes when that is built, so that the page can begin. When
 * memory is short both go together, since then no column of the fragments has to be copied.
 */
export function postPackage(vkt: Package, options: BvhBuildOptions | undefined, side: WorkerSide): void {
  const { boxes, polygonCounts, materials } = vkt.fragments
  const early = columnsBesideBvh(vkt)
  if (!polygonCounts) {
    side.post({ vkt, progress: 0.8 }, early)
  } else if (isShortOfMemory(vkt.manifest)) {
    const bvh = buildBvh(vkt, options)
    const late = [boxes.buffer, polygonCounts.buffer, materials.buffer]
    side.post({ vkt, bvh, progress: 1 }, [...early, ...late, ...buffersOf(bvh)])
  } else {
    side.post({ vkt, progress: 0.8 }, early)
    const bvh = buildBvh(vkt, options)
    side.post({ bvh, progress: 1 }, buffersOf(bvh))
  }
  side.post({ progress: 1 })
}

function buildBvh({ fragments, materials }: Package, options: BvhBuildOptions = {}): BvhTransfer {
  return new BVHBuilder(fragments, materials?.materials).build(options)
}

function buffersOf({ nodes, primitives }: BvhTransfer): Transferable[] {
  return [nodes, primitives.buffer]
}

/** Everything of the fragments that the hierarchy is not built from. */
function columnsBesideBvh({ fragments }: Package): Transferable[] {
  const { transforms, packIds, entityIndexes, fragId2dbId, topoIndexes, mesh2frag } = fragments
  const columns = [transforms, packIds, entityIndexes, fragId2dbId, ...Object.values(mesh2frag)]
  if (topoIndexes) columns.push(topoIndexes)
  return columns.map((column) => column.buffer)
}

function isShortOfMemory({ assets }: Manifest): boolean {
  const isPhone = isAndroidDevice() || isIOSDevice()
  return (
    isPhone &&
    assets.some(({ type, size = 0 }) => type.endsWith('FragmentList') && size > MAX_FRAGMENT_PACK_SIZE)
  )
}
