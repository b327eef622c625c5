import type { MaterialDefinition } from './modelPackage'

/** A material is as transparent as the inner material that it uses; without one it is opaque. */
export function addTransparencyFlagsToMaterials(materials: Record<string, MaterialDefinition>): void {
  for (const material of Object.values(materials)) {
    const inner = material.userassets?.[0]
    const isKnown = inner !== undefined && material.materials && Object.hasOwn(material.materials, inner)
    material.transparent = Boolean(isKnown && material.materials?.[inner].transparent)
  }
}
