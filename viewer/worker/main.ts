/*
 * Gives every incoming message its own `post` and `fetch` and hands all three to `workerMain`.
 * This import comes first so that it runs before the other modules.
 */
import '../shared/olderBrowsers'
import type { FetchSettings, WorkerReply, WorkerRequest } from '../shared/protocol'
import { ViewingService } from '../shared/ViewingService'
import type { WorkerSide } from './WorkerSide'
import { workerMain } from './workerMain'

self.onmessage = ({ data }: MessageEvent<WorkerRequest & FetchSettings>) => {
  const post: WorkerSide['post'] = (reply, moved = []) => self.postMessage(reply, { transfer: moved })
  void workerMain(data, {
    post,
    fetch: (url, ondata, onpart) =>
      ViewingService.getItemWorker(data, url, {
        ondata,
        onpart,
        onAsset: (assetRequest) => post({ assetRequest }),
      }),
  })
}

// Sent once the message handler is in place.
self.postMessage({ isRunning: true } satisfies WorkerReply)
