/*
 * Drives the SMS button through its rest and countdown on fake time. The mocked `runtime.get`
 * stays pending until a test calls `accept`, so each test decides when the answer comes.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createApp, h, nextTick } from 'vue'
import { runtime } from '../runtime/runtime'
import SmsButton from './SmsButton.vue'

let host: HTMLElement
let unmount = () => {}
/** Lets the SMS service answer. */
let accept: () => void

// The clock is faked before a test mounts the button, so that its timers obey `pass`.
beforeEach(() => {
  vi.useFakeTimers()
  host = document.body.appendChild(document.createElement('div'))
  vi.spyOn(runtime, 'get').mockImplementation(
    () =>
      new Promise((resolve) => {
        accept = () => resolve({ status: 200, text: '{}' })
      }),
  )
})
afterEach(() => {
  unmount()
  host.remove()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

function mount(number?: string, patient?: boolean): HTMLButtonElement {
  const app = createApp(() => h(SmsButton, { number: () => number, patient }))
  app.mount(host)
  unmount = () => app.unmount()
  return host.querySelector('button') as HTMLButtonElement
}

async function pass(seconds: number): Promise<void> {
  await vi.advanceTimersByTimeAsync(seconds * 1000)
  await nextTick()
}

// The two clocks differ: the answer at 5 s starts the count, which shows 58 at 7 s, while the rest
// ends 60 s after the tap, between 59.9 and 60.1 s.
test('the countdown starts with the answer, and the button rests for 60 s from the tap', async () => {
  const button = mount('13800000001')
  button.click()
  await pass(5)
  expect(button.textContent).toContain('获取中')
  accept()
  await pass(2)
  expect(button.textContent).toContain('58')
  await pass(52.9)
  expect(button.disabled).toBe(true)
  await pass(0.2)
  expect(button.disabled).toBe(false)
})

// The answer comes at 61 s. A countdown begun by it would show in place of the second tap's
// waiting text.
test('an answer after the rest starts no countdown', async () => {
  const button = mount('13800000001')
  button.click()
  await pass(61)
  accept()
  await pass(5)
  button.click()
  await pass(1)
  expect(button.textContent).toContain('获取中')
})

test.each([false, true])(
  'after a wrong number only a patient button rests (patient: %s)',
  async (patient) => {
    const button = mount(undefined, patient)
    button.click()
    await pass(59)
    expect(button.disabled).toBe(patient)
    await pass(1)
    expect(button.disabled).toBe(false)
    expect(runtime.get).not.toHaveBeenCalled()
  },
)
