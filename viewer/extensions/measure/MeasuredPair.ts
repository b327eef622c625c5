import type { Viewer3D } from '../../core/Viewer3D'
import { type Matrix4, Vector3 } from '../../foundation/three'
import { drawingOf } from '../../scene/DrawingData'
import type { Snap } from './BuildingSnaps'
import type { PairResult } from './marks'
import { type Pick, SNAP_FACE, type SnapGeometry, type SnapKind } from './snaps'
import { angleText, areaText, lengthText, type Writing } from './units'

/** By the number of the kind. */
const KIND_NAMES = ['Vertex', 'Edge', 'Face', 'Circular Arc', 'Curved Edge', 'Curved Face']

type DistanceName = 'xyz' | 'x' | 'y' | 'z'

/** All texts are ready to be shown. */
export interface Measurement {
  from?: string
  to?: string
  distance: string
  deltaX: string
  deltaY: string
  deltaZ: string
  angle: string
  unitType: string
  precision: number
}

/** What has been picked and measured, and how it reads. */
export abstract class MeasuredPair {
  protected first: Snap | null = null
  protected second: Snap | null = null
  protected units = ''
  protected precision = 3
  /** In the model's unit. */
  private distances: Record<DistanceName, number> | null = null
  private angle = 0

  constructor(protected readonly viewer: Viewer3D) {}

  /** They read differently from now on. */
  protected abstract figuresChanged(): void

  protected keepResult(result: PairResult): void {
    this.forgetResult()
    if ('angle' in result) this.angle = result.angle
    else this.distances = distancesOf(...this.inModel(...result.ends))
  }

  protected forgetResult(): void {
    this.distances = null
    this.angle = 0
  }

  getUnits(): string {
    return this.units
  }

  setUnits(units: string): void {
    if (units === this.units) return
    this.units = units
    this.figuresChanged()
  }

  getPrecision(): number {
    return this.precision
  }

  setPrecision(precision: number): void {
    if (precision === this.precision) return
    this.precision = precision
    this.figuresChanged()
  }

  /** Nothing without a model. */
  getDistance(name: DistanceName): string {
    return this.viewer.engine.model ? this.lengthText(this.distances?.[name] ?? 0) : ''
  }

  getAngle(): string {
    return angleText(this.angle, this.precision)
  }

  /** Null while nothing has been measured. */
  getResultKind(): 'distance' | 'angle' | null {
    if (!this.second) return null
    return this.distances ? 'distance' : 'angle'
  }

  /** A distance between two walls has no parts that would tell anything. */
  isBetweenFaces(): boolean {
    return this.first?.kind === SNAP_FACE && this.second?.kind === SNAP_FACE
  }

  /** There is no height on a sheet. */
  isOnSheet(): boolean {
    return this.placement !== undefined
  }

  /** Unit and precision that are given stay. */
  getMeasurement(unitType?: string, precision?: number): Measurement {
    if (unitType) this.units = unitType
    if (precision) this.precision = precision
    return {
      from: this.first ? KIND_NAMES[this.first.kind] : undefined,
      to: this.second ? KIND_NAMES[this.second.kind] : undefined,
      distance: this.getDistance('xyz'),
      deltaX: this.getDistance('x'),
      deltaY: this.getDistance('y'),
      deltaZ: this.getDistance('z'),
      angle: this.getAngle(),
      unitType: this.units,
      precision: this.precision,
    }
  }

  getFirstGeometry(): { type: SnapKind | null; geometry: Pick['geometry'] | null } {
    return { type: this.first?.kind ?? null, geometry: this.first?.geometry ?? null }
  }

  getSecondGeometry(): { type: SnapKind | null; geometry: Pick['geometry'] | null } {
    return { type: this.second?.kind ?? null, geometry: this.second?.geometry ?? null }
  }

  getEdgeLength({ vertices }: SnapGeometry): string {
    let length = 0
    for (let i = 0; i + 1 < vertices.length; i += 2)
      length += this.lengthBetween(vertices[i], vertices[i + 1])
    return this.lengthText(length)
  }

  getFaceArea({ vertices }: SnapGeometry): string {
    const side = new Vector3()
    const other = new Vector3()
    let area = 0
    for (let i = 0; i + 2 < vertices.length; i += 3) {
      side.subVectors(vertices[i + 1], vertices[i])
      area += side.cross(other.subVectors(vertices[i + 2], vertices[i])).length() / 2
    }
    return areaText(area, this.writing)
  }

  getCircularArcRadius({ radius, center, vertices }: SnapGeometry): string | undefined {
    return radius && center ? this.lengthText(this.lengthBetween(center, vertices[0])) : undefined
  }

  /** A drawing is measured in the scale of the part that holds the first pick. */
  protected lengthBetween(from: Vector3, to: Vector3): number {
    return distancesOf(...this.inModel(from, to)).xyz
  }

  /** Of the sheet on which both picks lie. */
  protected get placement(): Matrix4 | undefined {
    const { sheet } = this
    return sheet && drawingOf(sheet.model).placement
  }

  /** The first pick, unless one of them belongs to a building: then the sheet's own scale says nothing. */
  private get sheet(): Snap | undefined {
    const { first, second } = this
    const isOnSheet = first?.viewport !== undefined && (!second || second.model === first.model)
    return isOnSheet ? first : undefined
  }

  private inModel(from: Vector3, to: Vector3): [Vector3, Vector3] {
    const { placement } = this
    const { model, viewport } = this.sheet ?? {}
    if (!model || viewport === undefined || !placement) return [from, to]
    const points: [Vector3, Vector3] = [from.clone(), to.clone()]
    // Wherever the sheet lies, and however large, its scale counts on the paper.
    const toPaper = placement.clone().invert()
    for (const point of points) point.applyMatrix4(toPaper)
    model.pageToModel(...points, viewport)
    return points
  }

  protected lengthText(length: number): string {
    return lengthText(length, this.writing)
  }

  private get writing(): Writing {
    const { first, second } = this
    const inSpace = [first, second].find((pick) => pick && pick.viewport === undefined)
    const model = (this.sheet ?? inSpace)?.model ?? this.viewer.engine.model
    return { modelUnit: model?.getUnitString() ?? '', unit: this.units, precision: this.precision }
  }
}

function distancesOf(from: Vector3, to: Vector3): Record<DistanceName, number> {
  const { x, y, z } = from.clone().sub(to)
  return { xyz: from.distanceTo(to), x: Math.abs(x), y: Math.abs(y), z: Math.abs(z) }
}
