export interface BvhBuildOptions {
  /** Smaller nodes for phones. */
  isWeakDevice?: boolean
  useSlimNodes?: boolean
  frags_per_leaf_node?: number
  frags_per_inner_node?: number
  frags_per_leaf_node_transparent?: number
  frags_per_inner_node_transparent?: number
  max_polys_per_node?: number
}

/** A finished hierarchy of boxes on its way from the worker to the page. */
export interface BvhTransfer {
  /** The node array's raw bytes. */
  nodes: ArrayBuffer
  /** Fragment ids in tree order. */
  primitives: Int32Array
  useLeanNodes: boolean
}
