/**
 * Counts changes of fragments, in all and for each batch that draws them. A batch that has the same count as before is
 * as it was: hiding one part of a large building so is no matter of the others.
 */
export class ChangeCounts {
  total = 0
  private ofBatch = new Uint32Array()
  /** By fragment. */
  private batches = new Int32Array()
  /** Changes of every batch at once. */
  private common = 0

  /** From now on `of` knows single batches. */
  divide(batches: Int32Array<ArrayBuffer>, batchCount: number): void {
    this.batches = batches
    this.ofBatch = new Uint32Array(batchCount)
  }

  add(fragId: number): void {
    this.total++
    this.ofBatch[this.batches[fragId]]++
  }

  addForAll(): void {
    this.total++
    this.common++
  }

  /** Of a batch by its number; without one any change may be its own. */
  of(batch: number | undefined): number {
    return batch === undefined ? this.total : this.common + this.ofBatch[batch]
  }
}
