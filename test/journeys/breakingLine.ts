import { connect, createServer, type Socket } from 'node:net'
import { inject, onTestFinished } from 'vitest'

const ACTION = /^GET \S*\?action=(\w+)/

export interface BreakingLine {
  address: string
  /** The next request of this action is carried out, but its connection breaks with the reply. */
  breakAt(action: string): void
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
      if (ACTION.exec(request.toString('latin1'))?.[1] === awaited) {
        awaited = ''
        isLast = true
      }
      site.write(request)
    })
    site.on('data', (reply) => (isLast ? end() : phone.write(reply)))
  })
  await new Promise<void>((resolve) => line.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => {
    line.close()
    for (const socket of sockets) socket.destroy()
  })
  const { port } = line.address() as { port: number }
  return {
    address: `http://127.0.0.1:${port}`,
    breakAt: (action) => {
      awaited = action
    },
  }
}
