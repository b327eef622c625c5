/*
 * Mounts the real carousel in a host 300 pixels wide and drives it with made-up touches and
 * clicks. Each check polls until the slide at the host's left edge and the marked anchor agree,
 * since a turn takes time. `host`, `taps` and `unmount` are renewed for each test, so nothing
 * leaks from one into the next.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createApp, h } from 'vue'
import Carousel from './Carousel.vue'

const WIDTH = 300
let host: HTMLElement
let taps: number[]
let unmount = () => {}

beforeEach(() => {
  taps = []
  host = document.body.appendChild(document.createElement('div'))
  // The browser's mouse may still lie where an earlier test has left it.
  host.style.cssText = `width: ${WIDTH}px; height: 100px; pointer-events: none`
})
afterEach(() => {
  unmount()
  host.remove()
})

function mount(count: number, advance?: number): void {
  // The addresses differ only by their index, which is enough to tell the slides apart; the images
  // never need to load.
  const pictures = Array.from({ length: count }, (_, index) => `data:image/svg+xml,${index}`)
  const app = createApp(() => h(Carousel, { pictures, advance, onTap: (index: number) => taps.push(index) }))
  app.mount(host)
  unmount = () => app.unmount()
}

const anchors = () => [...host.querySelectorAll('.flicking_con > *')] as HTMLElement[]
const marked = () => anchors().findIndex((anchor) => anchor.classList.contains('on'))
/** Which picture fills the view; -1 while it moves. */
const inView = () =>
  [...host.querySelectorAll('li')].findIndex(
    (slide) => Math.abs(slide.getBoundingClientRect().left - host.getBoundingClientRect().left) < 0.5,
  )

function touch(type: string, x: number, y = 50): void {
  const target = host.querySelector('li') as HTMLElement
  // `touches` lists the fingers still on the screen, so it is empty once the only finger has
  // lifted.
  const touches = type === 'touchend' ? [] : [new Touch({ identifier: 1, target, clientX: x, clientY: y })]
  target.dispatchEvent(new TouchEvent(type, { touches, bubbles: true, cancelable: true }))
}

/**
 * The finger starts at 150 and moves in two equal steps: for x = -60 it passes 120 and ends at 90.
 */
function drag(x: number, y = 0): void {
  touch('touchstart', 150)
  touch('touchmove', 150 + x / 2, 50 + y / 2)
  touch('touchmove', 150 + x, 50 + y)
  touch('touchend', 0)
}

// The parts are shares of the width: -0.2 is 60 pixels and turns the page, -0.14 is 42 and
// doesn't. In the upright case the finger goes 60 pixels across but 90 down.
test.each([
  ['a drag to the left turns on', 3, -0.2, 0, 1],
  ['a drag to the right turns from the first to the last', 3, 0.2, 0, 2],
  ['two pictures turn both ways', 2, 0.2, 0, 1],
  ['a short drag springs back', 3, -0.14, 0, 0],
  ['an upright drag belongs to the page', 3, -0.2, 90, 0],
  ['a single picture stays', 1, -0.5, 0, 0],
])('%s', async (_, count, part, y, expected) => {
  mount(count)
  drag(part * WIDTH, y)
  await expect.poll(() => [inView(), marked()]).toEqual([expected, expected])
  host.querySelector('li')?.click()
  // A click right after a sideways drag doesn't count as a tap, even when the drag sprang back.
  // After an upright drag, or with a single picture, it does.
  expect(taps).toEqual(y === 0 && count > 1 ? [] : [0])
})

test('a tap on an anchor leads to its picture, and after the last comes the first', async () => {
  mount(3)
  anchors()[2].click()
  await expect.poll(() => [inView(), marked()]).toEqual([2, 2])
  ;(host.querySelector('.btn_next') as HTMLElement).click()
  await expect.poll(() => [inView(), marked()]).toEqual([0, 0])
})

test('it moves on by itself, but not under a finger', async () => {
  mount(3, 1000)
  await expect.poll(marked).toBe(1)
  touch('touchstart', 150)
  const held = inView()
  // Longer than the 1000 milliseconds between two turns, so a timer that ignored the finger would
  // show.
  await new Promise((resolve) => setTimeout(resolve, 1500))
  expect(inView()).toBe(held)
  touch('touchend', 0)
  await expect.poll(marked).toBe(2)
})
