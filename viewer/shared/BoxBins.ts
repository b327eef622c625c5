import { addBox, addPoint, boxArea, clearBox, extentAlong, type FlatBoxes } from './flatBoxes'

const MAX_BINS = 16
/** Keeps the highest centroid inside the last bin. */
const BOX_SCALE_EPSILON = 1e-5

/** The two sides of a cut: how many primitives lie on each, with the boxes of volumes and of centroids. */
export interface Cut {
  leftCount: number
  /** Volume box, then centroid box. */
  left: FlatBoxes
  right: FlatBoxes
}

/**
 * Sorts a range of primitives into slices along one axis and finds the cheapest cut between two slices.
 * The scratch arrays are made once and serve every node of a tree.
 */
export class BoxBins {
  /** Slice of each primitive of the range, by position in the list. */
  private readonly binOf: Uint8Array
  private readonly counts = new Int32Array(MAX_BINS)
  /** Twelve numbers a slice: volume box, centroid box. */
  private readonly bins = new Float32Array(MAX_BINS * 12)
  /** The same for all slices up to one. */
  private readonly sums = new Float32Array(MAX_BINS * 12)
  private readonly sumCounts = new Int32Array(MAX_BINS)
  private readonly cut: Cut = { leftCount: 0, left: new Float32Array(12), right: new Float32Array(12) }
  private readonly aside: Int32Array

  constructor(
    private readonly primitives: Int32Array,
    private readonly boxes: FlatBoxes,
    private readonly centroids: Float32Array,
  ) {
    this.binOf = new Uint8Array(primitives.length)
    this.aside = new Int32Array(primitives.length)
  }

  /**
   * Cuts the range where the areas, weighted with the counts, cost least, and puts the left side first, each
   * side in its old order. The answer is refilled by the next call.
   */
  split(start: number, end: number, axis: number, centroidBox: FlatBoxes): Cut {
    const binCount = Math.min(end - start, MAX_BINS)
    this.fill(start, end, axis, centroidBox, binCount)
    const first = this.cheapestCut(binCount)
    this.partition(start, end, first)
    return this.cut
  }

  private fill(start: number, end: number, axis: number, centroidBox: FlatBoxes, binCount: number): void {
    const { primitives, centroids, bins, counts } = this
    for (let bin = 0; bin < binCount; bin++) {
      counts[bin] = 0
      clearBox(bins, bin * 12)
      clearBox(bins, bin * 12 + 6)
    }
    const low = centroidBox[axis]
    const scale = (binCount * (1 - BOX_SCALE_EPSILON)) / extentAlong(centroidBox, 0, axis)
    for (let i = start; i < end; i++) {
      const primitive = primitives[i]
      // An empty box has no centroid (NaN): it goes to the first slice.
      const slice = (scale * (centroids[primitive * 3 + axis] - low)) | 0
      const bin = Math.min(Math.max(slice, 0), binCount - 1)
      this.binOf[i] = bin
      counts[bin]++
      addBox(bins, bin * 12, this.boxes, primitive * 6)
      addPoint(bins, bin * 12 + 6, centroids, primitive * 3)
    }
  }

  /** Answers the first slice of the right side. */
  private cheapestCut(binCount: number): number {
    const { bins, counts, sums, sumCounts, cut } = this
    sums.set(bins.subarray(0, 12))
    sumCounts[0] = counts[0]
    for (let bin = 1; bin < binCount - 1; bin++) {
      sums.copyWithin(bin * 12, (bin - 1) * 12, bin * 12)
      this.merge(sums, bin * 12, bin)
      sumCounts[bin] = sumCounts[bin - 1] + counts[bin]
    }

    const right = sums.subarray((MAX_BINS - 1) * 12)
    clearBox(right, 0)
    clearBox(right, 6)
    let rightCount = 0
    let best = binCount - 1
    let lowest = Infinity
    for (let bin = binCount - 1; bin > 0; bin--) {
      this.merge(right, 0, bin)
      rightCount += counts[bin]
      const cost = boxArea(right, 0) * rightCount + boxArea(sums, (bin - 1) * 12) * sumCounts[bin - 1]
      if (cost > lowest) continue
      lowest = cost
      best = bin
      cut.right.set(right)
    }
    cut.left.set(sums.subarray((best - 1) * 12, best * 12))
    cut.leftCount = sumCounts[best - 1]
    return best
  }

  private merge(into: FlatBoxes, at: number, bin: number): void {
    addBox(into, at, this.bins, bin * 12)
    addBox(into, at + 6, this.bins, bin * 12 + 6)
  }

  private partition(start: number, end: number, firstRight: number): void {
    const { primitives, binOf, aside } = this
    let kept = start
    let moved = 0
    for (let i = start; i < end; i++) {
      if (binOf[i] < firstRight) primitives[kept++] = primitives[i]
      else aside[moved++] = primitives[i]
    }
    primitives.set(aside.subarray(0, moved), kept)
  }
}
