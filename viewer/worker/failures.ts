import { ErrorCodes } from '../shared/errorCodes'
import { describeThrown, LoadFailure } from '../shared/LoadFailure'
import type { WorkerErrorMessage, WorkerReply, WorkerRequest } from '../shared/protocol'
import type { Handler, WorkerSide } from './WorkerSide'

/** Has a request handled. Whatever that throws ends in replies, so that nobody waits in vain. */
export async function answer<Request extends WorkerRequest>(
  handler: Handler<Request>,
  request: Request,
  side: WorkerSide,
): Promise<void> {
  try {
    await handler(request, side)
  } catch (thrown) {
    for (const reply of failureReplies(request, thrown)) side.post(reply)
  }
}

/** The replies that tell the page how a request failed. */
function failureReplies(request: WorkerRequest, thrown: unknown): WorkerReply[] {
  switch (request.operation) {
    case 'LOAD_VKT':
    case 'LOAD_VKT_CONTD':
      return endingError(thrown, 'Unhandled exception while loading VKT', request.url)
    case 'LOAD_GEOMETRY': {
      const { url, packId, workerId } = request
      const [error, ...end] = endingError(thrown, 'Unhandled exception while reading pack file', url)
      return [{ ...error, packId, workerId, ended: true } as WorkerErrorMessage, ...end]
    }
    case 'STREAM_Q2D':
    case 'PARSE_Q2D':
    case 'PARSE_Q2D_FRAME':
      return endingError(thrown, '', request.url)
    case 'GET_OBJECT_TREE':
      return [{ cbId: request.cbId, error: { instanceTree: null, maxTreeDepth: 0 } }]
    case 'GET_PROPERTIES':
    case 'SEARCH_PROPERTIES':
    case 'BUILD_EXTERNAL_ID_MAPPING':
    case 'ATTRIBUTES_MAP': {
      const error = { code: ErrorCodes.UNKNOWN_FAILURE, msg: 'Failed to load properties' }
      return [{ cbId: request.cbId, error }]
    }
    default:
      return []
  }
}

/** A failure of the request for a file stands alone; behind one in its data comes the end message. */
function endingError(thrown: unknown, text: string, url: string): WorkerReply[] {
  return thrown instanceof LoadFailure ? [requestError(thrown)] : [dataError(text, url, thrown), null]
}

export function requestError({ code, message, args }: LoadFailure): WorkerErrorMessage {
  return { error: { code, msg: message, args } }
}

export function dataError(msg: string, url: string, thrown?: unknown): WorkerErrorMessage {
  const args = thrown === undefined ? { url } : { url, ...describeThrown(thrown) }
  return { error: { code: ErrorCodes.BAD_DATA, msg, args } }
}
