/*
 * Checks the card list in a real page, through a delegate that writes what it hears into a shared
 * log. The tests cover clicks on cards, the selection of ids with and without a card, and the two
 * ways in which pictures are loaded. Log and page are made anew before each test, and the global
 * request headers are cleared after it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { runtime } from '../../foundation/runtime'
import { Browser } from './Browser'
import { BrowserDelegate } from './BrowserDelegate'

interface Item {
  id: string
  name: string
  picture?: string
}

const PICTURE = 'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>'

let heard: string[]

class Delegate extends BrowserDelegate<Item> {
  override getNodeId = ({ id }: Item) => id
  override getThumbnail = ({ picture }: Item) => picture
  override getNodeClass = () => 'geometry'
  override onNodeClick = (browser: Browser<Item>, { id }: Item) => {
    // The number counts the cards still flipped at this moment. A 0 shows that the card was turned
    // back before the delegate heard of the click.
    heard.push(`click ${id} ${browser.getRootContainer().querySelectorAll('.flipped').length}`)
  }
  override selectItem = (id: unknown) => heard.push(`select ${id}`)
  override deselectItem = (id: unknown) => heard.push(`deselect ${id}`)
}

beforeEach(() => {
  heard = []
  document.body.innerHTML = '<div id="place"></div>'
})

afterEach(() => {
  // These headers belong to the whole runtime. Left set, they would make later tests fetch their
  // pictures with a token.
  runtime.HTTP_REQUEST_HEADERS = {}
  vi.restoreAllMocks()
  document.body.replaceChildren()
})

const find = (selector: string) => [...document.querySelectorAll<HTMLElement>(selector)]

test('a click anywhere on a card is heard once, and turns a flipped card back', () => {
  // The name looks like markup but has to appear as text, so the page must hold no b element.
  const name = '<b>Office</b>'
  new Browser(new Delegate(), [{ id: 'a', name, picture: PICTURE }], 'place')
  expect([find('#place-browserview label')[0].textContent, find('b')]).toEqual([name, []])
  find('.card')[0].classList.add('flipped')
  // The three elements lie at different depths of one card, and each click bubbles up to the same
  // listener.
  for (const selector of ['label', 'img', 'item']) find(selector)[0].click()
  expect(heard).toEqual(['click a 0', 'click a 0', 'click a 0'])
})

test('the delegate hears of selected ids that have no card', () => {
  const items = ['a', 'b'].map((id) => ({ id, name: id }))
  const browser = new Browser(new Delegate(), items, 'place')
  browser.addToSelection(['b', 'x', 'x'])
  // Hands the browser its own list, which is emptied on the way. Both ids must survive that, and
  // the second x was dropped before.
  expect(browser.setSelection(browser.mySelectedIds)).toEqual(['b', 'x'])
  expect(find('.selected')).toEqual([browser.idToElement.get('b')])
  browser.clearSelection()
  expect([browser.mySelectedIds, find('.selected')]).toEqual([[], []])
  expect(heard).toEqual(['select x', 'deselect x', 'select x', 'deselect x'])
})

test('in header mode our own pictures are fetched with the token, once their card is in view', async () => {
  runtime.HTTP_REQUEST_HEADERS = { Authorization: 'Bearer T' }
  const fetched = vi.spyOn(window, 'fetch').mockImplementation(async () => new Response('no picture'))
  const released = vi.spyOn(URL, 'revokeObjectURL')
  const pictures = ['/thumbnails/a?acmsession=1', PICTURE]
  const items = pictures.map((picture, id) => ({ id: `${id}`, name: '', picture }))
  const browser = new Browser(new Delegate(), items, 'place')
  browser.show(false)
  // Gives the observer time to report the hidden card, which must not start a request.
  await new Promise((resolve) => setTimeout(resolve, 100))
  expect(fetched).not.toHaveBeenCalled()
  browser.show(true)
  // The response is no image, so the picture fails to load, and that too has to release its local
  // address.
  await vi.waitFor(() => expect(released).toHaveBeenCalledOnce())
  expect(fetched.mock.calls).toMatchObject([[pictures[0], { headers: { Authorization: 'Bearer T' } }]])
  expect((find('img')[1] as HTMLImageElement).src).toBe(PICTURE)
})
