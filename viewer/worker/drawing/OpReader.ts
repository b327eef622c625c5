import type { InputStream } from '../InputStream'
import { type Field, PAYLOADS, Q2dDataType, SHORTEST } from './ops'

/** Page units in one unit of the file. */
export interface PageScale {
  x: number
  y: number
}

/** Page units, up to which single precision tells the corners of a letter well enough. */
const NEAR = 4096

/**
 * Reads one op after the other into the same few fields. All points of a drawing hang together, each is told from the
 * one before, so every point is read even when nobody wants it.
 */
export class OpReader {
  dataType = 0
  semanticType = 0
  /** What points count from, in page units: 0 unless the drawing begins far away. */
  readonly origin = { x: 0, y: 0 }
  /** The op's numbers. Points are in page units, two numbers each. */
  values = new Float64Array(4096)
  count = 0
  text = ''
  private x = 0
  private y = 0

  /** `mayLieAnywhere`: there is no paper around it. */
  constructor(
    private readonly scale: PageScale,
    private mayLieAnywhere = false,
  ) {}

  /** Answers false for an op that can't be read. Throws a RangeError where the bytes end too early. */
  read(stream: InputStream): boolean {
    this.dataType = stream.getVarints()
    this.semanticType = stream.getVarints()
    const payload = PAYLOADS[this.dataType]
    if (!payload) return false
    const { fields, countedBy } = payload
    const repeats = countedBy ? Math.ceil((stream.getVarints() >>> 0) / countedBy) : 1
    this.count = 0
    if (this.dataType === Q2dDataType.dt_string) {
      this.text = stream.getString(repeats)
      return true
    }
    for (const field of fields) this.readField(stream, field, repeats)
    return true
  }

  /** The numbers, to keep. */
  takeValues(): Float64Array {
    return this.values.slice(0, this.count)
  }

  private readField(stream: InputStream, field: Field, repeats: number): void {
    stream.expect(SHORTEST[field] * repeats)
    this.makeRoom(repeats * 2)
    const { values } = this
    const end = this.count + repeats
    switch (field) {
      case 'point':
        this.readPoints(stream, repeats)
        return
      case 'varint':
        while (this.count < end) values[this.count++] = stream.getVarints() >>> 0
        return
      case 'byte':
        while (this.count < end) values[this.count++] = stream.getUint8()
        return
      case 'int':
        while (this.count < end) values[this.count++] = stream.getUint32()
        return
      case 'float':
        while (this.count < end) values[this.count++] = stream.getFloat32()
        return
      case 'double':
        while (this.count < end) values[this.count++] = stream.getFloat64()
    }
  }

  private readPoints(stream: InputStream, points: number): void {
    const { values, scale, origin } = this
    for (let i = 0; i < points; i++) {
      this.x += signed(stream.getVarints())
      this.y += signed(stream.getVarints())
      if (this.mayLieAnywhere) this.beginAt(this.x * scale.x, this.y * scale.y)
      values[this.count++] = this.x * scale.x - origin.x
      values[this.count++] = this.y * scale.y - origin.y
    }
  }

  /** Single precision must hold the origin itself: it goes into matrices. */
  private beginAt(x: number, y: number): void {
    this.mayLieAnywhere = false
    if (Math.max(Math.abs(x), Math.abs(y)) <= NEAR) return
    this.origin.x = Math.fround(Math.round(x))
    this.origin.y = Math.fround(Math.round(y))
  }

  private makeRoom(more: number): void {
    if (this.count + more <= this.values.length) return
    const larger = new Float64Array(Math.max(this.values.length * 2, this.count + more))
    larger.set(this.values)
    this.values = larger
  }
}

/** The sign stands in the lowest bit: 4 is 2, and 5 is -2. */
function signed(varint: number): number {
  return varint & 1 ? -(varint >>> 1) : varint >>> 1
}
