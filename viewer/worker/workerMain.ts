import type { WorkerRequest } from '../shared/protocol'
import { answer } from './failures'
import { handlers } from './handlers'
import type { Handler, WorkerSide } from './WorkerSide'

/** Finds who handles a request. One that nobody knows gets no reply. */
export async function workerMain(request: WorkerRequest, side: WorkerSide): Promise<void> {
  if (!request || !Object.hasOwn(handlers, request.operation)) return
  await answer(handlers[request.operation] as Handler<WorkerRequest>, request, side)
}
