import { drawingOf } from './DrawingData'
import { mainModel } from './mainModel'
import type { RenderModel } from './RenderModel'

/** Ids in the picture have three bytes and a sign. 0 is a thing without one, and -1 the background. */
const LIMIT = 2 ** 23
/** Takes any object out of the range. */
const NO_ROOM = -(2 ** 40)

/** What the picture has for an object of a model with this shift. The shader of drawings goes by the same rule. */
export function idInPicture(dbId: number, shift: number): number {
  const id = dbId + shift
  return dbId > 0 && Math.abs(id) < LIMIT ? id : 0
}

/** The ids of a model that isn't the main one. */
interface Share {
  model: RenderModel
  lowest: number
  highest: number
  shift: number
}

/**
 * Tells whose object an id in the picture is. Those above 0 are the dbIds of the main model, as host pages know them. All
 * other models share those below -1, each as many as lie between its lowest and its highest dbId. One that is too large
 * for what is left has none.
 */
export class PictureIds {
  private main: RenderModel | undefined
  private shares: Share[] = []

  deal(models: readonly RenderModel[]): void {
    this.main = mainModel(models)
    this.main?.getFragmentList().shiftIds(0)
    this.shares = []
    let next = 1 - LIMIT
    for (const model of models) {
      if (model === this.main) continue
      const { lowest, highest } = idsOf(model)
      const hasRoom = lowest <= highest && next + highest - lowest < -1
      const shift = hasRoom ? next - lowest : NO_ROOM
      model.getFragmentList().shiftIds(shift)
      if (!hasRoom) continue
      this.shares.push({ model, lowest, highest, shift })
      next += highest - lowest + 1
    }
  }

  objectOf(id: number): { model: RenderModel; dbId: number } | null {
    const { main, shares } = this
    if (id > 0) return main ? { model: main, dbId: id } : null
    const owner = shares.find(({ lowest, highest, shift }) => id >= lowest + shift && id <= highest + shift)
    return owner ? { model: owner.model, dbId: id - owner.shift } : null
  }
}

function idsOf(model: RenderModel): { lowest: number; highest: number } {
  // While a drawing loads nobody knows what is still to come.
  if (model.is2d()) return { lowest: 1, highest: drawingOf(model).maxObjectNumber }
  let lowest = Infinity
  let highest = 0
  for (const dbId of model.getFragmentList().fragments.fragId2dbId as Int32Array) {
    if (dbId > highest) highest = dbId
    if (dbId > 0 && dbId < lowest) lowest = dbId
  }
  return { lowest, highest }
}
