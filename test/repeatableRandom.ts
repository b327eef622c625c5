import { beforeEach } from 'vitest'

/**
 * Random cases are others in each run. A test that fails names the seed of its file, and `SEED=123 npm test -- Name`
 * brings the same cases again.
 */
const seed = Number(process.env.SEED ?? Date.now() % 1_000_000)

let state = seed
Math.random = () => {
  state = (state + 0x6d2b79f5) | 0
  let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
  mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
  return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
}

beforeEach(({ onTestFailed }) => {
  onTestFailed(() => console.log(`Random cases: SEED=${seed}`))
})
