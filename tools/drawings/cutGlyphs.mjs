import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { ShapeUtils, Vector2 } from 'three'

/**
 * Adds characters to the table of those that drawings can write, `glyphs.json`. The font is large and needed for
 * nothing else, so it comes and goes by hand:
 *
 *     npm install --no-save opentype.js@1.3.4 @fontsource/noto-sans-sc@5.3.1
 *     node tools/drawings/cutGlyphs.mjs 会议室
 *     npm install
 */

const TABLE = new URL('glyphs.json', import.meta.url)
const FONT = new URL('../../node_modules/@fontsource/noto-sans-sc/', import.meta.url)
/** How far a straight piece may leave its curve, in thousandths of the font size. */
const TOLERANCE = 5

const { default: opentype } = await import('opentype.js')
const fonts = openFonts()
const glyphs = new Map(Object.entries(JSON.parse(readFileSync(TABLE, 'utf8'))))
for (const character of process.argv.slice(2).join('')) glyphs.set(character, cut(character))
const sorted = [...glyphs].sort(([a], [b]) => a.codePointAt(0) - b.codePointAt(0))
writeFileSync(TABLE, `${JSON.stringify(Object.fromEntries(sorted), null, 2)}\n`)
writeFileSync(new URL('glyphs.LICENSE', import.meta.url), readFileSync(new URL('LICENSE', FONT)))

/** Each file of the package has some of the characters. */
function openFonts() {
  const folder = new URL('files/', FONT)
  return readdirSync(folder)
    .filter((name) => name.endsWith('-400-normal.woff'))
    .flatMap((name) => {
      const { buffer, byteOffset, length } = readFileSync(new URL(name, folder))
      try {
        return [opentype.parse(buffer.slice(byteOffset, byteOffset + length))]
      } catch (error) {
        console.warn(`${name} cannot be read: ${error.message}`)
        return []
      }
    })
}

/** "advance|x y x y …|a b c a b c …": the corners in thousandths of the font size, and three of them a triangle. */
function cut(character) {
  const font = fonts.find((font) => font.charToGlyphIndex(character) > 0)
  if (!font) throw new Error(`No font has the character "${character}"`)
  const { advanceWidth, path } = font.charToGlyph(character)
  const scale = 1000 / font.unitsPerEm
  const rings = ringsOf(path.commands, scale)
  // Outlines run clockwise, holes the other way.
  const isHole = (ring) => ShapeUtils.area(ring) > 0
  const shapes = rings.filter((ring) => !isHole(ring)).map((outline) => ({ outline, holes: [] }))
  for (const hole of rings.filter(isHole)) {
    const around = shapes.filter(({ outline }) => contains(outline, hole[0]))
    around.sort((a, b) => Math.abs(ShapeUtils.area(a.outline)) - Math.abs(ShapeUtils.area(b.outline)))
    around[0]?.holes.push(hole)
  }
  const corners = []
  const triangles = []
  for (const { outline, holes } of shapes) {
    const first = corners.length
    for (const indices of ShapeUtils.triangulateShape(outline, holes))
      triangles.push(...indices.map((index) => first + index))
    corners.push(...[outline, ...holes].flat())
  }
  const places = corners.flatMap(({ x, y }) => [x, y])
  return [Math.round(advanceWidth * scale), places.join(' '), triangles.join(' ')].join('|')
}

function ringsOf(commands, scale) {
  const rings = []
  let at = { x: 0, y: 0 }
  for (const { type, x, y, x1 = x, y1 = y } of commands) {
    if (type === 'M') rings.push([])
    if (type === 'Z') continue
    if (type === 'C') throw new Error('Curves of this kind are not expected')
    const bend = type === 'Q' ? Math.hypot(at.x - 2 * x1 + x, at.y - 2 * y1 + y) * scale : 0
    const steps = Math.max(1, Math.ceil(Math.sqrt(bend / 4 / TOLERANCE)))
    for (let i = 1; i <= steps; i++) {
      const [t, rest] = [i / steps, 1 - i / steps]
      const on = (from, control, to) => (rest * rest * from + 2 * rest * t * control + t * t * to) * scale
      rings.at(-1).push(new Vector2(on(at.x, x1, x), on(at.y, y1, y)).round())
    }
    at = { x, y }
  }
  return rings.map(withoutStraightCorners).filter((ring) => ring.length > 2)
}

function withoutStraightCorners(ring) {
  const distinct = ring.filter((corner, i) => !corner.equals(ring.at(i - 1)))
  return distinct.filter((corner, i) => {
    const [before, after] = [distinct.at(i - 1), distinct[(i + 1) % distinct.length]]
    const twice = Math.abs(corner.clone().sub(before).cross(after.clone().sub(before)))
    return twice > before.distanceTo(after)
  })
}

/** Even number of crossings to the right: outside. */
function contains(ring, { x, y }) {
  const crossings = ring.filter((a, i) => {
    const b = ring.at(i - 1)
    return a.y > y !== b.y > y && x < a.x + ((y - a.y) / (b.y - a.y)) * (b.x - a.x)
  })
  return crossings.length % 2 === 1
}
