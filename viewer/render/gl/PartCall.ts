import { FrontSide } from '../../foundation/three'
import type { ViewerMaterial } from '../ViewerMaterial'
import type { Device } from './Device'
import type { GlState } from './GlState'
import type { MeshBuffer, MeshRange } from './MeshBuffer'
import type { PartTable } from './PartTable'
import { areAlike, areDrawnAlike, isPlain, PAINT_VECTORS, vectorsOf } from './paints'
import type { Normals } from './programHeaders'
import { type Pass, type Shape, showsBackFirst } from './Surfaces'
import type { View } from './View'

/** A bit of a run, beside its first part and its paint. */
const IS_BACK = 1 << 24

/**
 * Parts of a batch that one call draws, in runs. A run is one or more parts that follow each other in the batch, with
 * the same mesh and the same material.
 */
export class PartCall implements Shape {
  readonly hasParts = true
  /** Plain materials, which the runs name by number. Without any, all runs have `material`. */
  readonly paints: ViewerMaterial[] = []
  material!: ViewerMaterial
  /** Of glass, each part shows its back and then its front, before the next one comes: it has two runs of its own. */
  isBackFirst = false
  /** Of all paints together: each of them only rises. */
  private versions = 0
  private length = 0
  /** Indices of each run, and where they begin, in bytes. */
  private counts = new Int32Array(8)
  private starts = new Int32Array(8)
  private copies = new Int32Array(8)
  /** As `partPlaces` reads them. */
  private runs = new Int32Array(8)

  constructor(
    private readonly device: Device,
    private readonly state: GlState,
    private readonly view: View,
    private readonly table: PartTable,
    readonly buffer: MeshBuffer,
    readonly normals: Normals,
  ) {}

  get isFull(): boolean {
    return this.length + 2 > this.device.mostRuns
  }

  /** Empties it for parts with this material, and others that look like it. */
  begin(material: ViewerMaterial): void {
    this.material = material
    this.isBackFirst = showsBackFirst(material)
    this.length = this.paints.length = this.versions = 0
    if (isPlain(material)) this.addPaint(material)
  }

  /** Answers the number that `add` wants for parts with this material, -1 when they don't fit in. */
  paintOf(material: ViewerMaterial): number {
    const { paints } = this
    if (material === this.material) return 0
    if (paints.length === 0) return -1
    const known = paints.indexOf(material)
    if (known >= 0) return known
    const hasRoom = (paints.length + 1) * vectorsOf(paints[0]) <= PAINT_VECTORS
    return hasRoom && isPlain(material) && areAlike(material, paints[0]) ? this.addPaint(material) : -1
  }

  /** Draws the part at a position of the batch. Where faces coincide, that of the lowest layer shows. */
  add(range: MeshRange, paint: number, layer: number, position: number, isTurned: boolean): void {
    const run = position | (paint << 16) | (layer << 25)
    if (this.isBackFirst) this.addRun(range, run | IS_BACK, !isTurned)
    this.addRun(range, run, isTurned)
  }

  /** The same for the next part, which has the mesh and the paint of the last one. Not when backs come first. */
  repeat(): void {
    this.copies[this.length - 1]++
  }

  /** Whether one program still serves all: materials may be switched at any time. */
  isCurrent(): boolean {
    const { paints } = this
    if (showsBackFirst(this.material) !== this.isBackFirst) return false
    let versions = 0
    for (const paint of paints) {
      if (!areDrawnAlike(paint, paints[0])) return false
      versions += paint.version
    }
    return versions === this.versions
  }

  draw({ program, sides, uvChannel }: Pass): void {
    const { device, counts, starts, copies, runs, length } = this
    const { gl, multiDraw } = device
    this.table.bind(program, this.view)
    this.buffer.bind(uvChannel)
    // What shows its back has its triangles turned round.
    this.state.setSide(sides.length > 1 ? FrontSide : sides[0], false)
    if (multiDraw) {
      gl.uniform4iv(program.parts.runs, runs, 0, (length + 3) & ~3)
      const [mode, type] = [gl.TRIANGLES, gl.UNSIGNED_INT]
      multiDraw.multiDrawElementsInstancedWEBGL(mode, counts, 0, type, starts, 0, copies, 0, length)
      return
    }
    for (let i = 0; i < length; i++) {
      gl.uniform1i(program.parts.run, runs[i])
      gl.drawElementsInstanced(gl.TRIANGLES, counts[i], gl.UNSIGNED_INT, starts[i], copies[i])
    }
  }

  private addPaint(material: ViewerMaterial): number {
    this.versions += material.version
    return this.paints.push(material) - 1
  }

  private addRun(range: MeshRange, run: number, isTurned: boolean): void {
    const at = this.length++
    if (at === this.counts.length) this.grow()
    this.starts[at] = isTurned ? range.buffer.turnedStart(range) : range.start
    this.counts[at] = range.geometry.ib.length
    this.copies[at] = 1
    this.runs[at] = run
  }

  private grow(): void {
    this.counts = twice(this.counts)
    this.starts = twice(this.starts)
    this.copies = twice(this.copies)
    this.runs = twice(this.runs)
  }
}

function twice(numbers: Int32Array<ArrayBuffer>): Int32Array<ArrayBuffer> {
  const longer = new Int32Array(2 * numbers.length)
  longer.set(numbers)
  return longer
}
