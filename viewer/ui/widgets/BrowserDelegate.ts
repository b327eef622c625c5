import type { Browser, CardId } from './Browser'

/** Says what a browser's cards show, and hears what the user does with them. Owners replace the operations that they need. */
export class BrowserDelegate<Node> {
  getNodeId(_node: Node): CardId {
    throw new Error('getId is not implemented.')
  }

  getNodeLabel(node: Node): string {
    return (node as { name?: string }).name ?? ''
  }

  getNodeClass(_node: Node): string {
    return ''
  }

  hasThumbnail(_node: Node): boolean {
    return false
  }

  /** Address of the card's picture. */
  getThumbnail(_node: Node): string | undefined {
    return undefined
  }

  onNodeClick(_browser: Browser<Node>, _node: Node, _event: MouseEvent): void {}

  onNodeHover(_browser: Browser<Node>, _node: Node): void {}

  /** For ids that have no card. */
  selectItem(_id: CardId): void {}

  deselectItem(_id: CardId): void {}

  hasContent(_node: Node): boolean {
    return false
  }

  /** With the class "wrappercam" the content is the back of the card, which shows while that is "flipped". */
  addContent(_node: Node, _card: HTMLElement): void {}
}
