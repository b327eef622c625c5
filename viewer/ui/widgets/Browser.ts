/*
 * Builds a card for each item and keeps a selection by id, leaving to a delegate what the cards
 * show and what a click does. An id may be selected without having a card: cards are marked by a
 * class, and for other ids the delegate is told instead. Pictures load by themselves unless the
 * session sends its token in a header; then those from our own servers are fetched by script when
 * their card comes into view, and shown from a local address.
 */
import { element, markOwn } from '../../foundation/dom'
import { isAuthorizationHeaderSet, tokenServers } from '../../foundation/requestHeaders'
import { stderr } from '../../foundation/stderr'
import { Document } from '../../loading/Document'
import { mayCarryCredentials } from '../../shared/mayCarryCredentials'
import type { BrowserDelegate } from './BrowserDelegate'
import '../theme.css'
import './browser.css'

export type CardId = number | string

/** A list of cards, of which some are selected. */
export class Browser<Node> {
  /** In the order in which they were selected. */
  readonly mySelectedIds: CardId[] = []
  /**
   * Decides who learns of a selection: an id found here has its card marked, any other goes to the
   * delegate.
   */
  readonly idToElement = new Map<CardId, HTMLElement>()
  readonly myRootContainerId: string
  readonly myRootContainer: HTMLElement

  constructor(
    readonly myDelegate: BrowserDelegate<Node>,
    items: Node[] | undefined,
    parentContainerId: string,
  ) {
    this.myRootContainerId = `${parentContainerId}-browserview`
    this.myRootContainer = element('div', 'browserview')
    this.myRootContainer.id = this.myRootContainerId
    // Without such a parent the cards are still built, but they stay outside the page.
    document.getElementById(parentContainerId)?.append(this.myRootContainer)
    this.createElements(items, this.myRootContainer)
  }

  show(show: boolean): void {
    const { classList, style } = this.myRootContainer
    classList.toggle('browserVisible', show)
    classList.toggle('browserHidden', !show)
    style.display = show ? 'block' : 'none'
  }

  getRootContainer(): HTMLElement {
    return this.myRootContainer
  }

  delegate(): BrowserDelegate<Node> {
    return this.myDelegate
  }

  addToSelection(ids: readonly CardId[]): void {
    for (const id of ids) {
      // An id that is selected already keeps its place, and the delegate isn't told twice.
      if (this.mySelectedIds.includes(id)) continue
      this.mySelectedIds.push(id)
      const item = this.idToElement.get(id)
      if (item) item.classList.add('selected')
      else this.myDelegate.selectItem(id)
    }
  }

  /**
   * Works on a reversed copy, so the id selected last goes first. Without the copy, cutting ids
   * out of the selection would shift the very list being walked. Ids that aren't selected are
   * passed over.
   */
  removeFromSelection(ids: readonly CardId[]): void {
    // The list may be the selection itself.
    for (const id of [...ids].reverse()) {
      const place = this.mySelectedIds.indexOf(id)
      if (place < 0) continue
      this.mySelectedIds.splice(place, 1)
      const item = this.idToElement.get(id)
      if (item) item.classList.remove('selected')
      else this.myDelegate.deselectItem(id)
    }
  }

  setSelection(ids: readonly CardId[]): CardId[] {
    // Copied before the clearing, because a caller may pass mySelectedIds itself. That list is
    // empty one line later, and nothing would be selected again.
    const wanted = [...ids]
    this.clearSelection()
    this.addToSelection(wanted)
    // This is the live list, not a copy: it changes with the next change of the selection.
    return this.mySelectedIds
  }

  clearSelection(): void {
    this.removeFromSelection(this.mySelectedIds)
  }

  createElements(items: Node[] | undefined, container: HTMLElement): void {
    for (const item of items ?? []) this.createElement(item, container)
  }

  createElement(node: Node, container: HTMLElement): void {
    const delegate = this.myDelegate
    const id = delegate.getNodeId(node)
    const item = markOwn(document.createElement('item'), true)
    container.append(item)
    this.idToElement.set(id, item)
    item.addEventListener('mouseover', () => delegate.onNodeHover(this, node))
    item.addEventListener('click', (event) => {
      // Turned back first, so the delegate finds no card flipped by an earlier click and may flip
      // one itself.
      this.myRootContainer.querySelector('.flipped')?.classList.remove('flipped')
      delegate.onNodeClick(this, node, event)
    })

    const front = element(
      'div',
      'browserElement',
      {},
      element('label', '', { text: delegate.getNodeLabel(node) }),
    )
    const card = element('div', 'card', {}, front)
    item.append(card)
    const address = delegate.getThumbnail(node)
    if (address) front.append(thumbnail(address))
    // The content is added to the card, beside the front with its label and picture.
    if (delegate.hasContent(node)) delegate.addContent(node, card)
    // classList.add throws on an empty string, so the blanks are filtered out. A delegate that
    // answers '' adds no class, and "a  b" gives a and b.
    const classes = delegate.getNodeClass(node).split(' ').filter(Boolean)
    item.classList.add(...classes)
  }
}

/** Comes when its card is in view. */
function thumbnail(address: string): HTMLImageElement {
  const image = element('img', 'thumb')
  image.alt = ''
  image.loading = 'lazy'
  // Other servers would have to agree to a request with headers.
  const isOurs = mayCarryCredentials(address, tokenServers())
  // Without a token in the headers, or for another server, the image loads its address itself, and
  // "lazy" puts that off until it is near the view.
  if (!isAuthorizationHeaderSet() || !isOurs) {
    image.src = address
    return image
  }
  const watch = new IntersectionObserver((entries) => {
    // An observer also reports once at the start, when the image may be hidden or out of view.
    // Such a report must not start the request.
    if (!entries.some(({ isIntersecting }) => isIntersecting)) return
    // Stops watching before the fetch, so that scrolling back and forth doesn't request the
    // picture again.
    watch.disconnect()
    fetchInto(image, address)
  })
  watch.observe(image)
  return image
}

/** An image's own request carries no header. */
function fetchInto(image: HTMLImageElement, address: string): void {
  Document.requestThumbnailWithSecurity(address, (error, picture) => {
    if (error || !picture) {
      // What follows may be the id of a session.
      stderr(`Failed to load thumbnail: ${address.split('?', 1)[0]}`)
      return
    }
    const local = URL.createObjectURL(picture)
    // The local address keeps the picture's data in memory until it is revoked. That has to wait
    // for the image to load or fail, as revoking it earlier could leave the card empty.
    const release = () => URL.revokeObjectURL(local)
    image.addEventListener('load', release, { once: true })
    image.addEventListener('error', release, { once: true })
    image.src = local
  })
}
