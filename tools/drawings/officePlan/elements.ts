import type { KindName } from '../../buildings/kinds'
import type { Flat } from '../../buildings/Solid'
import { type Element, standOf } from '../FloorRecord'
import { fill, hatch, strew, westOf } from '../rings'
import type { Ink, View } from '../Sheet'
import { cutAt } from '../section'
import { drawBox, drawDoor, drawLift, drawOval, drawPlant, drawSteps } from './symbols'

/** Metres above the floor. What ends below it is seen from above, and cut where it is widest. */
const CUT = 1.2

export interface Look extends Ink {
  /** Draws the element. Without it, the element shows as it is cut. */
  symbol?: (view: View, ink: Ink, element: Element) => void
  /** Heights of the cuts, in metres. */
  cuts?: number[]
  /** The pieces that are cut; all if absent. */
  pieces?: number[]
  /** 0xRRGGBB */
  filled?: number
  /** Metres between the lines. */
  hatched?: number
  /** Strewn with dots, so many on a square metre. */
  dotted?: number
  outlined?: boolean
  /** Breaks off at this x. */
  east?: number
}

export type Looks = Partial<Record<KindName, Look>>

const DARK = 0x26292d
const GREY = 0x6b7280

const furniture = (look: Partial<Look>): Look => ({ layer: '家具', color: GREY, weight: 0.13, ...look })
const opening = (look: Partial<Look>): Look => ({ layer: '建筑|门窗', color: DARK, weight: 0.18, ...look })
const structure = (look: Partial<Look>): Look => ({ layer: '建筑|墙体', color: DARK, weight: 0.35, ...look })

/** What a plan shows, in the order in which it is drawn. */
export const PLAN: Looks = {
  table: furniture({ cuts: [0.72], pieces: [0] }),
  ovalTable: furniture({ symbol: drawOval }),
  desk: furniture({ cuts: [0.72], pieces: [0] }),
  computer: furniture({ cuts: [1], pieces: [0], filled: GREY }),
  officeChair: furniture({ cuts: [0.48, 1], pieces: [1] }),
  chair: furniture({ cuts: [0.45, 0.74], pieces: [1] }),
  sofa: furniture({ cuts: [0.4], pieces: [0] }),
  wardrobe: furniture({ cuts: [0.6], pieces: [0] }),
  pottedPlant: furniture({ symbol: drawPlant, color: 0x4d7c4a }),
  toilet: opening({ color: GREY, cuts: [0.38, 0.5], pieces: [0] }),
  basin: opening({ color: GREY, cuts: [0.85], pieces: [0] }),
  landing: structure({ symbol: drawBox, weight: 0.13 }),
  stair: structure({ symbol: drawSteps, weight: 0.13 }),
  railing: structure({ symbol: drawBox, weight: 0.13 }),
  liftDoor: opening({ symbol: drawLift }),
  glassPanel: opening({ color: 0x2f6f8f }),
  mullion: opening({ weight: 0.13 }),
  window: opening({ pieces: [0, 1] }),
  door: opening({ symbol: drawDoor }),
  interiorWall: structure({}),
  exteriorWall: structure({ weight: 0.5, hatched: 0.12 }),
  coreWall: structure({ filled: DARK }),
  column: structure({ filled: DARK }),
}

/**
 * The staircase alone, large enough to show what its walls are made of. These are drawn twice: what is laid over their
 * outlines hides the joints between them.
 */
export function staircaseLooks(east: number): Looks[] {
  const { landing, stair, railing, door } = PLAN
  const outline = structure({ weight: 1.4, east })
  const concrete = structure({ filled: 0xffffff, hatched: 0.12, dotted: 60, outlined: false, east })
  return [
    { landing, stair, railing, door, coreWall: outline, column: outline },
    { coreWall: concrete, column: concrete },
  ]
}

export function drawElements(view: View, elements: readonly Element[], looks: Looks): void {
  for (const [kind, look] of Object.entries(looks)) {
    for (const element of elements.filter((element) => element.kind === kind)) {
      const ink = { ...look, object: element.object }
      if (look.symbol) look.symbol(view, ink, element)
      else drawCuts(view, ink, element)
    }
  }
}

function drawCuts(view: View, look: Look, element: Element): void {
  const { cuts = [CUT], pieces, filled, hatched, dotted, outlined = true } = look
  const { east = Number.POSITIVE_INFINITY } = look
  const filling: Ink = { ...look, layer: '填充', weight: 0.1 }
  const shown = element.pieces.filter((_, i) => pieces?.includes(i) ?? true)
  for (const height of cuts) {
    for (const piece of shown) {
      const rings = westOf(east, cutAt(height, piece, standOf(element)))
      if (rings.length === 0) continue
      if (filled !== undefined) fill(view, { ...look, color: filled }, rings)
      if (hatched) hatch(view, filling, rings, hatched)
      if (dotted) strew(view, { ...filling, weight: 0.4 }, rings, dotted)
      if (outlined) for (const ring of rings) drawOutline(view, look, ring, east)
    }
  }
}

/** All edges but those where the ring breaks off. */
function drawOutline(view: View, ink: Ink, ring: readonly Flat[], east: number): void {
  const isEnd = ([x]: Flat, i: number) => x === east && ring[(i + 1) % ring.length][0] === east
  const ends = ring.map(isEnd).lastIndexOf(true)
  if (ends < 0) view.ring(ink, ring)
  else view.line(ink, ...ring.slice(ends + 1), ...ring.slice(0, ends + 1))
}
