/*
 * Ties each listed operation to the function that carries it out. The property handlers are
 * created once, when this module loads, so requests share whatever they hold.
 */
import type { RequestOf, WorkerRequest } from '../shared/protocol'
import { doDecompressDelta } from './doDecompressDelta'
import { doParseQ2D, doParseQ2DFrame } from './drawing/doParseQ2D'
import { doStreamQ2D } from './drawing/doStreamQ2D'
import { doGeomLoad } from './package/doGeomLoad'
import { doLoadVkt, doLoadVktContinued } from './package/doLoadVkt'
import { createPropertyHandlers } from './properties/propertyHandlers'
import type { Handler } from './WorkerSide'

type Handlers = {
  /**
   * Pairs an operation with a handler for that very request, so a mismatch fails to compile.
   */
  [Operation in WorkerRequest['operation']]?: Handler<RequestOf<Operation>>
}

/** Who answers which request. One that isn't listed gets no reply. */
export const handlers: Handlers = {
  LOAD_VKT: doLoadVkt,
  LOAD_VKT_CONTD: doLoadVktContinued,
  LOAD_GEOMETRY: doGeomLoad,
  ...createPropertyHandlers(),
  STREAM_Q2D: doStreamQ2D,
  PARSE_Q2D: doParseQ2D,
  PARSE_Q2D_FRAME: doParseQ2DFrame,
  DECOMPRESS_DELTA: doDecompressDelta,
}
