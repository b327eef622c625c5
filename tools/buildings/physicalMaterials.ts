/*
 * Turns the name of a simple material into a physically based one, or into undefined when there is
 * nothing to gain. physicalVersion first looks for a hand-written entry in DESCRIPTIONS, then
 * falls back to an opaque description made from the texture. The small functions below build those
 * descriptions.
 */
import { propertiesOf } from '../../viewer/render/ombrel/ombrelProperties'
import type { Color, PhysicalMaterial, SimpleMaterial } from '../modelFiles/materials'
import { MATERIALS, type MaterialName } from './materials'
import { averageColor } from './textures'

type Description = Pick<PhysicalMaterial, 'kind' | 'values'>

/**
 * Filled while the module loads. It can call the functions further down because function
 * declarations are hoisted; as const arrows they would not be ready yet.
 */
const DESCRIPTIONS: { [Name in MaterialName]?: Description } = {
  steel: { kind: 'OmbrelMetal', values: { metal_f0: [0.77, 0.76, 0.74], surface_roughness: 0.2 } },
  greenPaint: lacquer(MATERIALS.greenPaint.color),
  redPaint: lacquer(MATERIALS.redPaint.color),
  bluePaint: lacquer(MATERIALS.bluePaint.color),
  glass: pane([0.8, 0.9, 0.88]),
  tintedGlass: pane([0.5, 0.68, 0.74]),
  oakBoards: {
    kind: 'OmbrelWood',
    values: { ...usualWood(), wood_early_color: [0.75, 0.6, 0.42], surface_roughness: 0.35 },
  },
}

/** Of a surface whose gloss or grain is worth it, or that has a texture. */
export function physicalVersion(name: MaterialName): PhysicalMaterial | undefined {
  // The simple material still decides about transparency through its opacity, whatever kind the
  // description has.
  const { texture, opacity = 1 }: SimpleMaterial = MATERIALS[name]
  // A hand-written entry wins over the texture, and its kind then keeps the texture out of
  // pictures unless it is the opaque one.
  const description = DESCRIPTIONS[name] ?? (texture && textured(texture.id))
  if (!description) return undefined
  return {
    ...description,
    values: { surface_albedo: [1, 1, 1], ...description.values },
    transparent: opacity < 1,
    pictures: description.kind === 'OmbrelOpaque' ? { opaque_albedo: texture } : undefined,
  }
}

function lacquer(color: Color): Description {
  const values = { layered_diffuse: color, layered_f0: 0.05, layered_fraction: 0, surface_roughness: 0.12 }
  return { kind: 'OmbrelLayered', values }
}

function pane(color: Color): Description {
  const values = { transparent_color: color, transparent_ior: 1.5, surface_roughness: 0.02 }
  return { kind: 'OmbrelTransparent', values }
}

function textured(id: string): Description {
  // The average colour goes under the same key, opaque_albedo, as the picture.
  return {
    kind: 'OmbrelOpaque',
    values: { opaque_albedo: averageColor(id), opaque_f0: 0.04, surface_roughness: 0.7 },
  }
}

/** Rings, pores and rays as a fresh material has them. */
function usualWood(): PhysicalMaterial['values'] {
  // Keeps only the wood's own rows and takes their start values; oakBoards spreads them first so
  // that its own colour and roughness replace them.
  const rows = propertiesOf('OmbrelWood').filter(({ of }) => of === 'OmbrelWood')
  return Object.fromEntries(rows.map(({ name, start }) => [name, start]))
}
