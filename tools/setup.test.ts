/*
 * Runs the setup script as a process of its own with ports it can't have, and checks its exit
 * status and output.
 */
import { spawnSync } from 'node:child_process'
import { once } from 'node:events'
import type { AddressInfo } from 'node:net'
import { createServer } from 'node:net'
import { expect, test } from 'vitest'

test('a port that can’t be had is told at once, in one line', async () => {
  // Port 0 lets the system pick a free one, which this server then occupies for the first case.
  const server = createServer().listen(0, '127.0.0.1')
  await once(server, 'listening')
  const { port } = server.address() as AddressInfo
  for (const PORT of [`${port}`, 'abc', '99999']) {
    const options = { encoding: 'utf8' as const, env: { ...process.env, PORT } }
    const { status, stdout, stderr } = spawnSync(process.execPath, ['tools/setup.mjs', '--port'], options)
    // Empty output also shows that it stopped before announcing any installation.
    expect({ status, stdout }).toEqual({ status: 1, stdout: '' })
    expect(stderr).toMatch(new RegExp(`^Port ${PORT} .*\n$`))
  }
  server.close()
})
