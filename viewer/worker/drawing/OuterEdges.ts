/**
 * Finds the border of a triangle mesh: the edges that only one triangle has. Its arrays serve one mesh after the
 * other, since a drawing's texts are made of many thousand small ones.
 */
export class OuterEdges {
  /** Two points for each edge, the lower one first. */
  points = new Int32Array(0)
  /** The third point of each edge's triangle. */
  inner = new Int32Array(0)
  count = 0
  private lows = new Int32Array(0)
  private highs = new Int32Array(0)
  private order = new Int32Array(0)
  private sorted = new Int32Array(0)
  /** Where the edges of each point end. */
  private ends = new Int32Array(0)

  /** `corners` holds three points for each triangle. */
  find(corners: Int32Array, cornerCount: number, pointCount: number): void {
    this.makeRoom(cornerCount, pointCount)
    const { lows, highs, order, sorted, points, inner } = this
    for (let i = 0; i < cornerCount; i++) {
      const from = corners[i]
      const to = corners[i % 3 === 2 ? i - 2 : i + 1]
      lows[i] = Math.min(from, to)
      highs[i] = Math.max(from, to)
      order[i] = i
    }
    this.sort(highs, order, sorted, cornerCount, pointCount)
    this.sort(lows, sorted, order, cornerCount, pointCount)

    this.count = 0
    for (let i = 0; i < cornerCount; ) {
      const low = lows[order[i]]
      const high = highs[order[i]]
      const first = i
      while (i < cornerCount && lows[order[i]] === low && highs[order[i]] === high) i++
      if ((i - first) % 2 === 0) continue
      points[this.count * 2] = low
      points[this.count * 2 + 1] = high
      inner[this.count] = corners[thirdCorner(order[first])]
      this.count++
    }
  }

  /** Sorts edges by one of their points and leaves equal ones in their order. */
  private sort(keys: Int32Array, from: Int32Array, to: Int32Array, count: number, pointCount: number): void {
    const { ends } = this
    ends.fill(0, 0, pointCount)
    for (let i = 0; i < count; i++) ends[keys[i]]++
    for (let point = 1; point < pointCount; point++) ends[point] += ends[point - 1]
    for (let i = count - 1; i >= 0; i--) to[--ends[keys[from[i]]]] = from[i]
  }

  private makeRoom(edgeCount: number, pointCount: number): void {
    if (this.lows.length < edgeCount) {
      const room = edgeCount * 2
      this.lows = new Int32Array(room)
      this.highs = new Int32Array(room)
      this.order = new Int32Array(room)
      this.sorted = new Int32Array(room)
      this.points = new Int32Array(room * 2)
      this.inner = new Int32Array(room)
    }
    if (this.ends.length < pointCount) this.ends = new Int32Array(pointCount * 2)
  }
}

/** Edge i leads from corner i to the next one of its triangle. */
function thirdCorner(edge: number): number {
  return edge % 3 === 0 ? edge + 2 : edge - 1
}
