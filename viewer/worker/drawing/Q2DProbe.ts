import { endOfOp } from './endOfOp'
import { HEADER_LENGTH, withoutHeader } from './header'

/** Cuts a drawing into whole ops while it arrives, and keeps only what it has not handed out. */
export class Q2DProbe {
  /** Bytes of the drawing that are through, its header included. */
  position = 0
  /** It arrives as gzip, and such bytes can't be cut: all of them are kept. */
  isCompressed = false
  private kept = new Uint8Array(65_536)
  private length = 0
  /** It would be in vain to look for an op before so many bytes are there. */
  private wanted = HEADER_LENGTH

  /** What has arrived and not been handed out: behind the last byte, an op that can't be read. */
  get rest(): Uint8Array<ArrayBuffer> {
    return this.kept.subarray(0, this.length)
  }

  /** Takes the next bytes, and answers the ops that are whole now, free to move to another thread. */
  load(run: Uint8Array): Uint8Array | undefined {
    if (this.wanted === Infinity && !this.isCompressed) return undefined
    this.keep(run)
    if (this.length < this.wanted) return undefined
    if (this.position === 0) this.start()
    return this.isCompressed ? undefined : this.cut(this.endOfOps())
  }

  private start(): void {
    this.isCompressed = this.kept[0] === 31 && this.kept[1] === 139
    if (this.isCompressed) {
      this.wanted = Infinity
    } else {
      withoutHeader(this.rest)
      this.cut(HEADER_LENGTH)
    }
  }

  private endOfOps(): number {
    const { rest } = this
    let end = 0
    let next = 0
    while (next < rest.length) {
      next = endOfOp(rest, end)
      if (next <= rest.length) end = next
    }
    this.wanted = Math.max(next, end + 1) - end
    return end
  }

  private cut(end: number): Uint8Array | undefined {
    if (end === 0) return undefined
    const cut = this.kept.slice(0, end)
    this.kept.copyWithin(0, end, this.length)
    this.length -= end
    this.position += end
    return cut
  }

  private keep(run: Uint8Array): void {
    const length = this.length + run.length
    if (length > this.kept.length) {
      const larger = new Uint8Array(Math.max(this.kept.length * 2, length))
      larger.set(this.rest)
      this.kept = larger
    }
    this.kept.set(run, this.length)
    this.length = length
  }
}
