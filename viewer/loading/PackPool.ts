import { packNumber } from '../shared/fragments'
import { LoadFailure } from '../shared/LoadFailure'
import { FIRST_PACKS, NUM_WORKER_THREADS } from '../shared/packWorkers'
import type { FetchSettings, MeshMessage, WorkerErrorMessage, WorkerReply } from '../shared/protocol'
import { brokenWorker, unusable } from './loadFailures'
import { startWorker, type ViewerWorker } from './workerFactory'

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
  /** Comes once, when all packs are over; with the last failure when one was damaged. */
  onEnd(failure: LoadFailure | undefined): void
}

/** A pack goes this way once, from left to right. */
type PackState = 'waiting' | 'downloading' | 'reading' | 'over'

interface Pack {
  id: number
  uri: string
  state: PackState
}

/** A place in the pool, with the packs that its worker has in hand. */
interface Place {
  /** Made for its first pack, and null once it has broken down. */
  worker?: ViewerWorker | null
  packs: Set<Pack>
}

/** A downloading pack keeps its worker busy for longer than one that is only read. */
const LOAD = { waiting: 0, downloading: 2, reading: 1, over: 0 }

/**
 * Spreads the geometry packs of a model over workers, and sees every pack to its end. In the first place is the worker
 * that has read the package.
 */
export class PackPool {
  private readonly places: Place[] = Array.from({ length: NUM_WORKER_THREADS }, () => ({ packs: new Set() }))
  private count = 0
  private readonly byId = new Map<number, Pack>()
  /** In the order of the package. */
  private readonly waiting = new Set<Pack>()
  private notOver = 0
  /** Packs in a row on which the server has fallen silent. */
  private silent = 0
  private lastFailure: LoadFailure | undefined
  private isEnded = false

  constructor(
    reader: ViewerWorker,
    private readonly owner: PackPoolOwner,
  ) {
    this.places[0].worker = reader
  }

  /** The reader goes on with the first packs by itself. */
  start(geompacks: { id: string; uri: string }[]): void {
    this.count = this.notOver = geompacks.length
    for (const { id, uri } of geompacks) {
      const pack: Pack = { id: packNumber(id), uri, state: 'waiting' }
      this.waiting.add(pack)
      if (!this.byId.has(pack.id)) this.byId.set(pack.id, pack)
    }
    for (const pack of [...this.waiting].slice(0, FIRST_PACKS)) this.give(pack, this.places[0])
    if (this.count === 0) this.finish()
    this.sendToAll()
  }

  /** Ends all workers; nothing is heard of them afterwards. May run twice. */
  end(): void {
    this.isEnded = true
    for (const { worker } of this.places) worker?.terminate()
  }

  receive(place: number, reply: WorkerReply): void {
    if (!reply || !('packId' in reply)) return
    const pack = [...this.places[place].packs].find(({ id }) => id === reply.packId)
    if (!pack) return
    if ('url' in reply) this.silent = 0
    if ('error' in reply) this.hearError(reply.error)
    else if ('mesh' in reply && reply.mesh) this.takeMesh(reply)
    if (reply.ended) this.move(pack, 'over')
    else if ('url' in reply) this.move(pack, 'reading')
  }

  /** A server that says nothing to any worker in turn is not asked for the rest. */
  private hearError({ code, msg, args }: WorkerErrorMessage['error']): void {
    this.lastFailure = new LoadFailure(code, msg)
    if (args.isSilent && ++this.silent >= this.living()) this.giveUp()
  }

  private takeMesh(message: MeshMessage): void {
    try {
      this.owner.takeMesh(message)
    } catch (thrown) {
      this.lastFailure = unusable(thrown)
    }
  }

  /** The owner may end the pool in any of its callbacks. */
  private move(pack: Pack, state: 'reading' | 'over'): void {
    if (this.isEnded) return
    const wasOnItsWay = pack.state === 'downloading'
    pack.state = state
    if (wasOnItsWay) this.sendNext()
    if (state !== 'over' || this.isEnded) return
    for (const { packs } of this.places) packs.delete(pack)
    this.notOver--
    this.tellProgress()
  }

  private tellProgress(): void {
    try {
      this.owner.onProgress((100 * (this.count - this.notOver)) / this.count)
    } finally {
      if (this.notOver === 0) this.finish()
    }
  }

  private finish(): void {
    if (this.isEnded) return
    this.end()
    this.owner.onEnd(this.lastFailure)
  }

  /** Each worker downloads one pack at a time. */
  private sendNext(): void {
    const pack = this.nextWaiting()
    if (!pack || this.isEnded) return
    const workerId = this.leastBusy()
    const place = this.places[workerId]
    if ([...place.packs].some(({ state }) => state === 'downloading')) return
    place.worker ??= this.makeWorker(workerId)
    place.worker.doOperation({
      operation: 'LOAD_GEOMETRY',
      ...this.owner.settingsFor(pack.uri),
      packId: pack.id,
      workerId,
    })
    this.give(pack, place)
  }

  private sendToAll(): void {
    for (const _ of this.places) this.sendNext()
  }

  private makeWorker(place: number): ViewerWorker {
    const worker = startWorker()
    worker.listen({
      onReply: (reply) => this.receive(place, reply),
      onCrash: (message) => this.loseWorker(place, message),
    })
    return worker
  }

  private give(pack: Pack, { packs }: Place): void {
    this.waiting.delete(pack)
    packs.add(pack)
    pack.state = 'downloading'
    if (this.waiting.size === 0) this.owner.onAllRequested()
  }

  /** What the picture lacks goes first, then the order of the package. */
  private nextWaiting(): Pack | undefined {
    if (this.waiting.size === 0) return undefined
    for (const id of this.owner.missingPacks()) {
      const pack = this.byId.get(id)
      if (pack?.state === 'waiting') return pack
    }
    return this.waiting.values().next().value
  }

  /** The first place of those with the smallest load. */
  private leastBusy(): number {
    const loads = this.places.map(({ worker, packs }) =>
      worker === null ? Infinity : [...packs].reduce((load, { state }) => load + LOAD[state], 0),
    )
    return loads.indexOf(Math.min(...loads))
  }

  private living(): number {
    return this.places.filter(({ worker }) => worker !== null).length
  }

  /** What it was reading fails, and others get what it had still to download. */
  loseWorker(place: number, message: string): void {
    const { worker, packs } = this.places[place]
    worker?.terminate()
    this.places[place].worker = null
    if (this.living() === 0) {
      this.lastFailure = brokenWorker(message)
      this.giveUp()
    }
    for (const pack of packs) {
      if (pack.state === 'reading') {
        this.lastFailure = brokenWorker(message)
        this.move(pack, 'over')
      } else {
        packs.delete(pack)
        pack.state = 'waiting'
        this.waiting.add(pack)
      }
    }
    this.sendToAll()
  }

  /** Nothing more can come. */
  private giveUp(): void {
    if (this.notOver === 0 || this.isEnded) return
    this.waiting.clear()
    for (const { packs } of this.places) packs.clear()
    this.notOver = 0
    this.tellProgress()
  }
}
