/*
 * Plays a display and a GPU of known speed against the budget, without drawing anything. Each
 * simulated picture takes a whole number of display frames, and its time stamp is all that the
 * budget learns of the speed. Storage is a map that is emptied before each test, so budgets made
 * within one test inherit from each other.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { FrameBudget } from './FrameBudget'

const MILLION = 1_000_000
const BUILDING = 20 * MILLION

const storage = new Map<string, string>()

beforeEach(() => {
  storage.clear()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => storage.get(key) ?? null,
    setItem: (key: string, value: string) => storage.set(key, value),
  })
})

/** Turns the building for so many pictures, on a GPU that draws so many triangles in a millisecond. */
function turn(budget: FrameBudget, speed: number, pictures: number, start = 0) {
  let time = start
  const drawn: number[] = []
  for (let i = 0; i < pictures; i++) {
    budget.begin(time, (drawn.at(-1) ?? 0) < BUILDING)
    drawn.push(Math.min(budget.triangles, BUILDING))
    // A display has 60 pictures a second.
    time += Math.max(1, Math.ceil(drawn[i] / speed / (1000 / 60))) * (1000 / 60)
  }
  return { drawn, time }
}

test('a fast GPU soon shows all of a large building, a slow one what it can in the wanted time, without flicker', () => {
  expect(turn(new FrameBudget(), 5 * MILLION, 20).drawn.at(-1)).toBe(BUILDING)
  // Two display frames are the wanted 33 ms, in which this GPU draws up to 3.3 million triangles.
  const slow = turn(new FrameBudget(), 0.1 * MILLION, 60).drawn.slice(-30)
  expect(new Set(slow).size).toBe(1)
  expect(slow[0] / MILLION).toBeGreaterThan(1.6)
  expect(slow[0] / MILLION).toBeLessThan(3.4)
})

test('without a GPU a tower is turned by its largest parts, and what can be drawn in time stays whole', () => {
  // At 1,000 a millisecond, 750,000 triangles take 750 ms, which is too long to wait, so the
  // budget falls to its least. At 4,000 they take about 200 ms, which is put up with.
  for (const [speed, least, most] of [
    [1_000, 100_000, 100_000],
    [4_000, 750_000, 750_000],
  ]) {
    const drawn = turn(new FrameBudget(), speed, 60).drawn.slice(-30)
    expect(new Set(drawn).size, `${speed} triangles a millisecond: ${drawn}`).toBe(1)
    expect(drawn[0]).toBeGreaterThanOrEqual(least)
    expect(drawn[0]).toBeLessThanOrEqual(most)
  }
})

test('a pause is no sign of a slow GPU', () => {
  const budget = new FrameBudget()
  const { time } = turn(budget, 5 * MILLION, 20)
  const before = budget.triangles
  turn(budget, 5 * MILLION, 1, time + 3000)
  // The pause counts as 133 ms at most, which lifts the average to about 46 ms and costs one step
  // of 0.9.
  expect(budget.triangles).toBeGreaterThan(0.7 * before)
  budget.rest(time + 3050)
  turn(budget, 5 * MILLION, 1, time + 60_000)
  expect(budget.triangles).toBeGreaterThan(0.7 * before)
})

test('a viewer begins with what the device could do before, and a device that was busy once is not slow', () => {
  const slow = 1_000
  const fast = 5 * MILLION
  const begun = [slow, slow, slow, fast, fast, slow, fast].map((speed) => {
    const budget = new FrameBudget()
    const { triangles } = budget
    budget.rest(turn(budget, speed, 60).time)
    return Math.round(triangles / 1000)
  })
  // A start is the geometric mean of the last two results, each capped at 2 million: after one
  // slow run √(2,000,000 * 100,000) is about 447,000, after two it is 100,000.
  expect(begun).toEqual([2000, 447, 100, 100, 447, 2000, 447])
})

test.each([
  [
    'forbidden',
    () => {
      throw new Error('SecurityError')
    },
  ],
  ['damaged', () => '[null,"x",-1'],
  ['somebody else’s', () => '[null,"x",-1]'],
])('storage that is %s costs nothing', (_, getItem) => {
  const setItem = () => {
    throw new Error('QuotaExceededError')
  }
  vi.stubGlobal('localStorage', { getItem, setItem })
  const budget = new FrameBudget()
  expect(budget.triangles).toBe(2 * MILLION)
  // Slow pictures change the budget, so that rest really tries to write.
  const { time } = turn(budget, 1_000, 10)
  expect(() => budget.rest(time)).not.toThrow()
})
