import type { WorkerRequest } from '../shared/protocol'
import { failureReplies } from './failures'
import { handlers } from './handlers'
import type { Handler, WorkerSide } from './WorkerSide'

/** Answers a request. Whatever its handler throws ends in replies, so that nobody waits in vain. */
export async function workerMain(request: WorkerRequest, side: WorkerSide): Promise<void> {
  if (!request || !Object.hasOwn(handlers, request.operation)) return
  const handler = handlers[request.operation] as Handler<WorkerRequest>
  try {
    await handler(request, side)
  } catch (thrown) {
    for (const reply of failureReplies(request, thrown)) side.post(reply)
  }
}
