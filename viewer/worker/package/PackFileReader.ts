import { JovMatrix4 } from '../../shared/JovMatrix4'
import type { QuaternionRecord, Vector3Record } from '../../shared/vectors'
import { InputStream } from '../InputStream'

export interface PackEntryType {
  entryClass: string
  entryType: string
  version: number
}

/** Types of the entries that are meshes. Others have had several names. */
export const OPEN_CTM = 'Kelvoran.CloudPlatform.OpenCTM'
export const LINES = 'Kelvoran.CloudPlatform.Lines'

/** The first byte of a transform, which says what follows. */
const Transform = {
  translation: 0,
  rotationTranslation: 1,
  scaleRotationTranslation: 2,
  affineMatrix: 3,
  identity: 4,
}

const NO_OFFSET: Vector3Record = { x: 0, y: 0, z: 0 }

/** A pack file: typed entries, found through the tables at its end. */
export class PackFileReader {
  readonly stream: InputStream
  readonly type: string
  readonly version: number
  readonly types: PackEntryType[] = []
  private readonly entryOffsets: Uint32Array
  /** Where the tables begin. */
  private readonly tables: readonly [types: number, entries: number]
  private entryStart = 0

  // Shared by all calls, so that reading a fragment allocates nothing.
  private readonly matrix = new JovMatrix4()
  private readonly vector = { x: 0, y: 0, z: 0 }
  private readonly quaternion = { x: 0, y: 0, z: 0, w: 1 }

  constructor(bytes: Uint8Array) {
    const stream = new InputStream(bytes)
    this.stream = stream
    this.type = stream.getString(stream.getInt32())
    this.version = stream.getInt32()

    stream.seek(stream.byteLength - 8)
    const tocOffset = stream.getUint32()
    const typesOffset = stream.getUint32()
    this.tables = [typesOffset, tocOffset]
    stream.seek(typesOffset)
    for (let left = this.readVarint(); left > 0; left--) {
      this.types.push({
        entryClass: this.readString(),
        entryType: this.readString(),
        version: this.readVarint(),
      })
    }

    stream.seek(tocOffset)
    const count = this.readVarint()
    stream.expect(count * 4)
    this.entryOffsets = new Uint32Array(count)
    for (let entry = 0; entry < count; entry++) this.entryOffsets[entry] = stream.getUint32()
    stream.seek(0)
  }

  getEntryCounts(): number {
    return this.entryOffsets.length
  }

  /** Goes to the entry's contents and answers their type; nothing when the pack has no such entry. */
  seekToEntry(index: number): PackEntryType | undefined {
    if (!(index >= 0 && index < this.entryOffsets.length)) return undefined
    return this.types[this.typeAt(this.entryOffsets[index])]
  }

  /** An entry that was read into a table is of another kind than its reader took it for. */
  endEntry(): void {
    const { entryStart, stream } = this
    if (this.tables.some((table) => entryStart < table && table < stream.offset)) {
      throw new Error('An entry runs into a table')
    }
  }

  private typeAt(offset: number): number {
    this.entryStart = offset
    this.stream.seek(offset)
    return this.stream.getUint32()
  }

  /** The table of types may name some that no entry has. */
  hasMeshes(): boolean {
    const isMesh = this.types.map(({ entryType }) => entryType === OPEN_CTM || entryType === LINES)
    return isMesh.includes(true) && this.entryOffsets.some((offset) => isMesh[this.typeAt(offset)])
  }

  readVarint(): number {
    return this.stream.getVarints()
  }

  readString(): string {
    return this.stream.getString(this.readVarint())
  }

  /** A pack's id is a text such as "7.pf"; the digits at its beginning count. */
  readPackId(): number {
    const { stream } = this
    const length = this.readVarint()
    stream.expect(length)
    const end = stream.offset + length
    let id = 0
    for (let at = stream.offset; at < end; at++) {
      const digit = stream.buffer[at] - 48
      if (digit < 0 || digit > 9) break
      id = id * 10 + digit
    }
    stream.seek(end)
    return id
  }

  readVector3f(): Vector3Record {
    const { stream } = this
    return { x: stream.getFloat32(), y: stream.getFloat32(), z: stream.getFloat32() }
  }

  /** Three doubles less the offset. The record is refilled by the next call. */
  readVector3d(globalOffset = NO_OFFSET): Vector3Record {
    const { stream, vector } = this
    vector.x = stream.getFloat64() - globalOffset.x
    vector.y = stream.getFloat64() - globalOffset.y
    vector.z = stream.getFloat64() - globalOffset.z
    return vector
  }

  /** The record is refilled by the next call. */
  readQuaternionf(): QuaternionRecord {
    const { stream, quaternion } = this
    quaternion.x = stream.getFloat32()
    quaternion.y = stream.getFloat32()
    quaternion.z = stream.getFloat32()
    quaternion.w = stream.getFloat32()
    return quaternion
  }

  readTransform(globalOffset?: Vector3Record): JovMatrix4 {
    return new JovMatrix4().copy(this.nextTransform(globalOffset))
  }

  /** Writes twelve floats: the columns of the 3x3 matrix, then the translation. */
  readCompactTransform(target: Float32Array, at: number, globalOffset?: Vector3Record): void {
    const { elements } = this.nextTransform(globalOffset)
    for (let column = 0; column < 4; column++) {
      target[at + column * 3] = elements[column * 4]
      target[at + column * 3 + 1] = elements[column * 4 + 1]
      target[at + column * 3 + 2] = elements[column * 4 + 2]
    }
  }

  /** The offset goes off in double precision, before the matrix rounds to single. */
  private nextTransform(globalOffset = NO_OFFSET): JovMatrix4 {
    const { stream, matrix } = this
    const code = stream.getUint8()
    switch (code) {
      case Transform.translation:
        return matrix.identity().setPosition(this.readVector3d(globalOffset))
      case Transform.rotationTranslation:
        matrix.makeRotationFromQuaternion(this.readQuaternionf())
        return matrix.setPosition(this.readVector3d(globalOffset))
      case Transform.scaleRotationTranslation: {
        const scale = stream.getFloat32()
        const rotation = this.readQuaternionf()
        return matrix.compose(this.readVector3d(globalOffset), rotation, { x: scale, y: scale, z: scale })
      }
      case Transform.affineMatrix:
        matrix.identity()
        for (let i = 0; i < 9; i++) matrix.elements[i + Math.trunc(i / 3)] = stream.getFloat32()
        return matrix.setPosition(this.readVector3d(globalOffset))
      case Transform.identity:
        return matrix.makeTranslation(0 - globalOffset.x, 0 - globalOffset.y, 0 - globalOffset.z)
      default:
        throw new Error(`Unknown transform ${code}`)
    }
  }

  /** The way from the root to a node, such as "12/7"; the root itself is the empty text. */
  readPathID(): string | undefined {
    const next = () => (this.version < 2 ? this.stream.getUint16() : this.readVarint())
    const count = next()
    if (count === 0) return undefined
    this.stream.expect(count)
    return Array.from({ length: count }, next).slice(1).join('/')
  }
}
