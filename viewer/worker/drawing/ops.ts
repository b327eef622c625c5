/**
 * A drawing is a row of ops behind eight bytes of header. Each op has a data type, which says what follows, and a
 * semantic type, which says what it is for. No op tells its length: `PAYLOADS` does.
 */

export const Q2dDataType = {
  dt_object: 0,
  dt_void: 1,
  dt_int: 3,
  dt_float: 4,
  dt_varint: 6,
  dt_point_varint: 7,
  dt_byte_array: 32,
  dt_int_array: 33,
  dt_double_array: 35,
  dt_varint_array: 36,
  dt_point_varint_array: 37,
  dt_arc: 38,
  dt_circle: 39,
  dt_circular_arc: 40,
  dt_string: 63,
} as const

export const Q2dSemanticType = {
  st_object_member: 0,
  st_fill: 1,
  st_fill_off: 2,
  st_layer: 4,
  st_line_weight: 6,
  st_color: 11,
  st_object_id: 13,
  st_markup_id: 14,
  st_clip: 33,
  st_font_def: 37,
  st_viewport: 38,
  st_sheet: 42,
  st_arc: 43,
  st_polyline: 44,
  st_raster: 45,
  st_text: 46,
  st_polytriangle: 47,
  st_dot: 48,
  st_end_object: 63,
} as const

/** All fixed sizes are little-endian. A varint has seven bits a byte, the lowest first. A point is two of them. */
export type Field = 'byte' | 'int' | 'float' | 'double' | 'varint' | 'point'

export interface Payload {
  fields: readonly Field[]
  /** A varint comes first: so many of it make up one field, and the fields fill it. */
  countedBy?: number
}

const { dt_object, dt_void, dt_int, dt_float, dt_varint, dt_point_varint, dt_string } = Q2dDataType
const { dt_byte_array, dt_int_array, dt_double_array, dt_varint_array, dt_point_varint_array } = Q2dDataType
const { dt_arc, dt_circle, dt_circular_arc } = Q2dDataType

/** By data type. One that isn't here can't be read past. */
export const PAYLOADS: readonly (Payload | undefined)[] = Object.assign([], {
  [dt_object]: { fields: [] },
  [dt_void]: { fields: [] },
  [dt_int]: { fields: ['int'] },
  [dt_float]: { fields: ['float'] },
  [dt_varint]: { fields: ['varint'] },
  [dt_point_varint]: { fields: ['point'] },
  [dt_byte_array]: { fields: ['byte'], countedBy: 1 },
  [dt_int_array]: { fields: ['int'], countedBy: 1 },
  [dt_double_array]: { fields: ['double'], countedBy: 1 },
  [dt_varint_array]: { fields: ['varint'], countedBy: 1 },
  [dt_point_varint_array]: { fields: ['point'], countedBy: 2 },
  [dt_arc]: { fields: ['point', 'varint', 'varint', 'float', 'float', 'float'] },
  [dt_circle]: { fields: ['point', 'varint'] },
  [dt_circular_arc]: { fields: ['point', 'varint', 'float', 'float'] },
  [dt_string]: { fields: ['byte'], countedBy: 1 },
} satisfies Record<number, Payload>)

/** Bytes of a field, or of its shortest form. */
export const SHORTEST: Record<Field, number> = { byte: 1, int: 4, float: 4, double: 8, varint: 1, point: 2 }
