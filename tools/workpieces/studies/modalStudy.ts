import type { ModelDescription } from '../../modelFiles/model'
import { bendingMode } from './beam'
import { figure, Study } from './Study'

/** How far the free end is drawn from its place, in metres. */
const SWING = 0.12
const RESULT = 'Total Modal Displacement'

/** The three slowest ways in which the bar swings up and down. */
export function modalStudy(): ModelDescription {
  const study = new Study('Modal Frequencies', 'SimCaseModalFrequencies')
  const plots = [1, 2, 3].map((number) => {
    const { frequency, shape } = bendingMode(number)
    return {
      name: RESULT,
      // Only the shape is known: the free end moves by 1.
      ends: [0, 1] as const,
      valueAt: (x: number) => Math.abs(shape(x)),
      lift: (x: number) => SWING * shape(x),
      values: { 'Result type': RESULT, Mode: `${number}: ${figure(frequency)} Hz` },
    }
  })
  study.addResults(RESULT, {}, plots)
  return study.describe()
}
