/*
 * Works out the named rooms of a level as rectangles between wall faces, from the same constants
 * that the building uses. Each room is also entered in the caller's list of objects, and its
 * number there goes along with its colour and name into the drawing. The plan takes corners and
 * label from the result, the table on the sheet takes the area.
 */
import { rectangle } from '../../buildings/elements/walls'
import { text } from '../../buildings/kinds'
import { MIDDLE, STAIR_WIDTH, WALL } from '../../buildings/office/core'
import { meetingBay, PARTITION, ROOM_DEPTH } from '../../buildings/office/meetingRoom'
import { BAY, CORE, DEPTH, EDGE, LENGTH } from '../../buildings/office/plan'
import type { Flat } from '../../buildings/Solid'
import type { DescribedObject } from '../../modelFiles/properties'

export interface Room {
  name: string
  object: number
  corners: Flat[]
  /** Square metres. */
  area: number
  /** 0xRRGGBB */
  color: number
  /** Where there is room for its name. */
  label: Flat
}

const YELLOW = 0xfcf1cf
const BLUE = 0xdfeef6
const GREY = 0xeef0f2

/** The rooms of a floor. Each becomes an object. */
export function roomsOf(level: number, objects: DescribedObject[]): Room[] {
  // `free` is the height at which the name is written; sideways the name is centred.
  const room = (name: string, color: number, [x0, y0]: Flat, [x1, y1]: Flat, free: number): Room => {
    // To a tenth: 23.46 becomes 234.6, then 235, then 23.5.
    const area = Math.round((x1 - x0) * (y1 - y0) * 10) / 10
    const size = { name: '面积 Area', category: '尺寸 Dimensions', value: area, units: 'm²' }
    // `push` returns the new length, so numbers count from 1: the first object in an empty list is
    // number 1 at index 0. The list must be the one that goes into the drawing, or the numbers
    // point elsewhere.
    const object = objects.push({ name, properties: [text('类别 Category', '房间 Rooms'), size] })
    return {
      name,
      object,
      corners: rectangle(x0, y0, x1 - x0, y1 - y0),
      area,
      color,
      label: [(x0 + x1) / 2, free],
    }
  }
  const { west, east, south, north } = CORE
  const [below, above] = [south + WALL, north - WALL]
  // The eastern face of the wall between the western stair and the rooms beside it.
  const shaft = west + STAIR_WIDTH + WALL
  const [women, men] = [shaft + 4.1, shaft + 4.1 + PARTITION]
  // The first bay lies on the southern side of the floor, the second on the northern.
  const [first, second] = [meetingBay(level, true), meetingBay(level, false)].map(wallsOfBay)
  return [
    room('会议室 1', YELLOW, [first[0], 0.1 - EDGE], [first[1], ROOM_DEPTH - PARTITION], 4.4),
    room(
      '会议室 2',
      YELLOW,
      [second[0], DEPTH - ROOM_DEPTH + PARTITION],
      [second[1], DEPTH + EDGE - 0.1],
      DEPTH - 4.4,
    ),
    room('楼梯间 1', GREY, [west + WALL, below], [west + STAIR_WIDTH, above], above - 1.2),
    room('楼梯间 2', GREY, [east - STAIR_WIDTH, below], [east - WALL, above], above - 1.2),
    room('女卫生间', BLUE, [shaft, MIDDLE + WALL], [women, above], above - 1.6),
    room('男卫生间', BLUE, [men, MIDDLE + WALL], [east - STAIR_WIDTH - WALL, above], above - 1.6),
  ]
}

/** The inner faces of the walls between which a bay lies. */
function wallsOfBay(bay: number): Flat {
  // Partitions stand centred on the axes, so a bay loses half a thickness at each inner axis and
  // nothing at the ends of the building: bay 0 begins at exactly 0.
  const [west, east] = [bay * BAY, (bay + 1) * BAY]
  return [west > 0 ? west + PARTITION / 2 : west, east < LENGTH ? east - PARTITION / 2 : east]
}
