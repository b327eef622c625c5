import { once } from 'node:events'
import { createServer } from 'node:net'

/**
 * Ends with one line when it is the machine that is in the way. Other errors than plain ones are faults in the code.
 * @param {Error} failure
 * @returns {never}
 */
export function giveUp(failure) {
  console.error(failure.constructor === Error ? failure.message : failure)
  process.exit(1)
}

/** The port that the environment variable PORT names, else 8080. Nothing goes on when no server can listen there. */
export async function freePort() {
  const port = process.env.PORT || 8080
  try {
    const server = createServer().listen(Number(port), '127.0.0.1')
    await once(server, 'listening')
    server.close()
  } catch (failure) {
    const { code } = /** @type {NodeJS.ErrnoException} */ (failure)
    const reason = code === 'EADDRINUSE' ? 'is in use' : `can’t be used (${code})`
    giveUp(new Error(`Port ${port} ${reason}. Name another one in the environment variable PORT.`))
  }
  return Number(port)
}
