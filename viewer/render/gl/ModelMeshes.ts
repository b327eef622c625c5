import type { JovBufferGeometry } from '../../scene/JovBufferGeometry'
import type { AttributeLocations } from './AttributeLocations'
import type { GlState } from './GlState'
import { MeshBuffer, type MeshRange } from './MeshBuffer'

/** Whether a mesh may lie among others. The rest is drawn by itself, from buffers of its own. */
export function isShared({ isLines, is2d, streamingDraw, offsets }: JovBufferGeometry): boolean {
  return !isLines && !is2d && !streamingDraw && !offsets?.length
}

/** The meshes of one model in common buffers. */
export class ModelMeshes {
  private readonly buffers: MeshBuffer[] = []
  private readonly ranges = new Map<JovBufferGeometry, MeshRange>()
  /** How many of the model's list were looked at. */
  private seen = 0

  constructor(
    private readonly gl: WebGL2RenderingContext,
    private readonly state: GlState,
    private readonly locations: AttributeLocations,
    private readonly all: readonly (JovBufferGeometry | null)[],
  ) {}

  get count(): number {
    return this.ranges.size
  }

  rangeOf(geometry: JovBufferGeometry): MeshRange {
    const known = this.ranges.get(geometry)
    if (known) return known
    this.takeNew()
    return this.ranges.get(geometry) ?? this.add(geometry)
  }

  dispose(): void {
    for (const buffer of this.buffers) buffer.dispose()
  }

  /** All that have come since, at once: a GPU that draws from a buffer may copy it whole before it changes. */
  private takeNew(): void {
    for (; this.seen < this.all.length; this.seen++) {
      const geometry = this.all[this.seen]
      if (geometry && isShared(geometry) && !this.ranges.has(geometry)) this.add(geometry)
    }
  }

  private add(geometry: JovBufferGeometry): MeshRange {
    let buffer = this.buffers.find((candidate) => candidate.canTake(geometry))
    if (!buffer) {
      buffer = new MeshBuffer(this.gl, this.state, this.locations, geometry)
      this.buffers.push(buffer)
    }
    const range = buffer.add(geometry)
    this.ranges.set(geometry, range)
    return range
  }
}
