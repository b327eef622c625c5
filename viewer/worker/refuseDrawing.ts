/*
 * Answers a drawing request with an error and then null, without reading the request.
 */
import { ErrorCodes } from '../shared/errorCodes'
import type { WorkerSide } from './WorkerSide'

export async function refuseDrawing(_request: unknown, side: WorkerSide): Promise<void> {
  side.post({ error: { code: ErrorCodes.UNKNOWN_FAILURE, msg: '2D drawings are not supported', args: {} } })
  side.post(null)
}
