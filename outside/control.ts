/**
 * What tests use to look into the stand-ins and to disturb them. It exists only when the servers were started with
 * `forTests`. `controlOf(address)` speaks to the servers of another process.
 */
import type { ProjectSketch, SketchedProject } from './sketch'

/** One request as it came: an action of the API server, an upload or a request to the SMS service. */
export interface Heard {
  /** The action, or the last part of the path. */
  name: string
  path: string
  /** In the order in which they were sent. */
  fields: Record<string, string>
  /** Files of an upload, by the name of their part. */
  files?: { part: string; name: string; size: number }[]
}

export interface Disturbance {
  /** The `name` of the requests that it concerns. */
  name: string
  /** Only requests with these fields, such as one project's: tests share the servers. */
  fields?: Record<string, string>
  /** How many requests; by default the next one. */
  times?: number
  /** Milliseconds before anything happens. */
  delay?: number
  /** Answers with this HTTP status and does nothing. */
  status?: number
  /** Answers with this JSON, or as it stands when it is a text, and does nothing. */
  reply?: unknown
}

export interface Control {
  /** The requests so far, oldest first, if wanted those of one name and with certain fields. */
  heard(name?: string, fields?: Record<string, string>): Promise<Heard[]>
  disturb(disturbance: Disturbance): Promise<void>
  /** Adds a project of the test's own, with its own accounts and texts. */
  addProject(sketch: ProjectSketch): Promise<SketchedProject>
  /** The code that was last sent to a mobile number. */
  smsCode(mobile: string): Promise<string | null>
  /**
   * Cuts the connections of these users, and of all who are in a live review with them: as a bad network does, or as a
   * server that ends them for good.
   */
  dropReviews(ids: readonly string[], forGood?: boolean): Promise<void>
}

export function controlOf(address: string): Control {
  const call =
    (operation: string) =>
    async (...values: unknown[]) => {
      const body = JSON.stringify(values)
      const response = await fetch(`${address}/control/${operation}`, { method: 'POST', body })
      if (!response.ok) throw new Error(`${operation}: ${await response.text()}`)
      return response.json()
    }
  return {
    heard: call('heard'),
    disturb: call('disturb'),
    addProject: call('addProject'),
    smsCode: call('smsCode'),
    dropReviews: call('dropReviews'),
  }
}
