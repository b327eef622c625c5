import { expect } from 'vitest'

/** Prints one speed figure, and fails when it is above its limit. */
export function figure(name: string, value: number, atMost?: number): void {
  const limit = atMost === undefined ? '' : `  (at most ${atMost})`
  console.log(`${name}: ${value.toPrecision(3)}${limit}`)
  if (atMost !== undefined) expect(value, name).toBeLessThanOrEqual(atMost)
}
