import { basePath } from '../../shared/basePath'
import type { ModelMetadata } from '../../shared/modelPackage'
import { utf8ArrayToString } from '../InputStream'
import type { WorkerSide } from '../WorkerSide'
import type { Part, PartName } from './listAssets'
import { PackFileReader } from './PackFileReader'
import type { ZipArchive } from './ZipArchive'

/** The files that a package is read from, whether they lie in its archive or beside it. */
export class PackageFiles {
  private constructor(
    private readonly archive: ZipArchive,
    private readonly parts: Map<PartName, Part>,
    private readonly fetched: Map<PartName, Uint8Array>,
  ) {}

  /** Fetches what lies beside the archive, all at once. The first failure ends it. */
  static async open(
    archive: ZipArchive,
    parts: Map<PartName, Part>,
    url: string,
    side: WorkerSide,
  ): Promise<PackageFiles> {
    const folder = basePath(url)
    const outside = [...parts].filter(([, { isEmbedded }]) => !isEmbedded)
    const fetched = await Promise.all(
      outside.map(async ([name, { path }]) => [name, await side.fetch(folder + path)] as const),
    )
    return new PackageFiles(archive, parts, new Map(fetched))
  }

  /** Nothing when the file is left blank, which its fourth byte tells. */
  metadata(): ModelMetadata | undefined {
    const bytes = this.archive.read('metadata.json')
    if (bytes.length < 4 || bytes[3] === 0) return undefined
    return (parseJson(bytes) as { metadata: ModelMetadata }).metadata
  }

  pack(name: PartName): PackFileReader | undefined {
    const bytes = this.take(name)
    return bytes && new PackFileReader(bytes)
  }

  /** Nothing when the file is empty, too. */
  json<T>(name: PartName): T | undefined {
    const bytes = this.take(name)
    return bytes?.length ? (parseJson(bytes) as T) : undefined
  }

  /** A fetched file is taken once, so that its bytes don't outlive their reader. */
  private take(name: PartName): Uint8Array | undefined {
    const part = this.parts.get(name)
    if (part?.isEmbedded) return this.archive.read(part.path)
    const bytes = this.fetched.get(name)
    this.fetched.delete(name)
    return bytes
  }
}

export function parseJson(bytes: Uint8Array): unknown {
  return JSON.parse(utf8ArrayToString(bytes))
}
