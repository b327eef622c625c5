/**
 * Nodes that wait to be visited. The one with the largest area comes first; of equal ones the latest, so that a
 * queue of equal areas is a plain stack.
 */
export class NodeQueue {
  length = 0
  /** A heap: no node comes before the one at half its place. */
  private readonly heap: Int32Array
  private readonly areas: Float32Array
  private readonly turns: Int32Array
  private turn = 0

  constructor(nodeCount: number) {
    this.heap = new Int32Array(nodeCount)
    this.areas = new Float32Array(nodeCount)
    this.turns = new Int32Array(nodeCount)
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
    const { heap } = this
    this.areas[node] = area
    this.turns[node] = this.turn++
    let at = this.length++
    while (at > 0) {
      const parent = (at - 1) >> 1
      if (!this.comesBefore(node, heap[parent])) break
      heap[at] = heap[parent]
      at = parent
    }
    heap[at] = node
  }

  pop(): number {
    const { heap } = this
    const first = heap[0]
    const last = heap[--this.length]
    let at = 0
    for (let next = 1; next < this.length; next = 2 * at + 1) {
      if (next + 1 < this.length && this.comesBefore(heap[next + 1], heap[next])) next++
      if (!this.comesBefore(heap[next], last)) break
      heap[at] = heap[next]
      at = next
    }
    heap[at] = last
    return first
  }

  private comesBefore(a: number, b: number): boolean {
    const order = this.areas[a] - this.areas[b]
    return order > 0 || (order === 0 && this.turns[a] > this.turns[b])
  }
}
