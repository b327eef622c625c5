import { expect, test, vi } from 'vitest'
import { colorFrom, numberFrom, planesFrom, settingFrom } from './hostValues'

const hex = (given: unknown) => colorFrom('', given as never)?.getHexString()
const planes = (given: unknown) => planesFrom('', given as never)?.map((plane) => plane.toArray())

test('what pages hand over is understood, or the console tells what was wanted', () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  const understood: [unknown, unknown][] = [
    [hex({ r: 1, g: 0, b: 0 }), 'ff0000'],
    [planes([{ x: 0, y: 1, z: 0, w: 2 }]), [[0, 1, 0, 2]]],
    [planes(undefined), []],
    [numberFrom('', '0.5'), 0.5],
    [settingFrom('', 'false', true), false],
    [settingFrom('', '2', 1), 2],
  ]
  for (const [value, expected] of understood) expect(value).toEqual(expected)
  expect(warn).not.toHaveBeenCalled()
  const refused = [
    ...['reddish', '', Number.NaN, null, { r: 1 }, []].map(hex),
    ...[[{ x: 0, y: 0, z: 0, w: 1 }], [[0, 0, 1]], 'x', [null, [0, 0, 1, 0]]].map(planes),
    ...['', 'x', undefined, Number.NaN].map((given) => numberFrom('', given as unknown)),
  ]
  expect(refused.filter((value) => value !== undefined)).toEqual([])
  expect(warn).toHaveBeenCalledTimes(refused.length)
})
