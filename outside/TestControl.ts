/*
 * Records the requests that the servers receive and lets tests interfere with them. `disturb`
 * queues a disturbance, and `hear` notes each request and uses up the first one that fits. `heard`
 * reads the notes back, while the other methods hand over to the store, the SMS service and the
 * relay.
 */
import type { Control, Disturbance, Heard } from './control'
import type { Relay } from './relay'
import { addProject, type ProjectSketch, type SketchedProject } from './sketch'
import type { SmsService } from './sms'
import type { Store } from './store'

export const CONTROL_OPERATIONS = ['heard', 'disturb', 'addProject', 'smsCode', 'dropReviews'] as const

/** The servers' side of what tests can see and do. */
export class TestControl implements Control {
  private readonly all: Heard[] = []
  private readonly disturbances: (Disturbance & { times: number })[] = []

  constructor(
    private readonly store: Store,
    private readonly sms: SmsService,
    private readonly relay: Relay,
  ) {}

  /** Notes a request and answers what shall disturb it. */
  hear(request: Heard): Disturbance | undefined {
    this.all.push(request)
    const found = this.disturbances.find(
      ({ times, name, fields }) => times > 0 && name === request.name && hasFields(request, fields),
    )
    // A spent disturbance stays in the list with 0 times and is passed over. Of two that fit, the
    // one queued first is used up first.
    if (found) found.times -= 1
    return found
  }

  async heard(name?: string, fields?: Record<string, string>): Promise<Heard[]> {
    return this.all.filter((request) => (!name || request.name === name) && hasFields(request, fields))
  }

  async disturb(disturbance: Disturbance): Promise<void> {
    // The spread comes second, so that a `times` in the disturbance replaces the default of 1.
    this.disturbances.push({ times: 1, ...disturbance })
  }

  async addProject(sketch: ProjectSketch): Promise<SketchedProject> {
    return this.store.change((data) => addProject(data, sketch))
  }

  async smsCode(mobile: string): Promise<string | null> {
    return this.sms.codeFor(mobile) ?? null
  }

  async dropReviews(ids: readonly string[], forGood?: boolean): Promise<void> {
    this.relay.dropConnections(ids, forGood)
  }
}

/**
 * Without fields there is nothing to fail, so every request fits. Further fields of the request do
 * not matter.
 */
function hasFields(request: Heard, fields: Record<string, string> = {}): boolean {
  return Object.entries(fields).every(([name, value]) => request.fields[name] === value)
}
