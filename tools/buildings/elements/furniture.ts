/*
 * Builds furniture as lists of pieces, each a solid with its material, standing on z = 0 and
 * measured in metres. Several pieces get their legs from one helper, which returns a new solid
 * that the caller may extend with rods or bars of the same metal. Sizes come from the arguments,
 * while board thicknesses and gaps are fixed, so very small sizes can turn a box inside out. Only
 * the bookcase draws random numbers, and it derives them from its seed and the position of each
 * book.
 */
import type { Piece } from '../Building'
import type { MaterialName } from '../materials'
import { path, Solid } from '../Solid'
import { random } from '../textures'

/** All furniture stands around the origin with its back towards y and its front towards -y. */

function legs(width: number, depth: number, height: number, radius = 0.02): Solid {
  // Width and depth are measured between the axes of the legs, so the outer faces stand one radius
  // further out.
  const solid = new Solid()
  for (const x of [-width / 2, width / 2]) {
    for (const y of [-depth / 2, depth / 2]) solid.cylinder([x, y, 0], radius, height, 8)
  }
  return solid
}

export function table(width: number, depth: number, height = 0.74, top: MaterialName = 'oak'): Piece[] {
  // The top is 4 cm thick and the legs end at its underside: 0.7 for the default height. Their
  // axes stand 7 cm inside the edges.
  const board = new Solid().softBox(
    [-width / 2, -depth / 2, height - 0.04],
    [width / 2, depth / 2, height],
    0.01,
  )
  return [
    { material: top, solid: board },
    { material: 'darkMetal', solid: legs(width - 0.14, depth - 0.14, height - 0.04) },
  ]
}

export function ovalTable(width: number, depth: number, height = 0.74): Piece[] {
  // A disc of diameter 1 stretched by width and depth, so the arguments are the full size of the
  // oval: at a width of 2, x = 0.5 becomes 1.
  const board = new Solid()
    .cylinder([0, 0, height - 0.04], 0.5, 0.04, 40)
    .bend(([x, y, z]) => [x * width, y * depth, z])
  return [
    { material: 'oak', solid: board },
    { material: 'darkMetal', solid: legs(width * 0.5, depth * 0.5, height - 0.04) },
  ]
}

export function chair(seat: MaterialName = 'oak'): Piece[] {
  const frame = legs(0.38, 0.38, 0.44, 0.015)
  // The rods continue the two back legs and lean from y = 0.19 to 0.25.
  for (const x of [-0.19, 0.19]) {
    frame.rod(path(x, 0.19, 0.44, x, 0.25, 0.84), 0.013)
  }
  // The backrest is modelled around its own origin and then moved. Its y of 0.235 is where the
  // leaning rods pass its middle at z = 0.74: 0.19 + 0.75 * 0.06.
  const shell = new Solid()
    .softBox([-0.22, -0.22, 0.43], [0.22, 0.21, 0.47], 0.015)
    .add(new Solid().softBox([-0.2, -0.015, 0], [0.2, 0.015, 0.2], 0.012), [0, 0.235, 0.64])
  return [
    { material: 'darkMetal', solid: frame },
    { material: seat, solid: shell },
  ]
}

export function stool(): Piece[] {
  const seat = new Solid().cylinder([0, 0, 0.64], 0.17, 0.05, 20)
  // The bars join the legs at front and back only; they enclose the leg axes at y = 0.13.
  const ring = new Solid()
    .box([-0.14, -0.14, 0.24], [0.14, -0.125, 0.26])
    .box([-0.14, 0.125, 0.24], [0.14, 0.14, 0.26])
  return [
    { material: 'oak', solid: seat },
    { material: 'darkMetal', solid: legs(0.26, 0.26, 0.64, 0.012).add(ring) },
  ]
}

export function officeChair(fabric: MaterialName): Piece[] {
  const base = new Solid().cylinder([0, 0, 0.07], 0.03, 0.38, 10)
  for (let i = 0; i < 5; i++) {
    // Five feet, 72 degrees apart, since 2 * PI / 5 is PI / 2.5. The castors have their centres
    // one radius above the floor, so they just touch it.
    const [x, y] = [0.3 * Math.cos((i * Math.PI) / 2.5), 0.3 * Math.sin((i * Math.PI) / 2.5)]
    base.rod(path(0, 0, 0.1, x, y, 0.07), 0.018, 6).ball([x, y, 0.035], 0.035, 6)
  }
  // Carries the backrest: runs back below the seat, then up behind the cushion.
  base.rod(path(0, 0.1, 0.43, 0, 0.3, 0.45, 0, 0.31, 0.7), 0.018, 6)
  const cushions = new Solid()
    .softBox([-0.25, -0.26, 0.44], [0.25, 0.22, 0.52], 0.035)
    .softBox([-0.23, 0.24, 0.6], [0.23, 0.3, 1.12], 0.028)
  return [
    { material: 'plastic', solid: base },
    { material: fabric, solid: cushions },
  ]
}

export function sofa(width: number, fabric: MaterialName = 'greyFabric'): Piece[] {
  const [half, arm] = [width / 2, 0.18]
  const body = new Solid()
    .softBox([-half, -0.42, 0.1], [half, 0.45, 0.3], 0.03)
    .softBox([-half, 0.25, 0.12], [half, 0.47, 0.78], 0.06)
    .softBox([-half, -0.42, 0.12], [arm - half, 0.4, 0.6], 0.06)
    .softBox([half - arm, -0.42, 0.12], [half, 0.4, 0.6], 0.06)
  // Seats are about 75 cm wide and fill the space between the arms. A width of 2 leaves 1.64,
  // which gives 2 seats of 0.82. The minimum of one avoids a division by zero on narrow sofas.
  const seats = Math.max(1, Math.round((width - 2 * arm) / 0.75))
  const seatWidth = (width - 2 * arm) / seats
  for (let i = 0; i < seats; i++) {
    const x = arm - half + i * seatWidth
    body
      .softBox([x + 0.01, -0.44, 0.29], [x + seatWidth - 0.01, 0.24, 0.46], 0.05)
      .softBox([x + 0.02, 0.1, 0.46], [x + seatWidth - 0.02, 0.28, 0.84], 0.06)
  }
  return [
    { material: fabric, solid: body },
    { material: 'walnut', solid: legs(width - 0.2, 0.7, 0.1, 0.02) },
  ]
}

export function bed(width: number, cover: MaterialName = 'blueFabric'): Piece[] {
  const half = width / 2
  const frame = new Solid()
    .box([-half - 0.05, -1.05, 0.12], [half + 0.05, 1.02, 0.3])
    .softBox([-half - 0.08, 1.02, 0], [half + 0.08, 1.09, 1.05], 0.02)
  const linen = new Solid().softBox([-half, -1.02, 0.28], [half, 1, 0.52], 0.06)
  // Pillows are 64 cm wide and centred in equal shares of the width: at 1.6 they lie at x = -0.4
  // and 0.4, while a single one lies at 0.
  const pillows = width > 1.2 ? 2 : 1
  for (let i = 0; i < pillows; i++) {
    const x = -half + ((i + 0.5) * width) / pillows
    linen.softBox([x - 0.32, 0.5, 0.5], [x + 0.32, 0.93, 0.63], 0.06)
  }
  // Wider and higher than the mattress, so that it covers it, but it ends at y = 0.42, before the
  // pillows begin at 0.5.
  const blanket = new Solid().softBox([-half - 0.02, -1.05, 0.36], [half + 0.02, 0.42, 0.57], 0.05)
  return [
    { material: 'oak', solid: frame.add(legs(width - 0.1, 1.9, 0.12, 0.03)) },
    { material: 'linen', solid: linen },
    { material: cover, solid: blanket },
  ]
}

/** A cabinet with doors or drawers. */
export function cabinet(width: number, depth: number, height: number, doors: number, rows = 1): Piece[] {
  const body = new Solid().box([-width / 2, -depth / 2, 0.06], [width / 2, depth / 2, height])
  const fronts = new Solid()
  const handles = new Solid()
  // The body starts 6 cm above the floor, so only the rest of the height is shared among the rows.
  const [w, h] = [width / doors, (height - 0.06) / rows]
  for (let column = 0; column < doors; column++) {
    for (let row = 0; row < rows; row++) {
      const [x, z] = [column * w - width / 2, 0.06 + row * h]
      fronts.box([x + 0.004, -depth / 2 - 0.02, z + 0.004], [x + w - 0.004, -depth / 2, z + h - 0.004])
      // Several rows mean drawers, with a level bar 16 cm long in the middle. One row means doors,
      // with an upright bar on alternating sides so that pairs open from their common joint: with
      // two doors 0.5 wide the bars start at x = -0.06 and 0.05.
      const handle = rows > 1 ? [x + w / 2 - 0.08, x + w / 2 + 0.08] : [x + (column % 2 ? 0.05 : w - 0.06)]
      // Doors give a single value, so the default makes their bar 1 cm wide.
      const [from, to = from + 0.01] = handle
      const [low, high] = rows > 1 ? [z + h - 0.07, z + h - 0.06] : [z + h * 0.45, z + h * 0.55]
      handles.box([from, -depth / 2 - 0.045, low], [to, -depth / 2 - 0.02, high])
    }
  }
  return [
    { material: 'oak', solid: body },
    { material: 'whiteWood', solid: fronts },
    { material: 'darkMetal', solid: handles },
  ]
}

/** The seed chooses its books. */
export function bookcase(width: number, height: number, seed: number): Piece[] {
  const depth = 0.3
  const board = 0.025
  // Number of compartments, one fewer than the boards. A height of 1.8 gives 5 with a spacing of
  // 0.355, and the last board ends exactly at 1.8. The height must be at least 0.18, or this
  // rounds to zero and the spacing has no divisor.
  const shelves = Math.round(height / 0.36)
  const spacing = (height - board) / shelves
  const half = width / 2
  const frame = new Solid()
    .box([-half, -depth / 2, 0], [board - half, depth / 2, height])
    .box([half - board, -depth / 2, 0], [half, depth / 2, height])
    .box([board - half, depth / 2 - 0.01, 0], [half - board, depth / 2, height])
  const colors: MaterialName[] = ['redPaint', 'bluePaint', 'linen', 'greenPaint']
  // One solid for each colour in the same order, since the result pairs them by index.
  const books = colors.map(() => new Solid())
  for (let shelf = 0; shelf <= shelves; shelf++) {
    const z = shelf * spacing
    frame.box([board - half, -depth / 2, z], [half - board, depth / 2 - 0.01, z + board])
    // The topmost board closes the case and carries no books.
    if (shelf === shelves) break
    let x = board - half + 0.01
    // The limit depends on shelf and seed alone, so it stays the same while a row fills. Each row
    // ends with its own gap, and the last book keeps clear of the side.
    for (let book = 0; x < half - 0.12 - 0.3 * random(shelf, seed); book++) {
      // The offsets 50 and 99 give a book separate draws for height and colour. Ten times the seed
      // keeps the shelves of different whole seeds apart for up to ten compartments.
      const thick = 0.025 + 0.03 * random(book, shelf + 10 * seed)
      const tall = spacing * (0.6 + 0.25 * random(book + 50, shelf + 10 * seed))
      const color = Math.floor(colors.length * random(book + 99, shelf + 10 * seed))
      books[color].box([x, -0.1, z + board], [x + thick - 0.003, 0.1, z + board + tall])
      x += thick
    }
  }
  return [{ material: 'oak', solid: frame }, ...books.map((solid, i) => ({ material: colors[i], solid }))]
}

export function monitor(width = 0.56): Piece[] {
  const height = width * 0.58
  const body = new Solid()
    .softBox([-width / 2, -0.012, 0.12], [width / 2, 0.012, 0.12 + height], 0.006)
    .box([-0.02, 0.01, 0.01], [0.02, 0.03, 0.3])
    .box([-0.12, -0.07, 0], [0.12, 0.1, 0.01])
  // Lies 2 mm in front of the body, so the two faces don't coincide.
  const screen = new Solid().box([0.01 - width / 2, -0.014, 0.13], [width / 2 - 0.01, -0.012, 0.11 + height])
  return [
    { material: 'plastic', solid: body },
    { material: 'screen', solid: screen },
  ]
}

export function rug(width: number, depth: number, fabric: MaterialName): Piece[] {
  return [
    {
      material: fabric,
      solid: new Solid().softBox([-width / 2, -depth / 2, 0], [width / 2, depth / 2, 0.015], 0.007),
    },
  ]
}
