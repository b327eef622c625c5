import type { Flat } from '../buildings/Solid'
import table from './glyphs.json'

export interface Lettering {
  /** Of a Chinese character, in millimetres. */
  size: number
  /** Where the given place lies on the text's line, "left" when absent; "centre" is half a letter above it. */
  align?: 'left' | 'middle' | 'right' | 'centre'
  /** Radians. */
  turn?: number
}

/** The triangles of one character. */
export interface Glyph {
  places: Flat[]
  triangles: number[]
}

interface Cut extends Glyph {
  advance: number
}

const SHARES = { left: 0, middle: 0.5, right: 1, centre: 0.5 }
/** In thousandths of the size. */
const HALF_LETTER = 370

const cuts = new Map<string, Cut>()

/** The characters of a text on a line through the given place. */
export function letters(text: string, [x, y]: Flat, { size, align, turn = 0 }: Lettering): Glyph[] {
  const scale = size / 1000
  const [cos, sin] = [scale * Math.cos(turn), scale * Math.sin(turn)]
  let from = -SHARES[align ?? 'left'] * widthOf(text)
  const low = align === 'centre' ? -HALF_LETTER : 0
  return [...text].flatMap((character) => {
    const { advance, places, triangles } = cutOf(character)
    const start = from
    from += advance
    if (triangles.length === 0) return []
    const moved = places.map(([u, v]): Flat => {
      const [along, up] = [start + u, low + v]
      return [x + along * cos - up * sin, y + along * sin + up * cos]
    })
    return [{ places: moved, triangles }]
  })
}

/** In thousandths of the size. */
function widthOf(text: string): number {
  return [...text].reduce((sum, character) => sum + cutOf(character).advance, 0)
}

function cutOf(character: string): Cut {
  const known = cuts.get(character)
  if (known) return known
  const cut = (table as Record<string, string | undefined>)[character]
  if (cut === undefined) throw new Error(`cutGlyphs.mjs has to add "${character}" first`)
  const [advance, corners, triangles] = cut.split('|')
  const numbers = numbersIn(corners)
  const places = Array.from(
    { length: numbers.length / 2 },
    (_, i): Flat => [numbers[2 * i], numbers[2 * i + 1]],
  )
  const result = { advance: Number(advance), places, triangles: numbersIn(triangles) }
  cuts.set(character, result)
  return result
}

function numbersIn(text: string): number[] {
  return text === '' ? [] : text.split(' ').map(Number)
}
