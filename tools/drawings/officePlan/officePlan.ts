import type { KindName } from '../../buildings/kinds'
import { addOfficeFloor } from '../../buildings/office/officeFloor'
import { CORE } from '../../buildings/office/plan'
import type { DrawingDescription } from '../../modelFiles/drawing'
import type { DescribedObject } from '../../modelFiles/properties'
import { FloorRecord } from '../FloorRecord'
import { type Shape, Sheet } from '../Sheet'
import { opsOf, pageOf } from '../writeSheet'
import { PLAN } from './elements'
import { drawFloor } from './floor'
import { LAYER_STATES, LAYERS } from './layers'
import { drawPaper } from './paper'
import { roomsOf } from './rooms'
import { drawStaircase } from './staircase'

/** The floor above the lobby; those over it differ only in where people meet. */
const LEVEL = 1

export interface OfficePlan {
  drawing: DrawingDescription
  /** Everything that the drawing shows, the lowest first. */
  shapes: readonly Shape[]
}

/** The view of the staircase: its name, and its lower left and upper right corner on the paper. */
export const STAIRCASE = {
  name: '楼梯间详图',
  corners: [
    [592, 118],
    [828, 580],
  ],
} as const

/** A floor of the office block on a sheet of paper: its plan, and one of its staircases five times as large. */
export function officePlan(): OfficePlan {
  const objects: DescribedObject[] = []
  const rooms = roomsOf(LEVEL, objects)
  const floor = new FloorRecord(new Set(Object.keys(PLAN) as KindName[]), objects)
  addOfficeFloor(floor, LEVEL)

  const sheet = new Sheet(841, 594, LAYERS)
  drawPaper(sheet.paper, rooms)
  const plan = sheet.view({
    scale: 10,
    origin: [98, 300],
    clip: [
      [30, 244],
      [590, 580],
    ],
  })
  drawFloor(plan, floor.elements, rooms)
  const detail = sheet.view({
    scale: 50,
    origin: [625 - 50 * CORE.west, 150 - 50 * CORE.south],
    clip: STAIRCASE.corners,
  })
  drawStaircase(detail, floor.elements)
  return {
    drawing: {
      ops: opsOf(sheet),
      paperColor: 0xffffffff,
      metadata: {
        page_dimensions: pageOf(sheet),
        layers: LAYERS,
        layer_states: LAYER_STATES,
        views: [{ name: STAIRCASE.name, layer_state: 'Initial' }],
      },
      objects,
    },
    shapes: sheet.shapes,
  }
}
