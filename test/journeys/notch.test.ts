/*
 * Lays a status bar and a home bar over the phone through a Chromium debugging session, then opens
 * pages and sheets and expects no readable text beneath either. textsUnderBars does the looking
 * inside the page and returns the texts it finds, so a failed poll names them. The insets are set
 * once, before the first page under test is opened.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { openPhone, servers, signIn } from './phone'

/** Heights in px of what a phone with a notch lays over its pages. */
const STATUS_BAR = 59
const HOME_BAR = 34

const PAGES = [
  'slip.html?x=2',
  'slip.html?x=4',
  'view/cyPage.html?type=进度',
  'view/role.html',
  'view/aboutUs.html',
  'Model/index.html?modelid=1&modelname=住宅楼&modelpath=models/none.vkt',
]

/** Each with what opens it. */
const SHEETS = [
  ['view/addMatter.html?type=进度', '选择开始日期'],
  ['view/aboutUs.html', '查看注册协议'],
]

test('no text lies under the status bar or the home bar', async () => {
  const phone = await openPhone()
  const devTools = await phone.context().newCDPSession(phone)
  const insets = { top: STATUS_BAR, topMax: STATUS_BAR, bottom: HOME_BAR, bottomMax: HOME_BAR }
  await devTools.send('Emulation.setSafeAreaInsetsOverride', { insets })
  // More people than fit on the screen.
  const members = Array.from({ length: 14 }, (_, i) => ({ name: `工人${i + 1}` }))
  const project = await servers.addProject({ projectName: '刘海屏测试', members })
  await signIn(phone, project.members[0])

  for (const page of PAGES) {
    await phone.goto(`/${page}`)
    // Without a heading the page may still be empty, and an empty page would pass.
    await phone.locator('h1, .van-nav-bar__title').waitFor()
    await expect.poll(() => textsUnderBars(phone), { message: page }).toEqual([])
  }

  for (const [page, opener] of SHEETS) {
    await phone.goto(`/${page}`)
    await phone.getByText(opener).tap()
    // It has come to rest.
    await phone.locator('.van-popup:not([class*="enter-active"])').waitFor()
    await expect.poll(() => textsUnderBars(phone), { message: opener }).toEqual([])
  }
})

/** Texts of which something is seen there. */
function textsUnderBars(phone: Page): Promise<string[]> {
  return phone.evaluate(
    ([statusBar, homeBar]) => {
      const bars = [
        { from: 0, to: statusBar },
        { from: innerHeight - homeBar, to: innerHeight },
      ]
      const found: string[] = []
      const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT)
      while (texts.nextNode()) {
        const text = texts.currentNode as Text
        const range = document.createRange()
        range.selectNodeContents(text)
        // A text that wraps gives a rectangle for each line.
        for (const { left, right, top, bottom } of range.getClientRects()) {
          const isSeen = bars.some(({ from, to }) => {
            // The part of the line inside the bar: a line from 50 to 70 meets the status bar from
            // 50 to 59, which is 9 pixels. The element at the middle of that part must belong to
            // the text, as covered or scrolled-out text does not count.
            const [upper, lower] = [Math.max(top, from), Math.min(bottom, to)]
            const seen = document.elementFromPoint((left + right) / 2, (upper + lower) / 2)
            return lower - upper > 1 && !!seen && !!text.parentElement?.contains(seen)
          })
          if (isSeen) found.push(text.data.trim())
        }
      }
      return found
    },
    [STATUS_BAR, HOME_BAR] as const,
  )
}
