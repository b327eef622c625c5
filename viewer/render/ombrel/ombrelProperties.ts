import type { Color, Vector4 } from '../../foundation/three'
import type { MaterialMap } from '../ViewerMaterial'

export const OMBREL_TYPES = [
  'OmbrelOpaque',
  'OmbrelMetal',
  'OmbrelLayered',
  'OmbrelTransparent',
  'OmbrelWood',
] as const

export type OmbrelType = (typeof OMBREL_TYPES)[number]

export interface Property {
  of: 'surface' | OmbrelType
  /** 'mask' and 'normal' are textures without a value. Flags are 0 or 1. */
  type: 'colour' | 'scalar' | 'flag' | 'integer' | 'choice' | 'profile' | 'mask' | 'normal'
  /** Of a fresh material. Colours are linear; profiles are (period, weight) pairs. */
  start?: number | readonly number[]
  /** A texture `<name>_map` can replace the value. */
  map?: true
  /** The shader can't work with 0: a value that is missing or not above 0 becomes `start`. */
  positive?: true
}

const DARK = [1 / 15, 1 / 15, 1 / 15] as const

/**
 * Package property, material field and uniform share the name. Lengths of wood are in the units of `uvw`. A GPU that
 * binds too few textures does without the last maps.
 */
export const OMBREL_PROPERTIES = {
  surface_albedo: { of: 'surface', type: 'colour', start: DARK, map: true },
  surface_cutout: { of: 'surface', type: 'mask' },
  surface_roughness: { of: 'surface', type: 'scalar', start: 1, map: true },
  surface_normal: { of: 'surface', type: 'normal' },

  opaque_albedo: { of: 'OmbrelOpaque', type: 'colour', start: DARK, map: true },
  opaque_f0: { of: 'OmbrelOpaque', type: 'scalar', start: 1, map: true },
  opaque_luminance_modifier: { of: 'OmbrelOpaque', type: 'colour', start: DARK, map: true },
  opaque_luminance: { of: 'OmbrelOpaque', type: 'scalar', start: 1 },

  metal_f0: { of: 'OmbrelMetal', type: 'colour', start: DARK, map: true },

  layered_diffuse: { of: 'OmbrelLayered', type: 'colour', start: [0, 0, 0], map: true },
  /** How much of the lower layer is metal. */
  layered_fraction: { of: 'OmbrelLayered', type: 'scalar', start: 1, map: true },
  /** Of the coat. */
  layered_f0: { of: 'OmbrelLayered', type: 'scalar', start: 1, map: true },
  layered_bottom_f0: { of: 'OmbrelLayered', type: 'colour', start: DARK, map: true },
  layered_roughness: { of: 'OmbrelLayered', type: 'scalar', start: 1, map: true },
  layered_normal: { of: 'OmbrelLayered', type: 'normal' },
  layered_anisotropy: { of: 'OmbrelLayered', type: 'scalar', start: 1, map: true },
  layered_rotation: { of: 'OmbrelLayered', type: 'scalar', start: 1, map: true },

  transparent_color: { of: 'OmbrelTransparent', type: 'colour', start: DARK },
  transparent_ior: { of: 'OmbrelTransparent', type: 'scalar', start: 2, positive: true },
  transparent_distance: { of: 'OmbrelTransparent', type: 'scalar', start: 1 },

  wood_fiber_cosine: { of: 'OmbrelWood', type: 'profile', start: [15, 2.5, 4, 0.5] },
  wood_fiber_perlin: { of: 'OmbrelWood', type: 'profile', start: [40, 3, 20, 1, 3.5, 0.2] },
  wood_fiber_perlin_scale_z: { of: 'OmbrelWood', type: 'scalar', start: 0.3 },
  wood_growth_perlin: { of: 'OmbrelWood', type: 'profile', start: [1, 1, 5, 2, 13, 1] },
  wood_latewood_ratio: { of: 'OmbrelWood', type: 'scalar', start: 0.238 },
  wood_earlywood_sharpness: { of: 'OmbrelWood', type: 'scalar', start: 0.395 },
  wood_latewood_sharpness: { of: 'OmbrelWood', type: 'scalar', start: 0.109 },
  wood_ring_thickness: { of: 'OmbrelWood', type: 'scalar', start: 0.75, positive: true },
  wood_earlycolor_perlin: { of: 'OmbrelWood', type: 'profile', start: [8, 0.3, 3, 0.5] },
  wood_early_color: { of: 'OmbrelWood', type: 'colour', start: [0.286, 0.157, 0.076] },
  wood_use_manual_late_color: { of: 'OmbrelWood', type: 'flag', start: 0 },
  wood_manual_late_color: { of: 'OmbrelWood', type: 'colour', start: [0.62, 0.35, 0.127] },
  wood_latecolor_perlin: { of: 'OmbrelWood', type: 'profile', start: [4.5, 0.75] },
  wood_late_color_power: { of: 'OmbrelWood', type: 'scalar', start: 1.25 },
  wood_diffuse_perlin: { of: 'OmbrelWood', type: 'profile', start: [0.05, 0.15, 0.1, 0.2, 3, 0.05] },
  wood_diffuse_perlin_scale_z: { of: 'OmbrelWood', type: 'scalar', start: 0.2 },
  wood_use_pores: { of: 'OmbrelWood', type: 'flag', start: 1 },
  /** 0 everywhere, 1 in early wood, 2 in late wood. */
  wood_pore_type: { of: 'OmbrelWood', type: 'choice', start: 0 },
  wood_pore_radius: { of: 'OmbrelWood', type: 'scalar', start: 0.04 },
  /** Side of the square that holds one pore. */
  wood_pore_cell_dim: { of: 'OmbrelWood', type: 'scalar', start: 0.15, positive: true },
  wood_pore_color_power: { of: 'OmbrelWood', type: 'scalar', start: 1.45 },
  wood_pore_depth: { of: 'OmbrelWood', type: 'scalar', start: 0.02 },
  wood_use_rays: { of: 'OmbrelWood', type: 'flag', start: 1 },
  wood_ray_color_power: { of: 'OmbrelWood', type: 'scalar', start: 1.1 },
  wood_ray_seg_length_z: { of: 'OmbrelWood', type: 'scalar', start: 5, positive: true },
  wood_ray_num_slices: { of: 'OmbrelWood', type: 'integer', start: 160, positive: true },
  /** How much longer a ray is along the trunk than wide. */
  wood_ray_ellipse_z2x: { of: 'OmbrelWood', type: 'scalar', start: 10, positive: true },
  wood_ray_ellipse_radius_x: { of: 'OmbrelWood', type: 'scalar', start: 0.2 },
  wood_use_latewood_bump: { of: 'OmbrelWood', type: 'flag', start: 1 },
  wood_latewood_bump_depth: { of: 'OmbrelWood', type: 'scalar', start: 0.01 },
  wood_use_groove_roughness: { of: 'OmbrelWood', type: 'flag', start: 1 },
  wood_groove_roughness: { of: 'OmbrelWood', type: 'scalar', start: 0.85 },
  wood_diffuse_lobe_weight: { of: 'OmbrelWood', type: 'scalar', start: 0.9 },

  surface_anisotropy: { of: 'surface', type: 'scalar', start: 1, map: true },
  /** Of the streaks, in radians. */
  surface_rotation: { of: 'surface', type: 'scalar', start: 1, map: true },
} satisfies Record<string, Property>

type Table = typeof OMBREL_PROPERTIES
type NamesOf<Row> = { [Name in keyof Table]: Table[Name] extends Row ? Name : never }[keyof Table]
type ProfileName = NamesOf<{ type: 'profile' }>

export type OmbrelMapName = `${NamesOf<{ map: true } | { type: 'mask' | 'normal' }>}_map`

/** What the rows become on a material, which has those of its own kind. */
export type OmbrelFields = Record<NamesOf<{ type: 'colour' }>, Color> &
  Record<NamesOf<{ type: 'scalar' | 'flag' | 'integer' | 'choice' }>, number> &
  Record<`${ProfileName}_${'enable' | 'bands'}`, number> &
  Record<`${ProfileName}_${'weights' | 'frequencies'}`, Vector4> &
  Record<OmbrelMapName, MaterialMap | null>

export interface NamedProperty extends Property {
  name: string
}

const rows: NamedProperty[] = Object.entries<Property>(OMBREL_PROPERTIES).map(([name, row]) => ({
  name,
  ...row,
}))

const rowsOf = Object.fromEntries(
  OMBREL_TYPES.map((type) => [type, rows.filter(({ of }) => of === 'surface' || of === type)]),
) as Record<OmbrelType, NamedProperty[]>

/** Those of every surface and those of the kind. */
export function propertiesOf(type: OmbrelType): readonly NamedProperty[] {
  return rowsOf[type]
}

/** Whether a texture can stand in the field `<name>_map`. */
export function hasMap({ type, map }: Property): boolean {
  return map === true || type === 'mask' || type === 'normal'
}
