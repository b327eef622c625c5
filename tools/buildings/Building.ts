import type { CameraDefinition } from '../../viewer/shared/modelPackage'
import type { AnimationSet } from '../modelFiles/animation'
import type { SimpleMaterial } from '../modelFiles/materials'
import { isLineSet, type Mesh } from '../modelFiles/meshes'
import type { ModelDescription, ModelObject, Part } from '../modelFiles/model'
import type { Property } from '../modelFiles/properties'
import { findTopology } from '../modelFiles/topology'
import {
  aboutZ,
  type Box,
  boxAround,
  combine,
  type Point,
  type Transform,
  transformBox,
  unite,
} from '../modelFiles/transforms'
import { KINDS, type KindName, length, text } from './kinds'
import { MATERIALS, type MaterialName } from './materials'
import { physicalVersion } from './physicalMaterials'
import { Solid } from './Solid'
import { drawTexture } from './textures'

/** One material's share of an element. Elements are lists of these around an origin of their own. */
export interface Piece {
  material: MaterialName
  solid: Solid | Mesh
  place?: Transform
}

/** A plain box of one material. */
export function block(material: MaterialName, from: Point, to: Point): Piece {
  return { material, solid: new Solid().box(from, to) }
}

/** The same element with left and right exchanged. */
export function mirrored(pieces: readonly Piece[]): Piece[] {
  const mirror: Transform = { matrix: [-1, 0, 0, 0, 1, 0, 0, 0, 1] }
  return pieces.map((piece) => ({ ...piece, place: combine(mirror, piece.place ?? {}) }))
}

/** A camera that looks from one point to another. */
export function view([x, y, z]: Point, [tx, ty, tz]: Point): CameraDefinition {
  return {
    isPerspective: true,
    position: { x, y, z },
    target: { x: tx, y: ty, z: tz },
    up: { x: 0, y: 0, z: 1 },
    aspect: 1.5,
    fov: 45,
    orthoScale: Math.hypot(tx - x, ty - y, tz - z),
  }
}

/** One floor of a building. */
export interface Storey {
  /** dbId of its node. */
  readonly node: number
  /**
   * Puts an element's origin at x and y of the building, `up` metres above the storey's floor, turned by
   * radians about the upright axis. Gives its dbId.
   */
  add(kind: KindName, pieces: readonly Piece[], x?: number, y?: number, angle?: number, up?: number): number
}

interface Extras {
  /** Describes the materials a second time, by their physical properties. */
  physical?: boolean
  animation?: AnimationSet
  cameras?: CameraDefinition[]
  topology?: boolean
}

const MODEL_NODE = 5
const COLLECTION_NODE = 3

/** Collects the elements of a building, storey by storey and kind by kind. Equal meshes are kept once. */
export class Building {
  private readonly root: number
  private readonly objects: ModelObject[] = []
  private readonly meshes: Mesh[] = []
  private readonly meshNumbers = new Map<Solid | Mesh | string, number>()
  private readonly materials: MaterialName[] = []
  private readonly types = new Map<KindName, number>()
  private readonly categories = new Map<string, number>()
  private readonly boxes: Box[] = []

  constructor(
    name: string,
    /** Tells level and size of every element. */
    private readonly detailed = true,
  ) {
    this.root = this.put({ name, flags: MODEL_NODE })
  }

  storey(name: string, elevation: number): Storey {
    const level = text('楼层 Level', name)
    const properties = [length('标高 Elevation', elevation)]
    const node = this.put({ name, parent: this.root, flags: COLLECTION_NODE, properties })
    return {
      node,
      add: (kind, pieces, x = 0, y = 0, angle = 0, up = 0) => {
        const place = { at: [x, y, elevation + up] as const, turn: angle ? aboutZ(angle) : undefined }
        const parts = pieces.map((piece): Part => {
          const mesh = this.meshNumber(piece.solid)
          return {
            mesh,
            material: this.materialNumber(piece.material),
            place: combine(place, piece.place ?? {}),
          }
        })
        const parent = this.category(node, kind)
        const type = this.type(kind)
        const properties = this.detailed ? [level, ...this.size(pieces, parts)] : []
        return this.put({
          name: `${KINDS[kind].name} [${this.objects.length + 1}]`,
          parent,
          type,
          parts,
          properties,
        })
      },
    }
  }

  /** With topology, the measuring tools find the faces and edges that the elements were drawn with. */
  describe({ physical = false, topology = false, ...more }: Extras = {}): ModelDescription {
    const materials: SimpleMaterial[] = this.materials.map((name) => MATERIALS[name])
    const textures = new Set(materials.flatMap(({ texture }) => texture?.id ?? []))
    return {
      meshes: this.meshes,
      materials,
      physicalMaterials: physical ? this.materials.map(physicalVersion) : undefined,
      objects: this.objects,
      textures: new Map([...textures].map((id) => [id, drawTexture(id)])),
      topology: topology
        ? this.meshes.map((mesh) => (isLineSet(mesh) ? undefined : findTopology(mesh)))
        : undefined,
      ...more,
    }
  }

  private put(object: ModelObject): number {
    return this.objects.push(object)
  }

  /** The node that gathers a storey's elements of one category. */
  private category(storey: number, kind: KindName): number {
    const name = KINDS[kind].category
    const key = `${storey} ${name}`
    let node = this.categories.get(key)
    if (node === undefined) {
      node = this.put({ name, parent: storey, flags: COLLECTION_NODE })
      this.categories.set(key, node)
    }
    return node
  }

  /** The object from which all elements of a kind inherit; it stands in no tree. */
  private type(kind: KindName): number {
    let type = this.types.get(kind)
    if (type === undefined) {
      const { name, category, material, fireRating } = KINDS[kind]
      const properties = [text('类别 Category', category)]
      if (material) properties.push(text('材质 Material', material))
      if (fireRating)
        properties.push({
          name: '耐火极限 Fire rating',
          category: '防火 Fire',
          value: fireRating,
          units: 'h',
        })
      type = this.put({ name, properties })
      this.types.set(kind, type)
    }
    return type
  }

  private size(pieces: readonly Piece[], parts: readonly Part[]): Property[] {
    const [x0, y0, z0, x1, y1, z1] = pieces
      .map(({ place = {} }, i) => transformBox(this.boxes[parts[i].mesh], place))
      .reduce(unite)
    return [length('长度 Length', x1 - x0), length('宽度 Width', y1 - y0), length('高度 Height', z1 - z0)]
  }

  private meshNumber(solid: Solid | Mesh): number {
    const known = this.meshNumbers.get(solid)
    if (known !== undefined) return known
    const mesh = solid instanceof Solid ? solid.mesh() : solid
    const content = contentOf(mesh)
    let number = this.meshNumbers.get(content)
    if (number === undefined) {
      number = this.meshes.push(mesh) - 1
      this.boxes.push(boxAround(mesh.positions))
      this.meshNumbers.set(content, number)
    }
    this.meshNumbers.set(solid, number)
    return number
  }

  private materialNumber(name: MaterialName): number {
    const known = this.materials.indexOf(name)
    return known < 0 ? this.materials.push(name) - 1 : known
  }
}

function contentOf(mesh: Mesh): string {
  if (isLineSet(mesh)) return `lines ${mesh.polylines} ${Array.from(mesh.positions)}`
  return `${Array.from(mesh.positions)} ${Array.from(mesh.indices)}`
}
