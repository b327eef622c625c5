import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'

export interface OutsideOptions {
  /** 0 takes a free one. */
  port: number
  /** Starts with the seeded data instead of what the last run left. */
  fresh?: boolean
  dataFolder?: string
}

export interface Outside {
  address: string
  demo: { mobile: string; password: string }
  close(): Promise<void>
}

/** Serves the built app and the stand-ins for the servers that other people run, all on one port. */
export async function startOutside({ port }: OutsideOptions): Promise<Outside> {
  const server = createServer((_, response) => response.end())
  await new Promise<void>((resolve) => server.listen(port, '127.0.0.1', resolve))
  return {
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    demo: { mobile: '', password: '' },
    close: () => new Promise((resolve) => server.close(() => resolve())),
  }
}
