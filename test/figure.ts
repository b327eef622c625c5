import { expect } from 'vitest'

/** Prints one speed figure, and fails when it is above its limit. */
export function figure(name: string, value: number, atMost?: number): void {
  const limit = atMost === undefined ? '' : `  (at most ${atMost})`
  console.log(`${name}: ${value.toPrecision(3)}${limit}`)
  if (atMost !== undefined) expect(value, name).toBeLessThanOrEqual(atMost)
}

/** Milliseconds of the fastest of a few runs: what the machine does besides only ever adds. */
export function fastest(work: () => void, runs = 5): number {
  const times = Array.from({ length: runs }, () => {
    const start = performance.now()
    work()
    return performance.now() - start
  })
  return Math.min(...times)
}

export function median(values: readonly number[]): number {
  return [...values].sort((a, b) => a - b)[values.length >> 1]
}
