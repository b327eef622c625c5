import type { ModelDescription } from '../../modelFiles/model'
import { Building, view } from '../Building'
import { addGarden } from './garden'
import { addGroundFloor } from './groundFloor'
import { GROUND, UPPER } from './plan'
import { addRoof } from './roof'
import { addUpperFloor } from './upperFloor'

/** A house for a family: living room, kitchen and study below, bedrooms under the roof, a terrace and a garden. */
export function house(): ModelDescription {
  const building = new Building('示范住宅 Sample house')
  addGarden(building.storey('花园 Garden', 0))
  addGroundFloor(building.storey('一层 Ground floor', GROUND))
  addUpperFloor(building.storey('二层 Upper floor', UPPER))
  addRoof(building.storey('屋顶 Roof', UPPER))
  return building.describe({ topology: true, cameras: [view([-13.5, -27, 19], [6, 2, 2.5])] })
}
