import type { InstanceTree } from '../../scene/InstanceTree'

/** The largest subtrees that hold none of these nodes and lie below none of them. */
export function subtreesWithout(tree: InstanceTree, nodes: readonly number[]): number[] {
  const root = tree.getRootId()
  /** The nodes, and all above them. */
  const mixed = new Set<number>()
  for (const node of nodes) {
    for (let at = node; !mixed.has(at); at = at === root ? at : tree.getNodeParentId(at)) mixed.add(at)
  }
  const left = new Set(nodes)
  const found: number[] = []
  const visit = (node: number) => {
    if (!mixed.has(node)) found.push(node)
    else if (!left.has(node)) tree.enumNodeChildren(node, visit)
  }
  visit(root)
  return found
}
