import { connect, createServer, type Socket } from 'node:net'
import { inject, onTestFinished } from 'vitest'

/** An action of the API server, or an operation of the SMS service. */
const NAME = /^GET \S*(?:\?action=|\/sms\/)(\w+)/

/** Milliseconds that a reply takes at least: no phone has its server beside it. */
const LATENCY = 20

export interface BreakingLine {
  address: string
  /** The next request of this name is carried out, but its connection breaks with the reply. */
  breakAt(name: string): void
}

/** Leads to the site over a line of the test's own. */
export async function layBreakingLine(): Promise<BreakingLine> {
  const sockets = new Set<Socket>()
  let awaited = ''
  const line = createServer((phone) => {
    const site = connect(Number(new URL(inject('site')).port), '127.0.0.1')
    let isLast = false
    const end = () => {
      phone.destroy()
      site.destroy()
    }
    for (const socket of [phone, site]) {
      sockets.add(socket)
      socket.on('close', end).on('error', end)
    }
    phone.on('data', (request) => {
      if (NAME.exec(request.toString('latin1'))?.[1] === awaited) {
        awaited = ''
        isLast = true
      }
      site.write(request)
    })
    site.on('data', (reply) => (isLast ? end() : setTimeout(() => phone.write(reply), LATENCY)))
  })
  await new Promise<void>((resolve) => line.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => {
    line.close()
    for (const socket of sockets) socket.destroy()
  })
  const { port } = line.address() as { port: number }
  return {
    address: `http://127.0.0.1:${port}`,
    breakAt: (name) => {
      awaited = name
    },
  }
}
