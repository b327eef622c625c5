import type { RequestOf, WorkerRequest } from '../shared/protocol'
import { doDecompressDelta } from './doDecompressDelta'
import { doGeomLoad } from './package/doGeomLoad'
import { doLoadVkt, doLoadVktContinued } from './package/doLoadVkt'
import { createPropertyHandlers } from './properties/propertyHandlers'
import { refuseDrawing } from './refuseDrawing'
import type { Handler } from './WorkerSide'

type Handlers = {
  [Operation in WorkerRequest['operation']]?: Handler<RequestOf<Operation>>
}

/** Who answers which request. One that isn't listed gets no reply. */
export const handlers: Handlers = {
  LOAD_VKT: doLoadVkt,
  LOAD_VKT_CONTD: doLoadVktContinued,
  LOAD_GEOMETRY: doGeomLoad,
  ...createPropertyHandlers(),
  STREAM_Q2D: refuseDrawing,
  PARSE_Q2D: refuseDrawing,
  PARSE_Q2D_FRAME: refuseDrawing,
  DECOMPRESS_DELTA: doDecompressDelta,
}
