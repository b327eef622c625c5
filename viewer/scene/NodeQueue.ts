/**
 * Nodes that wait to be visited. The one with the largest area comes first; of equal ones the latest, so that a
 * queue of equal areas is a plain stack.
 */
export class NodeQueue {
  length = 0
  /** A heap: no node comes before the one at half its place. What decides the order stands beside it. */
  private readonly heap: Int32Array
  private readonly keys: Float32Array
  private readonly turns: Int32Array
  private turn = 0
  private readonly areas: Float32Array

  constructor(nodeCount: number) {
    this.heap = new Int32Array(nodeCount)
    this.keys = new Float32Array(nodeCount)
    this.turns = new Int32Array(nodeCount)
    this.areas = new Float32Array(nodeCount)
  }

  clear(): void {
    this.length = 0
    this.turn = 0
  }

  /** As it was given when the node was queued. */
  areaOf(node: number): number {
    return this.areas[node]
  }

  push(node: number, area: number): void {
    this.areas[node] = area
    this.rise(this.length++, node, this.areas[node], this.turn++)
  }

  /**
   * The gap at the top sinks to the bottom before the last node fills it and rises: that node nearly always belongs
   * far down, and asking at every step whether it has arrived would cost more.
   */
  pop(): number {
    const { heap, keys, turns } = this
    const first = heap[0]
    const last = --this.length
    let gap = 0
    for (let next = 1; next < last; next = 2 * gap + 1) {
      const left = keys[next]
      const right = next + 1 < last ? keys[next + 1] : -Infinity
      // Added as a number, since no processor guesses this branch.
      if (left === right) next += Number(turns[next + 1] > turns[next])
      else next += Number(right > left)
      this.move(next, gap)
      gap = next
    }
    this.rise(gap, heap[last], keys[last], turns[last])
    return first
  }

  private rise(from: number, node: number, key: number, turn: number): void {
    const { keys, turns } = this
    let at = from
    while (at > 0) {
      const parent = (at - 1) >> 1
      if (keys[parent] > key || (keys[parent] === key && turns[parent] > turn)) break
      this.move(parent, at)
      at = parent
    }
    this.heap[at] = node
    keys[at] = key
    turns[at] = turn
  }

  private move(from: number, to: number): void {
    this.heap[to] = this.heap[from]
    this.keys[to] = this.keys[from]
    this.turns[to] = this.turns[from]
  }
}
