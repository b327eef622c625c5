/*
 * Puts alerts and heads-up messages into a real page and reads back what stands there. The tests
 * share the document's body, which is emptied after each, and tell by class names which texts
 * show. They cover texts with markup, lists of files, the order of closing and what a click
 * reaches.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { AlertBox } from './AlertBox'
import { HudMessage } from './HudMessage'

afterEach(() => document.body.replaceChildren())

const texts = (selector: string) =>
  Array.from(document.querySelectorAll(selector), ({ textContent }) => textContent)

test.each(['<img src=x onerror=alert(1)>', '&lt;b&gt;', '{0}</div><script>', '"\'`\\'])(
  '%s is only ever text',
  (hostile) => {
    AlertBox.displayError(document.body, hostile, hostile, undefined, [hostile, [hostile]])
    AlertBox.displayErrors(document.body, 'img-reload', [
      { header: hostile, msg: `${hostile}<ul>${hostile}, b</ul>`, hints: [hostile] },
    ])
    HudMessage.displayMessage(document.body, { msgTitleKey: hostile, messageKey: hostile })
    // An element here would mean that a text had been parsed as markup.
    expect(document.body.querySelector('img, b, script')).toBeNull()
    expect(texts('.alertBoxTitle, .alertBoxText, .hudTitle, .hudMessage')).toEqual(Array(6).fill(hostile))
    // The first two come from the hints of displayError. The list within the message of
    // displayErrors is split at its comma into the next two, and its hint comes last.
    expect(texts('li')).toEqual([hostile, hostile, hostile, 'b', hostile])
  },
)

test('lists of files stand below the sentence that they belong to', () => {
  const hint = 'Upload these: <ul>a.dwg,b.dwg</ul> soon'
  // An empty title falls back to a general one, and the empty hint and the empty list add no
  // entries.
  AlertBox.displayError(document.body, 'Missing <ul>a</ul>', '', '', [[hint], '', []])
  expect(texts('.alertBoxTitle, .alertBoxText')).toEqual(['Error Occurred', 'Missing <ul>a</ul>'])
  expect(document.querySelector('ul')?.innerHTML.replaceAll(' data-kelv=""', '')).toBe(
    '<li>Upload these: </li><ul><li>a.dwg</li><li>b.dwg</li></ul>',
  )
  expect(AlertBox.extractList('a, b')).toEqual({ msg: 'a, b', list: [] })
})

test('the latest alert closes first, and none is left when its viewer has gone', () => {
  const viewer = document.createElement('div')
  document.body.append(viewer)
  for (const msg of ['a', 'b', 'c']) AlertBox.displayError(viewer, msg)
  document.querySelector('button')?.click()
  // The first button closes 'a' and dismiss takes 'c', the latest, so 'b' is left.
  expect([AlertBox.dismiss(), texts('.alertBoxText')]).toEqual([true, ['b']])
  viewer.remove()
  expect(AlertBox.dismiss()).toBe(false)
})

test('what lies below a heads-up message can be clicked, and so can all that it offers', () => {
  const viewer = document.createElement('div')
  // It fills the window, as elementFromPoint finds nothing outside.
  viewer.style.cssText = 'position:fixed;inset:0'
  document.body.append(viewer)
  const ignore = () => {}
  HudMessage.displayMessage(
    viewer,
    { msgTitleKey: 'a', messageKey: 'b', buttonText: 'c' },
    ignore,
    ignore,
    ignore,
  )
  const isReached = (selector: string) => {
    const found = viewer.querySelector(selector) as Element
    const { x, y, width, height } = found.getBoundingClientRect()
    return document.elementFromPoint(x + width / 2, y + height / 2) === found
  }
  const parts = ['.hudTitle', '.hudMessage', '.hudClose', '.hudButton', '.hudCheckbox', 'label']
  expect(parts.map(isReached)).toEqual([false, false, true, true, true, true])
})

test('one message shows at a time', () => {
  // Notes how many messages are still listed at the moment of the callback: 0, so a message leaves
  // the list before it tells.
  const closed = vi.fn(() => HudMessage.instances.length)
  const show = (messageKey: string) =>
    HudMessage.displayMessage(document.body, { msgTitleKey: 'title', messageKey }, closed)
  show('first')
  show('second')
  expect(texts('.hudMessage')).toEqual(['first'])
  document.querySelector<HTMLElement>('.hudClose')?.click()
  expect(closed.mock.results).toMatchObject([{ value: 0 }])
  show('third')
  // Its viewer ends.
  document.body.replaceChildren()
  // 'third' was never dismissed, but without its element it doesn't block the next.
  show('fourth')
  expect(texts('.hudMessage')).toEqual(['fourth'])
  expect([HudMessage.dismiss(), HudMessage.dismiss()]).toEqual([true, false])
})
