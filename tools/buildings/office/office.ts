/*
 * Assembles the office block as one model: the site, the lobby, seven office floors and the roof,
 * each in a storey of its own at a running elevation. The nodes of the office floors and the roof
 * are collected from the bottom up, and liftOff relies on that order to animate them; site and
 * lobby stay where they are.
 */
import { type AnimationSet, moveTrack } from '../../modelFiles/animation'
import type { ModelDescription } from '../../modelFiles/model'
import { Building, view } from '../Building'
import { addLobby } from './lobby'
import { addOfficeFloor } from './officeFloor'
import { FLOOR_HEIGHT, GROUND, LENGTH, LOBBY_HEIGHT, OFFICE_FLOORS } from './plan'
import { addOfficeRoof } from './roof'
import { addSite } from './site'

/** An office block with everything that a planner draws: structure, facades, stairs, ducts, desks. */
export function office(): ModelDescription {
  const building = new Building('示范办公楼 Sample office block')
  addSite(building.storey('室外 Outdoors', 0))
  addLobby(building.storey('一层 1F 大堂 Lobby', GROUND))
  const nodes: number[] = []
  for (let level = 1; level <= OFFICE_FLOORS; level++) {
    // Level 1 stands at 0.15 + 5.1 = 5.25, level 7 at 28.65 and the roof at 32.55.
    const elevation = GROUND + LOBBY_HEIGHT + (level - 1) * FLOOR_HEIGHT
    // The string needs one character for each office floor; a level beyond its end would be named
    // "undefined".
    const storey = building.storey(`${'二三四五六七八'[level - 1]}层 ${level + 1}F 办公 Offices`, elevation)
    addOfficeFloor(storey, level)
    nodes.push(storey.node)
  }
  const roof = building.storey('屋顶 Roof', GROUND + LOBBY_HEIGHT + OFFICE_FLOORS * FLOOR_HEIGHT)
  addOfficeRoof(roof)
  nodes.push(roof.node)
  return building.describe({
    physical: true,
    cameras: [view([-53, -97, 63], [LENGTH / 2, 8, 13])],
    animation: liftOff(nodes),
  })
}

/** Storeys rise from the top down, one by one, and settle again from the bottom up. */
function liftOff(storeys: number[]): AnimationSet {
  // With eight storeys allUp is 5.5. The roof rises from 0 to 1.5 and the lowest floor from 3.5 to
  // 5; that floor settles from 6.5 to 8 and the roof last, from 10 to 11.5, which is the duration.
  const [gap, pause, travel] = [4, 0.5, 1.5]
  const allUp = storeys.length * pause + travel
  const animations = storeys.map((storey, i) => {
    // One gap more for each storey, so that neighbours end up 4 apart.
    const up = [0, 0, gap * (i + 1)] as const
    const start = (storeys.length - 1 - i) * pause
    const end = allUp + 1 + i * pause
    return moveTrack(storey, [
      [start, [0, 0, 0]],
      [start + travel, up],
      [end, up],
      [end + travel, [0, 0, 0]],
    ])
  })
  return { duration: allUp + 1 + (storeys.length - 1) * pause + travel, animations }
}
