import { vi } from 'vitest'
import type { WorkerReply, WorkerRequest } from '../shared/protocol'

/** Stands in for the browser's workers: keeps what it is asked and answers what a test tells it to. */
export class ScriptedWorker {
  static all: ScriptedWorker[] = []
  static get alive(): ScriptedWorker[] {
    return ScriptedWorker.all.filter((worker) => !worker.isTerminated)
  }

  readonly requests: WorkerRequest[] = []
  isTerminated = false
  onmessage: ((event: { data: WorkerReply }) => void) | null = null
  onerror: ((event: { message: string; preventDefault(): void }) => void) | null = null

  constructor() {
    ScriptedWorker.all.push(this)
  }

  postMessage(request: WorkerRequest): void {
    this.requests.push(request)
  }

  terminate(): void {
    this.isTerminated = true
  }

  reply(data: WorkerReply): void {
    this.onmessage?.({ data })
  }

  crash(): void {
    this.onerror?.({ message: 'no script', preventDefault() {} })
  }
}

/** Call before each test. */
export function useScriptedWorkers(): void {
  ScriptedWorker.all = []
  vi.stubGlobal('Worker', ScriptedWorker)
}
