import { spawnSync } from 'node:child_process'

/** Format and lint rules. Most of what they complain about, they also mend. */
const { status } = spawnSync('npx', ['biome', 'check', '--error-on-warnings', '.'], { stdio: 'inherit' })
if (status !== 0) console.error('Most of this is mended by: npx biome check --write .')
process.exit(status ?? 1)
