import { Inflate } from 'pako'
import { InputStream } from '../InputStream'
import { crc32 } from './crc32'

const END_OF_DIRECTORY = 0x06054b50
const DIRECTORY_ENTRY = 0x02014b50
const LOCAL_HEADER = 0x04034b50
const END_LENGTH = 22
const LONGEST_COMMENT = 0xffff

const STORED = 0
const DEFLATED = 8
const ENCRYPTED = 1
/** Deflate can't shrink data further than this. */
const HIGHEST_RATIO = 1032

interface ZipEntry {
  flags: number
  method: number
  crc: number
  compressedSize: number
  size: number
  /** Where its local header begins. */
  offset: number
}

/** A zip archive in memory. Files are unpacked when they are asked for, and checked against their CRC. */
export class ZipArchive {
  private readonly stream: InputStream
  private readonly entries = new Map<string, ZipEntry>()

  constructor(bytes: Uint8Array) {
    const stream = new InputStream(bytes)
    this.stream = stream
    stream.seek(findEnd(stream) + 10)
    const count = stream.getUint16()
    stream.getUint32() // the directory's length
    stream.seek(stream.getUint32())
    for (let left = count; left > 0; left--) this.readDirectoryEntry()
  }

  /** The file's contents; throws when there is none of this name, or it is damaged. */
  read(name: string): Uint8Array {
    const entry = this.entries.get(name)
    if (!entry) throw new Error(`The archive has no ${name}`)
    if (entry.flags & ENCRYPTED) throw new Error(`${name} is encrypted`)
    const packed = this.packedBytes(entry)
    const bytes = entry.method === STORED ? packed : inflated(packed, entry)
    if (bytes.length !== entry.size || crc32(bytes) !== entry.crc) throw new Error(`${name} is damaged`)
    return bytes
  }

  private readDirectoryEntry(): void {
    const { stream } = this
    if (stream.getUint32() !== DIRECTORY_ENTRY) throw new Error('The archive has no directory')
    stream.getUint32() // versions
    const flags = stream.getUint16()
    const method = stream.getUint16()
    stream.getUint32() // time and date
    const crc = stream.getUint32()
    const compressedSize = stream.getUint32()
    const size = stream.getUint32()
    const nameLength = stream.getUint16()
    const restLength = stream.getUint16() + stream.getUint16()
    stream.getBytes(8) // disk and attributes
    const offset = stream.getUint32()
    this.entries.set(stream.getString(nameLength), { flags, method, crc, compressedSize, size, offset })
    stream.getBytes(restLength)
  }

  private packedBytes({ offset, compressedSize }: ZipEntry): Uint8Array {
    const { stream } = this
    stream.seek(offset)
    if (stream.getUint32() !== LOCAL_HEADER) throw new Error('The archive is damaged')
    stream.getBytes(22)
    stream.getBytes(stream.getUint16() + stream.getUint16())
    return stream.getBytes(compressedSize)
  }
}

/** The record that ends the archive; only a comment can follow it. */
function findEnd(stream: InputStream): number {
  const last = stream.byteLength - END_LENGTH
  for (let at = last; at >= Math.max(last - LONGEST_COMMENT, 0); at--) {
    stream.seek(at)
    if (stream.getUint32() === END_OF_DIRECTORY) return at
  }
  throw new Error('Not a zip archive')
}

function inflated(packed: Uint8Array, { method, size }: ZipEntry): Uint8Array {
  if (method !== DEFLATED) throw new Error(`Unknown compression ${method}`)
  if (size > packed.length * HIGHEST_RATIO) throw new Error('The stated size is wrong')
  // With room for one byte more than there should be, everything comes in a single piece.
  const inflater = new Inflate({ raw: true, chunkSize: size + 1 })
  let bytes: Uint8Array = new Uint8Array()
  inflater.onData = (piece) => {
    if (bytes.length > 0) throw new Error('The stated size is wrong')
    bytes = piece
  }
  if (!inflater.push(packed, true)) throw new Error(`Can't inflate: ${inflater.msg}`)
  return bytes
}
