import type { WorkerReply, WorkerRequest } from '../shared/protocol'

/** What a request sees of its worker. */
export interface WorkerSide {
  post(reply: WorkerReply, moved?: Transferable[]): void
  /**
   * Fetches with the request's headers, credentials and query. `ondata` gets the bytes as they arrive, `onpart` how much has
   * come, from 0 to 1.
   */
  fetch(
    url: string,
    ondata?: (bytes: Uint8Array) => void,
    onpart?: (part: number) => void,
  ): Promise<Uint8Array>
}

/** Answers one request. What it throws becomes the error replies of `failures.ts`. */
export type Handler<Request extends WorkerRequest> = (request: Request, side: WorkerSide) => Promise<void>
