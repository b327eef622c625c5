import type { ModelDescription } from '../../test/fixtures/model'
import { Building, view } from './Building'
import { addGarden } from './house/garden'
import { addGroundFloor } from './house/groundFloor'
import { GROUND, UPPER } from './house/plan'
import { addRoof } from './house/roof'
import { addUpperFloor } from './house/upperFloor'

/** A house for a family: living room, kitchen and study below, bedrooms under the roof, a terrace and a garden. */
export function house(): ModelDescription {
  const building = new Building('示范住宅 Sample house')
  addGarden(building.storey('场地 Garden', 0))
  addGroundFloor(building.storey('一层 Ground floor', GROUND))
  addUpperFloor(building.storey('二层 Upper floor', UPPER))
  addRoof(building.storey('屋顶 Roof', UPPER))
  return building.describe({ cameras: [view([-9, -17, 9.5], [6.2, 2.6, 2.6])] })
}
