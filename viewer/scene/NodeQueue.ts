/**
 * Nodes that wait to be visited. The one with the largest area comes first; of equal ones the latest, so that a
 * queue of equal areas is a plain stack.
 */
export class NodeQueue {
  private readonly nodes: Int32Array
  private readonly areas: Float32Array
  private readonly turns: Int32Array
  private turn = 0
  length = 0

  constructor(capacity: number) {
    this.nodes = new Int32Array(capacity)
    this.areas = new Float32Array(capacity)
    this.turns = new Int32Array(capacity)
  }

  clear(): void {
    this.length = 0
    this.turn = 0
  }

  push(node: number, area: number): void {
    let at = this.length++
    this.nodes[at] = node
    this.areas[at] = area
    this.turns[at] = this.turn++
    while (at > 0) {
      const parent = (at - 1) >> 1
      if (!this.comesBefore(at, parent)) return
      this.swap(at, parent)
      at = parent
    }
  }

  pop(): number {
    const first = this.nodes[0]
    this.length--
    this.swap(0, this.length)
    let at = 0
    for (;;) {
      const left = 2 * at + 1
      if (left >= this.length) return first
      const right = left + 1
      const next = right < this.length && this.comesBefore(right, left) ? right : left
      if (!this.comesBefore(next, at)) return first
      this.swap(next, at)
      at = next
    }
  }

  private comesBefore(a: number, b: number): boolean {
    const order = this.areas[a] - this.areas[b]
    return order > 0 || (order === 0 && this.turns[a] > this.turns[b])
  }

  private swap(a: number, b: number): void {
    const node = this.nodes[a]
    const area = this.areas[a]
    const turn = this.turns[a]
    this.nodes[a] = this.nodes[b]
    this.areas[a] = this.areas[b]
    this.turns[a] = this.turns[b]
    this.nodes[b] = node
    this.areas[b] = area
    this.turns[b] = turn
  }
}
