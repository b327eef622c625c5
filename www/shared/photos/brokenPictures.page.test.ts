/*
 * Lets one picture fail again and again under fake timers, to check that its pause stays long.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { askAgainLater } from './brokenPictures'

test('a picture that is gone for good is left alone, however often the network has returned', () => {
  vi.useFakeTimers()
  const picture = document.createElement('img')
  document.body.append(picture)
  onTestFinished(() => {
    picture.remove()
    vi.useRealTimers()
  })
  const ask = vi.spyOn(picture, 'setAttribute').mockImplementation(() => {})
  const fail = () => askAgainLater({ target: picture } as unknown as Event)
  for (let day = 0; day < 30; day++) {
    fail()
    dispatchEvent(new Event('online'))
  }
  // The 31st failure: uncapped, 2000 * 2 ** 30 ms would overflow the browser's timer and fire at
  // once.
  fail()
  ask.mockClear()
  vi.advanceTimersByTime(60_000)
  expect(ask).not.toHaveBeenCalled()
})
