/*
 * Drives the review panel inside a viewer page, with messages passing through a relay in memory.
 * One viewer and one panel are opened for all tests and are not reset in between, so order
 * matters: the last test narrows the page and closes the panel. The panel updates its user rows
 * and its scrolling in an animation frame, which is why the tests wait for them.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { page as browserPage, userEvent } from 'vitest/browser'
import { ONE_BLOCK, type OpenedModel, openGuiViewer } from '../../../test/fixtures/guiViewer'
import { openClient, useMemoryRelay } from '../../../test/fixtures/memoryRelay'
import { COARSE } from '../../../test/fixtures/pageViewer'
import type { Collaboration } from './Collaboration'
import type { DockingCollabPanel } from './DockingCollabPanel'

const ID = 'Kelvoran.Viewing.Collaboration'

let opened: OpenedModel
let panel: DockingCollabPanel
let channel: string

beforeAll(async () => {
  useMemoryRelay()
  opened = await openGuiViewer('review', ONE_BLOCK, COARSE)
  const { viewer } = opened
  viewer.loadExtension(ID)
  const extension = viewer.getExtension(ID) as Collaboration
  await vi.waitFor(() => expect(extension.panel).not.toBeNull())
  panel = extension.panel as DockingCollabPanel
  panel.setVisible(true)
  channel = extension.viewtx?.channelId as string
  // One row means that the channel's user list has arrived, so the tests can talk in the channel
  // from here on.
  await vi.waitFor(() => expect(panel.tbody.rows).toHaveLength(1))
})

afterAll(() => opened.close())

test('of thousands of texts the latest stay, and the last one is in view', async () => {
  const ann = await openClient(channel)
  // Even numbers go out as `/nick` commands, odd ones as texts. Of the 1500 texts the panel keeps
  // 300, ending with 2999, while the last name is 2998.
  for (let i = 0; i < 3000; i++) ann.sendChatMessage(`${i % 2 ? '' : '/nick '}${i}`, channel)
  const texts = () => Array.from(panel.chatHistory.querySelectorAll('.messageText'), (one) => one.textContent)
  await vi.waitFor(() => expect(texts().at(-1)).toBe('2999'))
  expect(texts().length).toBeGreaterThan(100)
  expect(texts().length).toBeLessThan(1000)
  await vi.waitFor(() => {
    const { scrollTop, scrollHeight, clientHeight } = panel.chatHistory
    expect(scrollHeight - scrollTop - clientHeight).toBeLessThan(2)
    expect(panel.tbody.textContent).toContain('2998')
  })
  ann.disconnect()
})

test('the key that opens a box does not close it', async () => {
  const invite = panel.content.querySelector('button') as HTMLButtonElement
  invite.focus()
  // The press opens the box and moves the focus into its input, so the rest of the same key stroke
  // lands there.
  await userEvent.keyboard('{Enter}')
  const input = document.querySelector('#collabBox input') as HTMLInputElement
  expect(document.activeElement).toBe(input)
  document.querySelector<HTMLElement>('.collabBoxClose')?.click()
})

test('on a phone the cross leaves a line, and the review goes on', async () => {
  await browserPage.viewport(375, 700)
  opened.page.style.width = '375px'
  const press = () => panel.closer.click()
  const height = () => panel.container.offsetHeight
  await vi.waitFor(() => expect(panel.isSheet()).toBe(true))
  expect(height()).toBeLessThan(300)
  press()
  // The first press only folds the panel: 40 pixels stay and it still counts as visible. The
  // second finds it folded and hides it.
  expect([height(), panel.isVisible()]).toEqual([40, true])
  press()
  expect(panel.isVisible()).toBe(false)
  expect(opened.page.querySelector('#toolbar-collaborateTool')?.checkVisibility()).toBe(true)
})
