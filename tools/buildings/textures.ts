/*
 * Draws the textures by formula and packs them as PNG files, without any image as a source.
 * drawTexture samples a pattern for each pixel and hands the rows to writePng; averageColor
 * samples the same pattern more coarsely for a single colour. The patterns get their variation
 * from noise and random, which depend on nothing but their arguments, so a texture comes out the
 * same each time.
 */
import { deflate } from 'pako'
import { ByteWriter } from '../modelFiles/ByteWriter'
import { crc32 } from '../modelFiles/zip'

type Rgb = readonly [number, number, number]

const SIZE = 256

/** Each draws one tile that repeats without a seam; u and v run from 0 to 1, v upwards. */
const PATTERNS: Record<string, (u: number, v: number) => Rgb> = {
  'brick.png': (u, v) => {
    const row = Math.floor(v * 8)
    // Odd rows shift by half a brick. The remainder brings a brick cut by the border back to one
    // number and so to one tone: in row 1, u 0.95 gives 0.3 and u 0.05 gives 0.7, both brick 0.
    const along = (u * 4 + (row % 2) / 2) % 4
    const [s, t] = [along % 1, (v * 8) % 1]
    if (s < 0.05 || t < 0.15) return grey(0.74 + 0.05 * noise(u, v, 64))
    const tone = 0.8 + 0.25 * random(Math.floor(along), row) + 0.12 * noise(u, v, 48)
    return [0.62 * tone, 0.31 * tone, 0.23 * tone]
  },
  'roofTiles.png': (u, v) => {
    const row = Math.floor(v * 4)
    const along = (u * 6 + (row % 2) / 2) % 6
    const [s, t] = [along % 1, (v * 4) % 1]
    // Brightest along the middle of a tile and darker at its sides, which makes it look curved.
    const round = 0.72 + 0.28 * Math.sin(Math.PI * s)
    const lip = t < 0.1 ? 0.55 : 1
    const tone = round * lip * (0.88 + 0.2 * random(Math.floor(along), row) + 0.06 * noise(u, v, 32))
    return [0.66 * tone, 0.34 * tone, 0.25 * tone]
  },
  'wood.png': (u, v) => {
    const plank = Math.floor(v * 8)
    const end = (u + random(plank, 7)) % 1
    if ((v * 8) % 1 < 0.04 || end < 0.004) return [0.36, 0.25, 0.16]
    // Few cells along u and many along v stretch the noise into grain along the plank. The weights
    // add up to 1, so grain stays between 0 and 1.
    const grain = noise(u, v, 4, 96) * 0.6 + noise(u, v, 8, 200) * 0.4
    const tone = 0.86 + 0.16 * random(plank, 3) + 0.16 * (grain - 0.5)
    return [0.76 * tone, 0.56 * tone, 0.37 * tone]
  },
  'paving.png': (u, v) => {
    const row = Math.floor(v * 4)
    const along = (u * 2 + (row % 2) / 2) % 2
    // Both joints are 0.006 of the tile wide: 0.012 of a half and 0.024 of a quarter.
    if (along % 1 < 0.012 || (v * 4) % 1 < 0.024) return grey(0.48)
    return grey(0.7 + 0.07 * random(Math.floor(along), row) + 0.06 * noise(u, v, 64), 0.97)
  },
  'grass.png': (u, v) => {
    const tone = 0.72 + 0.25 * noise(u, v, 8) + 0.3 * (noise(u, v, 96) - 0.5)
    return [0.46 * tone, 0.6 * tone, 0.29 * tone]
  },
}

export function drawTexture(name: string): Uint8Array {
  const pattern = PATTERNS[name]
  // One byte more for each row, left at 0, is the filter byte that writePng expects.
  const rows = new Uint8Array(SIZE * (1 + 3 * SIZE))
  for (let y = 0; y < SIZE; y++) {
    for (let x = 0; x < SIZE; x++) {
      // Samples the middle of a pixel. PNG rows run from the top down while v points up, hence the
      // 1 -.
      const color = pattern((x + 0.5) / SIZE, 1 - (y + 0.5) / SIZE)
      // Steps of four look the same and make the file half as large.
      const at = y * (1 + 3 * SIZE) + 1 + 3 * x
      color.forEach((value, i) => {
        // 0.48 becomes 30 * 4 = 120. Without the limit a value above 1 could pass 255 and wrap
        // round to a dark one.
        rows[at + i] = Math.min(252, Math.round(value * 63) * 4)
      })
    }
  }
  return writePng(rows)
}

/** What a texture looks like from afar. */
export function averageColor(name: string): Rgb {
  // 64 by 64 samples at the middle of their cells, averaged before any rounding to bytes.
  const steps = Array.from({ length: 64 }, (_, i) => (i + 0.5) / 64)
  const colors = steps.flatMap((u) => steps.map((v) => PATTERNS[name](u, v)))
  const average = (channel: number) => colors.reduce((sum, color) => sum + color[channel], 0) / colors.length
  return [average(0), average(1), average(2)]
}

/** Takes rows of red, green and blue, each row behind a 0 that says "not filtered". */
function writePng(rows: Uint8Array): Uint8Array {
  const out = new ByteWriter().data(Uint8Array.of(0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a))
  const chunk = (name: string, content: Uint8Array) => {
    // The checksum covers name and content, but the length counts the content alone.
    const body = new ByteWriter().ascii(name).data(content).finish()
    bigEndian(out, content.length)
    out.data(body)
    bigEndian(out, crc32(body))
  }
  const header = new ByteWriter()
  bigEndian(header, SIZE)
  bigEndian(header, SIZE)
  // Eight bits a channel and colour type 2, plain RGB, which must agree with the three bytes a
  // pixel in drawTexture.
  chunk('IHDR', header.data(Uint8Array.of(8, 2, 0, 0, 0)).finish())
  chunk('IDAT', deflate(rows, { level: 9 }))
  chunk('IEND', new Uint8Array())
  return out.finish()
}

function bigEndian(out: ByteWriter, value: number): void {
  // Uint8Array.of keeps the lowest eight bits of each number, so no masks are needed.
  out.data(Uint8Array.of(value >>> 24, value >>> 16, value >>> 8, value))
}

function grey(tone: number, warmth = 1): Rgb {
  return [tone, tone * 0.99, tone * warmth * 0.97]
}

/** Smooth noise from 0 to 1 with the given number of cells across the tile, so that its borders meet. */
function noise(u: number, v: number, across: number, up = across): number {
  const [x, y] = [u * across, v * up]
  const [i, j] = [Math.floor(x), Math.floor(y)]
  const [s, t] = [x - i, y - j].map((f) => f * f * (3 - 2 * f))
  // The remainder makes the last cell lead back to the first. It needs whole numbers of cells, or
  // the borders would no longer meet.
  const at = (a: number, b: number) => random(a % across, b % up)
  const low = at(i, j) * (1 - s) + at(i + 1, j) * s
  const high = at(i, j + 1) * (1 - s) + at(i + 1, j + 1) * s
  return low * (1 - t) + high * t
}

/** The same number from 0 to 1 for the same place, on every machine. */
export function random(i: number, j = 0): number {
  // Adding 1 keeps place (0, 0) from giving a hash of 0, which the later steps would leave at 0.
  // Math.imul multiplies in exact 32-bit integers, where ordinary products would lose their low
  // bits.
  let hash = Math.imul(i + 1, 0x9e3779b1) ^ Math.imul(j + 1, 0x85ebca6b)
  hash = Math.imul(hash ^ (hash >>> 15), 0x2c1b3c6d)
  hash = Math.imul(hash ^ (hash >>> 12), 0x297a2d39)
  // The shift by 0 makes the hash unsigned, so the result is at least 0 and below 1.
  return ((hash ^ (hash >>> 15)) >>> 0) / 2 ** 32
}
