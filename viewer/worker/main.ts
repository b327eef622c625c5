import type { WorkerRequest } from '../shared/protocol'
import { workerMain } from './workerMain'

self.onmessage = ({ data }: MessageEvent<WorkerRequest>) => {
  void workerMain(data, {
    post: (reply, moved = []) => self.postMessage(reply, { transfer: moved }),
    fetch: async (url) => new Uint8Array(await (await fetch(url)).arrayBuffer()),
  })
}
