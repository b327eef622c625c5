import { basePath } from '../../shared/basePath'
import { packNumber } from '../../shared/fragments'
import type { Manifest, Package } from '../../shared/modelPackage'
import { NUM_WORKER_THREADS } from '../../shared/packWorkers'
import type { ContinuePackageRequest, LoadPackageRequest } from '../../shared/protocol'
import { answer } from '../failures'
import { parseJson } from '../parseJson'
import type { WorkerSide } from '../WorkerSide'
import { doGeomLoad } from './doGeomLoad'
import { listAssets } from './listAssets'
import { PackageFiles } from './PackageFiles'
import { postPackage } from './postPackage'
import { readPackage } from './readPackage'
import { ZipArchive } from './ZipArchive'

type PackageSettings = Omit<LoadPackageRequest, 'operation'>

/** The archive whose manifest the page is looking at. */
let waiting: ZipArchive | undefined

/** Fetches a package and posts it, or its manifest alone when the page wants to see that first. */
export async function doLoadVkt(request: LoadPackageRequest, side: WorkerSide): Promise<void> {
  const bytes = await side.fetch(request.url, undefined, (part) => side.post({ progress: part / 2 }))
  side.post({ progress: 0.5 })
  const archive = new ZipArchive(bytes)
  const manifest = parseJson(archive.read('manifest.json')) as Manifest
  if (!request.interceptManifest) return loadRemainingVkt(archive, manifest, request, side)
  waiting = archive
  side.post({ manifest })
}

/** Goes on with the manifest as the page sent it back. */
export async function doLoadVktContinued(request: ContinuePackageRequest, side: WorkerSide): Promise<void> {
  const archive = waiting
  waiting = undefined
  if (!archive) throw new Error('No package is waiting for its manifest')
  return loadRemainingVkt(archive, request.manifest, request, side)
}

async function loadRemainingVkt(
  archive: ZipArchive,
  manifest: Manifest,
  request: PackageSettings,
  side: WorkerSide,
): Promise<void> {
  const assets = listAssets(manifest)
  const files = await PackageFiles.open(archive, assets.files, request.url, side)
  // The line is free while the package is read.
  const packs = readFirstPacks(assets.geompacks, request, side)
  postPackage(readPackage(manifest, assets, files, request), request.bvhOptions, side)
  return packs
}

/**
 * Goes on with geometry before anybody asks for it: a page that still starts its viewer can't. What is fetched here
 * comes after the package in any case.
 */
async function readFirstPacks(
  geompacks: Package['geompacks'],
  { firstPacks = 0, ...request }: PackageSettings,
  side: WorkerSide,
): Promise<void> {
  const folder = basePath(request.url)
  const packs = geompacks.slice(0, firstPacks).values()
  const readOn = async () => {
    for (const { id, uri } of packs) {
      const pack = { packId: packNumber(id), workerId: 0, url: folder + uri }
      await answer(doGeomLoad, { ...request, operation: 'LOAD_GEOMETRY', ...pack }, side)
    }
  }
  await Promise.all(Array.from({ length: NUM_WORKER_THREADS }, readOn))
}
