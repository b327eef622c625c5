import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { requireUnused, useFolder } from './folderUser'
import { Relay } from './relay'
import { respond } from './respond'
import { DEMO, seed } from './seed/seed'
import { SmsService } from './sms'
import { Store } from './store'
import { TestControl } from './TestControl'

export interface OutsideOptions {
  /** 0 takes a free one. */
  port: number
  /** Starts with the seeded data instead of what the last run left. */
  fresh?: boolean
  dataFolder?: string
  /** Lets tests look into the servers and disturb them (see `control.ts`). */
  forTests?: boolean
}

export interface Outside {
  address: string
  demo: { mobile: string; password: string }
  close(): Promise<void>
}

/** Chinese texts travel in the address, nine bytes for each character. */
const LONGEST_HEADERS = 2 ** 18

/**
 * Milliseconds that a connection waits for the next request. On a slow network a new one takes most of the second
 * that the app gives an answer, and a form takes its time to be filled in.
 */
const KEEP_ALIVE = 120_000

/** Serves the built app and the stand-ins for the servers that other people run, all on one port. */
export async function startOutside(options: OutsideOptions): Promise<Outside> {
  const { port, fresh, dataFolder = 'data/server', forTests = false } = options
  await requireUnused(dataFolder)
  const store = new Store(dataFolder, { fresh })
  if (store.isNew) seed(store)
  const sms = new SmsService()

  const server = createServer(
    { maxHeaderSize: LONGEST_HEADERS, keepAliveTimeout: KEEP_ALIVE },
    (request, response) => {
      respond(request, response, { store, sms, control }).catch((error) => {
        console.error(`${request.url?.split('?')[0]} failed:`, error)
        if (!response.headersSent) response.statusCode = 500
        response.end()
      })
    },
  )
  const relay = new Relay(server)
  const control = forTests ? new TestControl(store, sms, relay) : undefined
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject)
    server.listen(port, '127.0.0.1', resolve)
  })
  const { port: taken } = server.address() as AddressInfo
  const leaveFolder = useFolder(dataFolder, taken)
  return {
    address: `http://127.0.0.1:${taken}`,
    demo: DEMO,
    close: () =>
      new Promise((resolve) => {
        leaveFolder()
        // Else its connections would stay open.
        relay.close()
        server.close(() => resolve())
        server.closeAllConnections()
      }),
  }
}
