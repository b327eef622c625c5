import { FrontSide } from '../../foundation/three'
import type { PhongMaterial } from '../PhongMaterial'
import type { ViewerMaterial } from '../ViewerMaterial'
import type { Device } from './Device'
import type { GlState } from './GlState'
import type { MeshBuffer, MeshRange } from './MeshBuffer'
import type { PartTable } from './PartTable'
import { areAlike, isPlain } from './paints'
import { MOST_PAINTS, type Normals } from './programHeaders'
import { type Pass, type Shape, showsBackFirst } from './Surfaces'
import type { View } from './View'

/**
 * Parts of a batch that one call draws, in runs. A run is one or more parts that follow each other in the batch, with
 * the same mesh and the same material.
 */
export class PartCall implements Shape {
  readonly hasParts = true
  /** Plain materials, which the runs name by number. Without any, all runs have `material`. */
  readonly paints: PhongMaterial[] = []
  material!: ViewerMaterial
  private backFirst = false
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

  /** Empties it for parts with this material, and others that look like it. */
  begin(material: ViewerMaterial): void {
    this.material = material
    this.backFirst = showsBackFirst(material)
    this.length = this.paints.length = 0
    if (isPlain(material)) this.paints.push(material)
  }

  canTake(material: ViewerMaterial, buffer: MeshBuffer): boolean {
    const { paints } = this
    if (buffer !== this.buffer || this.length + 2 > this.device.mostRuns) return false
    if (material === this.material) return true
    if (paints.length === 0 || !isPlain(material) || !areAlike(material, paints[0])) return false
    return paints.length < MOST_PAINTS || paints.includes(material)
  }

  /** Begins a run with the part at a position of the batch. Answers whether the next part may join it. */
  add(material: ViewerMaterial, range: MeshRange, position: number, isTurned: boolean): boolean {
    const paint = this.paintOf(material)
    // Of glass, each part shows its back and its front before the next one comes.
    if (this.backFirst) this.addRun(range, position, paint, !isTurned, true)
    this.addRun(range, position, paint, isTurned, false)
    return !this.backFirst
  }

  /** The next part of the batch joins the last run. */
  extend(): void {
    this.copies[this.length - 1]++
  }

  /** Whether one program still serves all: materials may be switched at any time. */
  isCurrent(): boolean {
    const { paints, material } = this
    if (showsBackFirst(material) !== this.backFirst) return false
    for (const paint of paints) if (!isPlain(paint) || !areAlike(paint, paints[0])) return false
    return true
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

  private paintOf(material: ViewerMaterial): number {
    const { paints } = this
    if (paints.length === 0) return 0
    const known = paints.indexOf(material as PhongMaterial)
    return known >= 0 ? known : paints.push(material as PhongMaterial) - 1
  }

  private addRun(
    range: MeshRange,
    position: number,
    paint: number,
    isTurned: boolean,
    isBack: boolean,
  ): void {
    const at = this.length++
    if (at === this.counts.length) this.grow()
    this.starts[at] = isTurned ? range.buffer.turnedStart(range) : range.start
    this.counts[at] = range.geometry.ib.length
    this.copies[at] = 1
    this.runs[at] = position | (paint << 16) | (Number(isBack) << 24)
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
