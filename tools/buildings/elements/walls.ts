import type { Piece } from '../Building'
import type { MaterialName } from '../materials'
import { type Flat, outline, path, Solid } from '../Solid'

/** A hole in a wall, in metres from the wall's lower left corner. */
export interface Opening {
  x: number
  width: number
  /** Height of its lower edge; 0 for doors. */
  sill: number
  height: number
}

export interface WallShape {
  length: number
  height: number
  thickness: number
  openings?: readonly Opening[]
  /** How much higher the middle stands than the ends. */
  gable?: number
  material?: MaterialName
}

/** Walls run along x from the origin and grow thick towards y. */
export function wall({ length, height, thickness, openings = [], gable = 0, material }: WallShape): Piece[] {
  const doors = openings.filter(({ sill }) => sill <= 0).sort((a, b) => a.x - b.x)
  const around: Flat[] = [[0, 0]]
  for (const { x, width, height: top } of doors)
    around.push([x, 0], [x, top], [x + width, top], [x + width, 0])
  around.push([length, 0], [length, height])
  if (gable > 0) around.push([length / 2, height + gable])
  around.push([0, height])
  const holes = openings
    .filter(({ sill }) => sill > 0)
    .map(({ x, width, sill, height }) => rectangle(x, sill, width, height))
  return [
    { material: material ?? 'plaster', solid: new Solid().extrude('xz', around, [0, thickness], holes) },
  ]
}

/** Fills an opening from its lower left corner. Bars stand between the panes. */
export function window(
  width: number,
  height: number,
  { panes = 1, frame = 'darkMetal' as MaterialName } = {},
): Piece[] {
  const bar = 0.06
  const paneWidth = (width - bar) / panes
  const holes = Array.from({ length: panes }, (_, i) =>
    rectangle(bar + i * paneWidth, bar, paneWidth - bar, height - 2 * bar),
  )
  return [
    { material: frame, solid: new Solid().extrude('xz', rectangle(0, 0, width, height), [0.1, 0.18], holes) },
    {
      material: 'glass',
      solid: new Solid().box([bar / 2, 0.13, bar / 2], [width - bar / 2, 0.15, height - bar / 2]),
    },
    { material: 'aluminium', solid: new Solid().box([-0.04, -0.05, -0.03], [width + 0.04, 0.1, 0]) },
  ]
}

/** Fills an opening from its lower left corner; the wall is as thick as the lining is deep. */
export function door(
  width: number,
  height: number,
  depth: number,
  leaf: MaterialName = 'whiteWood',
): Piece[] {
  const lining = 0.05
  // biome-ignore format: x and y of a corner stand together
  const frame = outline(
    0, 0,  lining, 0,
    lining, height - lining,  width - lining, height - lining,
    width - lining, 0,  width, 0,
    width, height,  0, height,
  )
  const middle = depth / 2
  const handle = new Solid()
  for (const side of [-1, 1]) {
    const y = middle + side * 0.07
    handle.rod(path(width - 0.13, middle, 1.05, width - 0.13, y, 1.05, width - 0.25, y, 1.05), 0.009)
  }
  const panels = new Solid().box(
    [lining, middle - 0.02, 0.01],
    [width - lining, middle + 0.02, height - lining],
  )
  for (const [from, to] of [
    [0.2, 0.85],
    [1, height - 0.25],
  ]) {
    panels.box([0.2, middle - 0.028, from], [width - 0.2, middle + 0.028, to])
  }
  return [
    { material: 'whiteWood', solid: new Solid().extrude('xz', frame, [-0.01, depth + 0.01]) },
    { material: leaf, solid: panels },
    { material: 'steel', solid: handle },
  ]
}

/** Glass leaves side by side, each in a slim frame. */
export function glassDoor(width: number, height: number, leaves: number): Piece[] {
  const pieces = window(width, height, { panes: leaves }).slice(0, 2)
  const handles = new Solid()
  for (let leaf = 1; leaf < leaves; leaf += 2) {
    const x = (leaf * width) / leaves + 0.09
    handles.rod(path(x, 0.07, 0.85, x, 0.07, 1.35), 0.012)
  }
  return [...pieces, { material: 'steel', solid: handles }]
}

export function rectangle(x: number, y: number, width: number, height: number): Flat[] {
  return [
    [x, y],
    [x + width, y],
    [x + width, y + height],
    [x, y + height],
  ]
}
