import { mirrored, type Storey } from '../Building'
import { chair, table } from '../elements/furniture'
import { door, wall, window } from '../elements/walls'
import type { MaterialName } from '../materials'
import { BAY, BAYS_ALONG, DEPTH, EAST, LENGTH, NORTH } from './plan'

export const ROOM_DEPTH = 5.2
export const PARTITION = 0.12
const HEIGHT = 2.9
/** Half a column. */
const COLUMN = 0.25

/** One bay on each side of a floor is a meeting room, on every floor another one. */
export function meetingBay(level: number, south: boolean): number {
  return ((south ? 1 : 4) - level + 2 * BAYS_ALONG) % BAYS_ALONG
}

/** A room between the columns of a bay, with a glazed front towards the corridor. */
export function addMeetingRoom(storey: Storey, bay: number, south: boolean, fabric: MaterialName): void {
  // Seen from its door: x runs along the front and y into the room.
  const turn = south ? NORTH : 0
  const side = south ? -1 : 1
  const [left, front] = south ? [(bay + 1) * BAY, ROOM_DEPTH] : [bay * BAY, DEPTH - ROOM_DEPTH]
  const add: Storey['add'] = (kind, pieces, x = 0, y = 0, angle = 0, up = 0) =>
    storey.add(kind, pieces, left + side * x, front + side * y, angle + turn, up)

  const doorway = { x: 0.5, width: 1, sill: 0, height: 2.1 }
  const glass = { x: 2, width: 4.6, sill: 0.1, height: 2.4 }
  const shape = { height: HEIGHT, thickness: PARTITION }
  add('interiorWall', wall({ ...shape, length: BAY, openings: [doorway, glass] }))
  add('door', mirrored(door(1, 2.1, PARTITION, 'oak')), doorway.x + doorway.width)
  add('window', window(glass.width, glass.height, { panes: 4 }), glass.x, -0.08, 0, glass.sill)
  const partition = wall({ ...shape, length: ROOM_DEPTH - PARTITION - COLUMN })
  for (const x of [0, BAY]) {
    const isOuterWall = [0, LENGTH].includes(left + side * x)
    if (!isOuterWall) add('interiorWall', partition, x + PARTITION / 2, PARTITION, EAST)
  }

  const [x, y] = [BAY / 2, 2.6]
  add('table', table(3.2, 1.2, 0.74, 'whiteWood'), x, y)
  for (const along of [-1.1, 0, 1.1]) {
    add('chair', chair(fabric), x + along, y - 0.85, NORTH)
    add('chair', chair(fabric), x + along, y + 0.85)
  }
}
