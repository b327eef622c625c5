import type { Piece, Storey } from '../buildings/Building'
import { KINDS, type KindName, length, text } from '../buildings/kinds'
import { type Flat, Solid } from '../buildings/Solid'
import type { Mesh } from '../modelFiles/meshes'
import type { DescribedObject } from '../modelFiles/properties'
import { aboutZ, type Box, boxAround, type Transform, transformBox, unite } from '../modelFiles/transforms'

/** Something that stands on the floor. */
export interface Element {
  kind: KindName
  /** Its number among the objects of the drawing. */
  object: number
  pieces: readonly Piece[]
  at: Flat
  /** Metres above the floor. */
  up: number
  /** Radians. */
  angle: number
}

/** Takes the place of a building's storey, and keeps what a drawing shows of it. */
export class FloorRecord implements Storey {
  readonly node = 0
  readonly elements: Element[] = []

  constructor(
    private readonly kinds: ReadonlySet<KindName>,
    private readonly objects: DescribedObject[],
  ) {}

  add(kind: KindName, pieces: readonly Piece[], x = 0, y = 0, angle = 0, up = 0): number {
    if (!this.kinds.has(kind)) return 0
    const { name, material } = KINDS[kind]
    const [x0, y0, z0, x1, y1, z1] = boxOf(pieces)
    const object = this.objects.push({
      name: `${name} [${this.objects.length + 1}]`,
      properties: [
        text('材质 Material', material),
        length('长度 Length', x1 - x0),
        length('宽度 Width', y1 - y0),
        length('高度 Height', z1 - z0),
      ],
    })
    this.elements.push({ kind, object, pieces, at: [x, y], up, angle })
    return object
  }
}

/** In the element's own directions. */
export function boxOf(pieces: readonly Piece[]): Box {
  return pieces
    .map((piece) => transformBox(boxAround(meshOf(piece).positions), piece.place ?? {}))
    .reduce(unite)
}

export function meshOf({ solid }: Piece): Mesh {
  return solid instanceof Solid ? solid.mesh() : solid
}

/** Above the floor. */
export function standOf({ at, up, angle }: Element): Transform {
  return { at: [...at, up], turn: aboutZ(angle) }
}

/** Where a place of the element lies on the floor. */
export function onFloor({ at, angle }: Element, [u, v]: Flat): Flat {
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  return [at[0] + u * cos - v * sin, at[1] + u * sin + v * cos]
}
