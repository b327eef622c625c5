import { isMobileDevice } from '../shared/device'
import { type ErrorCode, ErrorCodes } from '../shared/errorCodes'
import { packNumber } from '../shared/fragments'
import type { FetchSettings, MeshMessage, WorkerReply } from '../shared/protocol'
import { createWorkerWithIntercept, type ViewerWorker } from './workerFactory'

/** Workers that read geometry at the same time. */
export const NUM_WORKER_THREADS = isMobileDevice() ? 2 : 6

export interface PackError {
  code: ErrorCode
  msg: string
}

/** What the pool does not decide by itself. */
export interface PackPoolOwner {
  /** Address of a pack and how to fetch it. */
  settingsFor(uri: string): FetchSettings
  /** Packs that the last picture lacked, the most wanted first. */
  missingPacks(): Iterable<number>
  /** What it throws damages the pack. */
  takeMesh(message: MeshMessage): void
  /** 0 to 100, after every pack that ends. */
  onProgress(percent: number): void
  /** No pack waits any more: what is missing need not be told. */
  onAllRequested(): void
  /** Comes once, when all packs are over; with the last error when one was damaged. */
  onEnd(error: PackError | undefined): void
}

/** A pack goes this way once, from left to right. */
type PackState = 'waiting' | 'downloading' | 'reading' | 'over'

interface Pack {
  id: number
  uri: string
  state: PackState
  worker?: number
  isDamaged?: boolean
}

/** A downloading pack keeps its worker busy for longer than one that is only read. */
const LOAD = { waiting: 0, downloading: 2, reading: 1, over: 0 }

/** Spreads the geometry packs of a model over workers, and sees every pack to its end. */
export class PackPool {
  private readonly packs: Pack[]
  /** By place; a place whose worker broke down stays empty as `null`. */
  private readonly workers: (ViewerWorker | null | undefined)[]
  private lastError: PackError | undefined
  private isEnded = false

  constructor(
    geompacks: { id: string; uri: string }[],
    private readonly owner: PackPoolOwner,
  ) {
    this.packs = geompacks.map(({ id, uri }) => ({ id: packNumber(id), uri, state: 'waiting' }))
    this.workers = new Array(Math.min(NUM_WORKER_THREADS, this.packs.length)).fill(undefined)
  }

  start(): void {
    for (let i = 0; i < this.workers.length; i++) this.sendNext()
    this.endWhenOver()
  }

  /** Ends all workers; nothing is heard of them afterwards. May run twice. */
  end(): void {
    this.isEnded = true
    for (const worker of this.workers) worker?.terminate()
  }

  private receive(place: number, reply: WorkerReply): void {
    if (!reply || !('packId' in reply)) return
    const pack = this.packs.find(
      ({ id, worker, state }) => id === reply.packId && worker === place && state !== 'over',
    )
    if (!pack) return
    if ('error' in reply) this.damage(pack, reply.error)
    else if ('mesh' in reply) this.takeMesh(pack, reply)
    if (reply.ended) this.move(pack, 'over')
    else if ('url' in reply) this.move(pack, 'reading')
  }

  private takeMesh(pack: Pack, message: MeshMessage): void {
    if (!message.mesh) {
      pack.isDamaged = true
      return
    }
    try {
      this.owner.takeMesh(message)
    } catch (thrown) {
      this.damage(pack, { code: ErrorCodes.BAD_DATA, msg: String(thrown) })
    }
  }

  private damage(pack: Pack, { code, msg }: PackError): void {
    pack.isDamaged = true
    this.lastError = { code, msg }
  }

  /** The owner may end the pool in any of its callbacks. */
  private move(pack: Pack, state: PackState): void {
    const wasDownloading = pack.state === 'downloading'
    if (this.isEnded) return
    pack.state = state
    if (wasDownloading) this.sendNext()
    if (state !== 'over') return
    const over = this.packs.filter((other) => other.state === 'over').length
    try {
      this.owner.onProgress((100 * over) / this.packs.length)
    } finally {
      this.endWhenOver()
    }
  }

  private endWhenOver(): void {
    if (this.isEnded || this.packs.some(({ state }) => state !== 'over')) return
    this.end()
    const damaged = this.packs.some(({ isDamaged }) => isDamaged)
    const error = this.lastError ?? { code: ErrorCodes.BAD_DATA, msg: 'Unable to load geometry' }
    this.owner.onEnd(damaged ? error : undefined)
  }

  private sendNext(): void {
    const pack = this.nextWaiting()
    if (!pack || this.workers.every((worker) => worker === null)) return
    const place = this.leastBusy()
    pack.state = 'downloading'
    pack.worker = place
    this.workers[place] ??= this.startWorker(place)
    this.workers[place]?.doOperation({
      operation: 'LOAD_GEOMETRY',
      ...this.owner.settingsFor(pack.uri),
      packId: pack.id,
      workerId: place,
    })
    if (!this.packs.some(({ state }) => state === 'waiting')) this.owner.onAllRequested()
  }

  /** What the picture lacks goes first, then the order of the package. */
  private nextWaiting(): Pack | undefined {
    const waiting = this.packs.filter(({ state }) => state === 'waiting')
    if (waiting.length === 0) return undefined
    for (const id of this.owner.missingPacks()) {
      const pack = waiting.find((other) => other.id === id)
      if (pack) return pack
    }
    return waiting[0]
  }

  /** The first place of those with the smallest load. */
  private leastBusy(): number {
    const loads = this.workers.map((worker) => (worker === null ? Infinity : 0))
    for (const { state, worker } of this.packs) if (worker !== undefined) loads[worker] += LOAD[state]
    return loads.indexOf(Math.min(...loads))
  }

  private startWorker(place: number): ViewerWorker {
    return createWorkerWithIntercept(
      (reply) => this.receive(place, reply),
      (message) => this.loseWorker(place, message),
    )
  }

  /** Its packs fail. When it was the last one, nobody is left to read those that still wait. */
  private loseWorker(place: number, message: string): void {
    this.workers[place]?.terminate()
    this.workers[place] = null
    const error = { code: ErrorCodes.NETWORK_FAILURE, msg: message || 'A worker could not be started' }
    const isLast = this.workers.every((worker) => worker === null)
    const lost = this.packs.filter(({ state, worker }) =>
      state === 'waiting' ? isLast : state !== 'over' && worker === place,
    )
    for (const pack of lost) this.damage(pack, error)
    for (const pack of lost) this.move(pack, 'over')
  }
}
