/** Display flags, one byte per fragment. */
export const MESH_VISIBLE = 1
export const MESH_HIGHLIGHTED = 2
/** Off: never drawn, not even as a ghost. */
export const MESH_HIDE = 4
export const MESH_ISLINE = 8
/** Has an animation transform. */
export const MESH_MOVED = 0x10
/** A line, while lines are hidden: never drawn either. */
export const MESH_LINE_HIDDEN = 0x20
/** Has its geometry. */
export const MESH_LOADED = 0x40
/** A published name. What a pass draws is `RenderBatch.forEachShown`'s to tell. */
export const MESH_RENDERFLAG = 0x80

/** Whoever has one of these is off. */
export const MESH_OFF = MESH_HIDE | MESH_LINE_HIDDEN

/** Passes of a picture. */
export const RENDER_NORMAL = 0
export const RENDER_HIGHLIGHTED = 1
/** Hidden parts, as ghosts. */
export const RENDER_HIDDEN = 2
export const RENDER_FINISHED = 3

/** Flags of an object in the tree: its type in the lowest three bits, then these. */
export const NODE_TYPE_BITS = 0x7
export const NODE_FLAG_NOSELECT = 0x20000000
export const NODE_FLAG_OFF = 0x40000000
/** The sign bit: a word with it is negative. */
export const NODE_FLAG_HIDE = 0x80000000 | 0

export const NODE_TYPE_ASSEMBLY = 0
export const NODE_TYPE_INSERT = 1
export const NODE_TYPE_LAYER = 2
/** An abstract collection, such as all doors. */
export const NODE_TYPE_COLLECTION = 3
/** An object whose inner parts do not matter to the user. */
export const NODE_TYPE_COMPOSITE = 4
export const NODE_TYPE_MODEL = 5
export const NODE_TYPE_GEOMETRY = 6

/** Which object a tap selects. */
export const SelectionMode = {
  /** The one that was hit. */
  LEAF_OBJECT: 0,
  /** The topmost real object above it. */
  FIRST_OBJECT: 1,
  /** The nearest composite at or above it. */
  LAST_OBJECT: 2,
} as const
export type SelectionMode = (typeof SelectionMode)[keyof typeof SelectionMode]
