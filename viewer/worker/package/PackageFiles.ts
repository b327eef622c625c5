import { basePath } from '../../shared/basePath'
import type { MaterialsDocument, ModelMetadata } from '../../shared/modelPackage'
import { parseJson } from '../parseJson'
import type { WorkerSide } from '../WorkerSide'
import type { FilePlace, FileRole } from './listAssets'
import { PackFileReader } from './PackFileReader'
import type { ZipArchive } from './ZipArchive'

/** The files that a package is read from, whether they lie in its archive or beside it. */
export class PackageFiles {
  private constructor(
    private readonly archive: ZipArchive,
    private readonly places: Map<FileRole, FilePlace>,
    private readonly fetched: Map<FileRole, Uint8Array>,
  ) {}

  /** Fetches what lies beside the archive, all at once. The first failure ends it. */
  static async open(
    archive: ZipArchive,
    places: Map<FileRole, FilePlace>,
    url: string,
    side: WorkerSide,
  ): Promise<PackageFiles> {
    const folder = basePath(url)
    const outside = [...places].filter(([, { isEmbedded }]) => !isEmbedded)
    const fetched = await Promise.all(
      outside.map(async ([role, { path }]) => [role, await side.fetch(folder + path)] as const),
    )
    return new PackageFiles(archive, places, new Map(fetched))
  }

  /** Nothing when the file is left blank, which its fourth byte tells. */
  metadata(): ModelMetadata | undefined {
    const bytes = this.archive.read('metadata.json')
    if (bytes.length < 4 || bytes[3] === 0) return undefined
    return (parseJson(bytes) as { metadata: ModelMetadata }).metadata
  }

  pack(role: FileRole): PackFileReader | undefined {
    const bytes = this.take(role)
    if (!bytes) return undefined
    const pack = new PackFileReader(bytes)
    // A geometry pack in its place can look like a small and sound one.
    if (pack.hasMeshes()) throw new Error(`Meshes among the ${role}`)
    return pack
  }

  /** Nothing when the file is empty, too. */
  json<T>(role: FileRole, revive?: Parameters<typeof parseJson>[1]): T | undefined {
    const bytes = this.take(role)
    return bytes?.length ? (parseJson(bytes, revive) as T) : undefined
  }

  /** Some writers say null for whatever a material hasn't got. */
  materials(role: 'materials' | 'nuvexMaterials'): MaterialsDocument | undefined {
    return this.json(role, (_, value) => value ?? undefined)
  }

  /** A fetched file is taken once, so that its bytes don't outlive their reader. */
  private take(role: FileRole): Uint8Array | undefined {
    const place = this.places.get(role)
    if (place?.isEmbedded) return this.archive.read(place.path)
    const bytes = this.fetched.get(role)
    this.fetched.delete(role)
    return bytes
  }
}
