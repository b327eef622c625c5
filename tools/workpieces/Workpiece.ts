import { Solid } from '../buildings/Solid'
import type { SimpleMaterial } from '../modelFiles/materials'
import type { Mesh } from '../modelFiles/meshes'
import type { ModelDescription, ModelObject } from '../modelFiles/model'
import type { Property, PropertyData } from '../modelFiles/properties'
import type { Transform } from '../modelFiles/transforms'

/** One material's share of an object. */
export interface Piece {
  material: SimpleMaterial
  solid: Solid | Mesh
  place?: Transform
}

interface Contents {
  /** dbId of the object above; the root when it isn't given. */
  parent?: number
  /** None: the object gathers others. */
  pieces?: readonly Piece[]
  properties?: readonly Property[]
}

const MODEL_NODE = 5
const COLLECTION_NODE = 3

/** Collects the objects of a part from a workshop, and of what is done to it. Z is up. */
export class Workpiece {
  readonly root: number
  private readonly objects: ModelObject[] = []
  private readonly meshes: Mesh[] = []
  private readonly materials: SimpleMaterial[] = []

  constructor(name: string) {
    this.root = this.objects.push({ name, flags: MODEL_NODE })
  }

  /** Answers the object's dbId. */
  add(name: string, { parent = this.root, pieces = [], properties }: Contents = {}): number {
    const parts = pieces.map(({ solid, material, place }) => ({
      mesh: this.meshes.push(solid instanceof Solid ? solid.mesh() : solid) - 1,
      material: this.materialNumber(material),
      place,
    }))
    const flags = parts.length > 0 ? undefined : COLLECTION_NODE
    return this.objects.push({ name, parent, flags, parts, properties })
  }

  describe(more: Partial<ModelDescription> = {}): ModelDescription {
    const { meshes, materials, objects } = this
    return { meshes, materials, objects, ...more }
  }

  private materialNumber(material: SimpleMaterial): number {
    const known = this.materials.indexOf(material)
    return known < 0 ? this.materials.push(material) - 1 : known
  }
}

/** Properties as tables of names and values. */
export function propertiesOf(values: Record<string, PropertyData>): Property[] {
  return Object.entries(values).map(([name, value]) => ({ name, value }))
}
