/*
 * Drives the demo page with command buttons, and reads the viewer after each step to see what the
 * command did. The steps share one page, so selections and isolated nodes carry over to the next.
 */
import { expect, inject, onTestFinished, test } from 'vitest'
import type { Viewer3D } from '../../viewer'
import { openBrowser } from './phone'

test('a model page with more buttons searches, selects by id and moves the camera', async () => {
  const browser = await openBrowser()
  const page = await browser.newPage({ viewport: { width: 400, height: 400 }, deviceScaleFactor: 0.25 })
  onTestFinished(() => page.close())
  const alerts: string[] = []
  // An open dialog would block the page, so each is noted and accepted at once.
  page.on('dialog', (dialog) => {
    alerts.push(dialog.message())
    dialog.accept()
  })
  await page.goto(`${inject('site')}/demo/commands.html`)
  // The function is sent as source text and evaluated in the page, so it must not use variables of
  // the test. That is why `until` takes the expected value separately.
  const ask = <Answer>(read: (viewer: Viewer3D) => Answer) =>
    page.evaluate(`(${read})(document.querySelector('canvas').viewer)`) as Promise<Answer>
  const until = (read: (viewer: Viewer3D) => unknown, expected: unknown) =>
    expect.poll(() => ask(read)).toEqual(expected)
  await until((viewer) => Boolean(viewer.model?.getData().instanceTree), true)

  await page.fill('#txt_search', '墙')
  await page.click('#button_searchComponent')
  await until((viewer) => viewer.getIsolatedNodes().length > 100, true)
  // Only the names of types have this word.
  await page.fill('#txt_search', '混凝土')
  await page.click('#button_searchComponent')
  await until((viewer) => viewer.getIsolatedNodes().length, 0)

  // 'abc' holds no id and brings the first alert. The second text selects 241 and 242 and drops
  // the x, and properties of two parts bring the other alert.
  for (const typed of ['abc', '[241, x, 242]']) {
    await page.fill('#txt_manSelSet', typed)
    await page.click('#bn_manSelect')
  }
  await page.click('#bn_properties')
  expect(alerts).toEqual(['No Object IDs specified.', '每次只能查询一个构件的属性'])
  // An id in quotes counts as well, so 241 goes and 242 stays.
  await page.fill('#txt_manSelSet', "'241'")
  await page.click('#bn_manDeselect')
  await until((viewer) => viewer.getSelection(), [242])

  await page.click('#bn_getObjTree')
  const rows = page.locator('#myTree label:visible')
  // The first click selects, the others add with Control. The right click must keep all three for
  // Isolate.
  for (const row of [0, 1, 2]) await rows.nth(row).click({ modifiers: row > 0 ? ['Control'] : [] })
  await rows.nth(2).click({ button: 'right' })
  await page.getByText('Isolate', { exact: true }).click()
  await until((viewer) => viewer.getIsolatedNodes().length, 3)

  await page.click('#bn_cameraTop')
  await until((viewer) => viewer.getCamera().position.toArray().map(Math.round), [0, 0, 100])
})
