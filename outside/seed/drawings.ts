/*
 * Draws a floor plan and an elevation of the same house as vector pages. Both start from a framed
 * sheet and turn the bay widths into axis positions by a running sum, so columns, walls and
 * windows line up with one set of numbers. Coordinates are points on paper with y growing
 * downwards, which is why the top of the plan has the smaller values.
 */
import { PdfPage } from './writePdf'

/** Points on paper for a metre. */
const METRE = 33
/** Metres from axis to axis, along the house and across it. */
const BAYS = [3.6, 4.2, 3, 4.2, 3.6, 3.6, 4.2]
/**
 * Two rows of rooms with the corridor between them; the code below relies on there being three.
 */
const DEPTHS = [4.8, 2.1, 5.4]
const ROOMS = ['卧室', '起居室', '厨房', '起居室', '卧室', '书房', '会客室']
const WALL = 2.4

/** Columns on their axes; with `rooms` also walls, doors and windows. */
export function floorPlan(title: string, rooms: boolean): PdfPage {
  const page = sheet(title)
  // There is one axis more than there are distances: eight across the page and four down it.
  const [xs, ys] = [axes(BAYS, 170), axes(DEPTHS, 210)]
  const [left, right, top, bottom] = [xs[0], xs[BAYS.length], ys[0], ys[DEPTHS.length]]

  xs.forEach((x, i) => {
    page.line([x, top - 70, x, bottom + 50], 0.2).text(x - 4, top - 80, 12, String(i + 1))
    // Each label belongs to the bay before the axis and is in millimetres, 3.6 giving 3600.
    if (i > 0) page.text((x + xs[i - 1]) / 2 - 12, top - 52, 9, String(BAYS[i - 1] * 1000))
  })
  ys.forEach((y, i) => {
    // One letter for each of the four axes, with A at the bottom.
    page.line([left - 70, y, right + 50, y], 0.2).text(left - 86, y + 4, 12, 'DCBA'[i])
    if (i > 0) page.text(left - 60, (y + ys[i - 1]) / 2, 9, String(DEPTHS[i - 1] * 1000))
  })
  page.line([left, top - 46, right, top - 46])
  for (const x of xs) {
    // Lines so close that the column looks filled.
    for (const y of ys)
      for (const size of [14, 9, 4]) page.rectangle(x - size / 2, y - size / 2, size, size, 1.5)
  }
  if (!rooms) return page

  // Two outlines, 3 points inside and outside the axis, read as one thick outer wall.
  for (const out of [-3, 3]) {
    page.rectangle(left - out, top - out, right - left + 2 * out, bottom - top + 2 * out, 1.2)
  }
  for (const y of ys.slice(1, 3)) page.line([left, y, right, y], WALL)
  // Drawn in two pieces, so that the corridor between the second and third axis stays open.
  for (const x of xs.slice(1, -1)) page.line([x, ys[0], x, ys[1]], WALL).line([x, ys[2], x, ys[3]], WALL)
  BAYS.forEach((_, i) => {
    const middle = (xs[i] + xs[i + 1]) / 2
    for (const row of [0, 2]) {
      // The lower row is shifted by two rooms so that facing rooms differ: the first bay has 卧室
      // above and 厨房 below.
      page.text(middle - 16, (ys[row] + ys[row + 1]) / 2, 11, ROOMS[(i + row) % ROOMS.length])
    }
    for (const y of [top, bottom]) page.rectangle(middle - 22, y - 2, 44, 4, 0.4)
    // Both doors stand on the corridor walls and open away from it, the upper one towards smaller
    // y.
    door(page, xs[i] + 12, ys[1], -1)
    door(page, xs[i] + 12, ys[2], 1)
  })
  return page.text((left + right) / 2 - 16, (ys[1] + ys[2]) / 2 + 4, 11, '走廊')
}

function door(page: PdfPage, x: number, y: number, swing: number): void {
  // The first stroke is the open leaf, 25 long; the other three approximate a quarter circle of
  // that radius around the hinge.
  page.line([x, y, x, y + 25 * swing, x + 12, y + 21 * swing, x + 22, y + 12 * swing, x + 25, y], 0.6)
}

export function elevation(title: string): PdfPage {
  const page = sheet(title)
  const xs = axes(BAYS, 170)
  const [floors, storey, ground] = [6, 2.9, 690]
  const [left, right] = [xs[0], xs[BAYS.length]]
  // Six storeys of 95.7 points and 22 more for the edge of the roof: 596.2, so the top lies at
  // 93.8, inside the frame.
  const height = floors * storey * METRE + 22
  page
    .line([left - 90, ground, right + 90, ground], WALL)
    .rectangle(left, ground - height, right - left, height, 1.2)
  for (let floor = 0; floor < floors; floor++) {
    // Floors are counted upwards while y grows downwards: the first floor above ground lies at 690
    // - 95.7 = 594.3 and is labelled 2.900.
    const level = ground - floor * storey * METRE
    page.line([left - 36, level, right, level], 0.3)
    page.text(left - 78, level - 5, 10, floor === 0 ? '±0.000' : (floor * storey).toFixed(3))
    for (let i = 0; i < BAYS.length; i++) {
      const middle = (xs[i] + xs[i + 1]) / 2
      page.rectangle(middle - 24, level - 64, 48, 40, 0.8).line([middle, level - 64, middle, level - 24])
      page.rectangle(middle - 28, level - 22, 56, 4, 0.4)
    }
  }
  return page
}

/** An A3 sheet with its frame and title block. */
function sheet(title: string): PdfPage {
  // The title block shares the frame's lower right corner: 869 + 280 = 71 + 1078 and 716 + 84 = 42
  // + 758. Drawings have to end above 716 there.
  return new PdfPage(1191, 842)
    .rectangle(28, 28, 1135, 786, 0.3)
    .rectangle(71, 42, 1078, 758, 1.4)
    .rectangle(869, 716, 280, 84, 1)
    .line([869, 758, 1149, 758])
    .text(885, 745, 18, title)
    .text(885, 784, 11, '比例 1:100　　单位 毫米　　滨江建筑设计院')
}

function axes(distances: readonly number[], start: number): number[] {
  let place = start
  // The callback adds to a shared sum, so the order matters: 3.6 and 4.2 from 170 give 170, 288.8
  // and 427.4.
  return [start, ...distances.map((distance) => (place += distance * METRE))]
}
