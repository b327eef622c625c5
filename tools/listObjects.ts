import { readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { gunzipSync, inflateRawSync } from 'node:zlib'

/** Prints the object tree of a model package: `npx tsx tools/listObjects.ts data/models/house.vkt [word]`. */

const [file, word = ''] = process.argv.slice(2)
if (!file) {
  console.error('Name a package, and a word if you look for something: listObjects.ts house.vkt 墙')
  process.exit(1)
}

// Whoever reads may stop early, as `head` does.
process.stdout.on('error', () => process.exit())

type Value = string | number | boolean | null

const archive = readFileSync(file)
const manifest: { assets: { type: string; URI: string }[] } = JSON.parse(entry('manifest.json').toString())
const attributes = propertyFile<[name: string, category: string][]>('PropertyAttributes')
const values = propertyFile<Value[]>('PropertyValues')
const pairs = propertyFile<number[]>('PropertyAVs')
const offsets = propertyFile<number[]>('PropertyOffsets')
const parts = countFragments(entry('FragmentList.pack'))

for (let dbId = 1; dbId < offsets.length; dbId++) {
  const children = valuesOf(dbId, '__child__').length
  if (children > 0 && valuesOf(dbId, '__parent__').length === 0) print(dbId, '')
}

function print(dbId: number, indent: string): void {
  const name = String(valuesOf(dbId, '__name__')[0])
  const children = valuesOf(dbId, '__child__') as number[]
  const count = children.length > 0 ? `${children.length} objects` : `${parts.get(dbId) ?? 0} parts`
  if (children.length > 0 || name.includes(word)) console.log(`${indent}${name} · ${count}`)
  for (const child of children) print(child, `${indent}  `)
}

function valuesOf(dbId: number, category: string): Value[] {
  const found: Value[] = []
  const end = offsets[dbId + 1] ?? pairs.length / 2
  for (let pair = offsets[dbId]; pair < end; pair++) {
    if (attributes[pairs[2 * pair]][1] === category) found.push(values[pairs[2 * pair + 1]])
  }
  return found
}

function propertyFile<T>(kind: string): T {
  const asset = manifest.assets.find(({ type }) => type.endsWith(`.${kind}`))
  if (!asset) throw new Error(`${file} names no ${kind}`)
  return JSON.parse(gunzipSync(readFileSync(join(dirname(file), asset.URI))).toString())
}

/** An entry of the archive, found through its directory. */
function entry(name: string): Buffer {
  const end = archive.lastIndexOf('PK\x05\x06')
  let at = archive.readUInt32LE(end + 16)
  while (archive.readUInt32LE(at) === 0x02014b50) {
    const [nameLength, extra, comment] = [28, 30, 32].map((field) => archive.readUInt16LE(at + field))
    if (archive.toString('utf8', at + 46, at + 46 + nameLength) === name) {
      const header = archive.readUInt32LE(at + 42)
      const data = header + 30 + archive.readUInt16LE(header + 26) + archive.readUInt16LE(header + 28)
      const bytes = archive.subarray(data, data + archive.readUInt32LE(at + 20))
      return archive.readUInt16LE(at + 10) === 8 ? inflateRawSync(bytes) : bytes
    }
    at += 46 + nameLength + extra + comment
  }
  throw new Error(`${file} holds no ${name}`)
}

/** Fragments of each object, from a list whose entries have version 5. */
function countFragments(list: Buffer): Map<number, number> {
  const counts = new Map<number, number>()
  let at = list.readUInt32LE(list.length - 8)
  const varint = () => {
    let value = 0
    for (let shift = 0; ; shift += 7) {
      const byte = list[at++]
      value |= (byte & 0x7f) << shift
      if (byte < 0x80) return value
    }
  }
  const length = varint()
  const table = at
  for (let i = 0; i < length; i++) {
    // Behind the type and the flags stand material and mesh.
    at = list.readUInt32LE(table + 4 * i) + 5
    varint()
    varint()
    const transform = list[at]
    at += 1 + [24, 40, 44, 60, 0][transform] + 24
    const dbId = varint()
    counts.set(dbId, (counts.get(dbId) ?? 0) + 1)
  }
  return counts
}
