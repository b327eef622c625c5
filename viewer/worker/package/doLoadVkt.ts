import type { Manifest, Package } from '../../shared/modelPackage'
import type { ContinuePackageRequest, LoadPackageRequest } from '../../shared/protocol'
import { parseJson } from '../parseJson'
import type { WorkerSide } from '../WorkerSide'
import { listAssets } from './listAssets'
import { PackageFiles } from './PackageFiles'
import { postPackage } from './postPackage'
import { readPackage } from './readPackage'
import { ZipArchive } from './ZipArchive'

/** The archive whose manifest the page is looking at. */
let waiting: ZipArchive | undefined

/** Fetches a package and posts it, or its manifest alone when the page wants to see that first. */
export async function doLoadVkt(request: LoadPackageRequest, side: WorkerSide): Promise<void> {
  const vkt = await openPackage(request, side)
  if (vkt) postPackage(vkt, request.bvhOptions, side)
}

/** Goes on with the manifest as the page sent it back. */
export async function doLoadVktContinued(request: ContinuePackageRequest, side: WorkerSide): Promise<void> {
  const archive = waiting
  waiting = undefined
  if (!archive) throw new Error('No package is waiting for its manifest')
  postPackage(await loadRemainingVkt(archive, request.manifest, request, side), request.bvhOptions, side)
}

/** Everything up to the finished record; nothing when the page wants the manifest first. */
export async function openPackage(
  request: LoadPackageRequest,
  side: WorkerSide,
): Promise<Package | undefined> {
  const bytes = await side.fetch(request.url, undefined, (part) => side.post({ progress: part / 2 }))
  side.post({ progress: 0.5 })
  const archive = new ZipArchive(bytes)
  const manifest = parseJson(archive.read('manifest.json')) as Manifest
  if (!request.interceptManifest) return loadRemainingVkt(archive, manifest, request, side)
  waiting = archive
  side.post({ manifest })
  return undefined
}

async function loadRemainingVkt(
  archive: ZipArchive,
  manifest: Manifest,
  request: Omit<LoadPackageRequest, 'operation'>,
  side: WorkerSide,
): Promise<Package> {
  const assets = listAssets(manifest)
  const files = await PackageFiles.open(archive, assets.files, request.url, side)
  return readPackage(manifest, assets, files, request)
}
