/** Frame times in milliseconds. */
export interface FrameTimes {
  min: number
  target: number
  max: number
}

/** From frames a second: the highest rate, the wanted one and the lowest. */
export function frameTimes(highest = 120, wanted = 30, lowest = 15): FrameTimes {
  return { min: 1000 / highest, target: 1000 / wanted, max: 1000 / lowest }
}

/** Phones get twice the time. */
export function doubled({ min, target, max }: FrameTimes): FrameTimes {
  return { min: 2 * min, target: 2 * target, max: 2 * max }
}

/** Moves the budget of a picture by a millisecond, towards the wanted time between pictures. */
export function adaptBudget(budget: number, average: number, { min, target, max }: FrameTimes): number {
  if (average < target && budget < max) return budget + 1
  return average > target && budget > min ? budget - 1 : budget
}
