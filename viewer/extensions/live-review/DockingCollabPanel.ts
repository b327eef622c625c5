/*
 * Shows the state of a review and turns what the user does in the panel into calls on the message
 * client and the peer connection. Events come in through `listen`: texts are added to the history
 * at once, while user rows, the mark of control and scrolling wait for one shared animation frame.
 * `lastUser`, `texts` and the paragraphs in `chatHistory` describe the same history and must
 * change together. A session opens through a name prompt and ends with `reset`, which leaves the
 * panel empty for the next one; the listeners stay.
 */
import type { Viewer3D } from '../../core/Viewer3D'
import { element, nameButton, showKeyIn } from '../../foundation/dom'
import { translate } from '../../foundation/i18n'
import { VIEWER_RESIZE_EVENT } from '../../shared/eventNames'
import { GuiViewer3D } from '../../ui/gui/GuiViewer3D'
import { DockingPanel, ViewerPanelMixin } from '../../ui/widgets/DockingPanel'
import type { MessageClient } from '../shared/MessageClient'
import { type ChatMessage, type ClientEvent, LONGEST_CHAT, type User } from '../shared/messages'
import type { P2PClient } from '../shared/P2PClient'
import { CollabPromptBox } from './CollabPromptBox'
import type { ViewTransceiver } from './ViewTransceiver'
import { whenEntered } from './whenEntered'

/** Characters of a connection's id that stand for somebody whose name we don't know. */
const SHORT_ID = 5
const PLACEHOLDER = 'Type a message'
/** What was said before is gone. */
const MOST_TEXTS = 300

/** Who takes part in a review, what they say, and their call. It shows as long as the review runs. */
export class DockingCollabPanel extends DockingPanel {
  readonly content = element('div', 'collabPanelContent')
  readonly tbody = element('tbody')
  readonly chatHistory = element('div', 'chatHistory textEntry dockingPanelScroll')
  readonly textInput = element('input', 'textEntry')
  videoPanel: HTMLElement | null = null
  localVideo: HTMLVideoElement | null = null
  remoteVideo: HTMLVideoElement | null = null
  private lastUser: string | null = null
  /**
   * The shown texts, oldest first. It has to match what stands in `chatHistory`, because
   * `dropOldest` takes its front element out of the page.
   */
  private readonly texts: HTMLElement[] = []
  /**
   * Set by a new text and cleared by the frame that scrolls to it. A mere change of users thus
   * leaves somebody who reads further up where he is.
   */
  private hasNewText = false
  private userInControl: string | null = null
  private frame = 0

  constructor(
    readonly viewer: Viewer3D,
    readonly client: MessageClient,
    readonly p2p: P2PClient,
    readonly viewtx: ViewTransceiver,
  ) {
    super(viewer.container, 'CollabPanel', 'Live review')
    this.container.classList.add('collabPanel')
    this.container.dockRight = true
    const table = element('table', 'tftable', {}, this.tbody)
    const invite = element('button', 'collabBoxOK', { key: 'Invite' })
    this.addEventListener(invite, 'click', () => this.invite())
    this.textInput.maxLength = LONGEST_CHAT
    showKeyIn(this.textInput, PLACEHOLDER, 'placeholder')
    whenEntered(this.textInput, () => this.handleChatInput())
    this.content.append(
      element('div', 'userListTable dockingPanelScroll', {}, table),
      invite,
      this.chatHistory,
      element('div', 'chatPanel', {}, this.textInput),
    )
    this.container.append(this.content)
    this.listen()
  }

  private listen(): void {
    const { client, viewer, p2p, viewtx } = this
    // Reads the channel at each event, since the transceiver may get another one while these
    // listeners stay.
    const isHere = (channelId?: string) => channelId === viewtx.channelId
    this.addEventListener(client, 'userListChange', ({ channelId }) => {
      // An event without a channel concerns this one too; only those that name another channel are
      // dropped.
      if (channelId !== undefined && !isHere(channelId)) return
      this.userInControl = null
      this.updateSoon()
    })
    this.addEventListener(client, 'chatReceived', (event) => {
      if (isHere(event.channelId)) this.updateChatHistory(event)
    })
    this.addEventListener(viewtx, 'controlChange', ({ channelId, data }) => {
      if (!isHere(channelId)) return
      this.userInControl = data.lastInControl
      this.updateSoon()
    })
    this.addEventListener(p2p, 'remoteStreamAdded', ({ data }) => {
      // Either stream may come first: the first one builds the panel with both videos, the second
      // finds it there.
      this.createVideoPanel()
      if (this.remoteVideo) this.remoteVideo.srcObject = data
    })
    this.addEventListener(p2p, 'localStreamAdded', ({ data }) => {
      this.createVideoPanel()
      if (this.localVideo) this.localVideo.srcObject = data
    })
    this.addEventListener(p2p, 'remoteHangup', () => this.removeVideoPanel())
    this.addEventListener(viewer, VIEWER_RESIZE_EVENT, () => {
      // Among the viewer's own panels, Escape would end the review.
      if (viewer instanceof GuiViewer3D) viewer.resizePanels({ dockingPanels: [this] })
    })
  }

  override uninitialize(): void {
    // A frame still pending would otherwise write into a panel that has been taken down.
    cancelAnimationFrame(this.frame)
    super.uninitialize()
  }

  /** Once a frame: thousands may come and go, and talk, in one. */
  private updateSoon(): void {
    cancelAnimationFrame(this.frame)
    // Everything is read when the frame runs, not when it was asked for, so the latest state wins.
    // The users come before the mark of control, because `updateUsers` builds new rows and marks
    // none of them.
    this.frame = requestAnimationFrame(() => {
      const { chatHistory, client, userInControl, viewtx } = this
      const channel = client.getChannelInfo(viewtx.channelId ?? '')
      if (channel) this.updateUsers(channel.users)
      this.updateUserInControl(userInControl)
      // Reading `scrollHeight` makes the browser lay out the page, so it is done once here and not
      // for each text.
      if (this.hasNewText) chatHistory.scrollTop = chatHistory.scrollHeight
      this.hasNewText = false
    })
  }

  // --- Session ------------------------------------------------------------------------------------------------

  startSession(): void {
    // While the panel is visible a review is running, and nobody is asked for a name again.
    if (!this.isVisible()) this.askForName('Start a Live Review', 'Start Review')
  }

  endSession(): void {
    if (!this.isVisible()) return
    this.setVisible(false)
    this.reset()
  }

  /** Whoever agrees opens the panel. */
  askForName(title: string, button: string): void {
    new CollabPromptBox().start(this.viewer.container, () => this.setVisible(true), title, button)
  }

  reset(): void {
    this.tbody.replaceChildren()
    this.chatHistory.replaceChildren()
    // Goes with emptying the history: leftovers would count towards the limit, and `dropOldest`
    // would remove texts that are no longer shown.
    this.texts.length = 0
    // With `lastUser` kept, the next text of the same person would get no paragraph, find no last
    // element to go into, and be lost without an error.
    this.lastUser = this.userInControl = null
    this.textInput.value = ''
    this.removeVideoPanel()
    this.removeCollabPrompt()
    // Else the next session would open with the panel still folded.
    this.container.classList.remove('folded')
  }

  removeCollabPrompt(): void {
    CollabPromptBox.close()
  }

  private invite(): void {
    const write = () => {
      location.href = `mailto:?subject=${translate('Please Join My Live Review')}`
    }
    new CollabPromptBox().start(this.viewer.container, write, 'Invite Others', '', true)
  }

  /** On a phone it would cover half of the building. */
  override onTitleClick(): void {
    if (this.canFold()) this.container.classList.toggle('folded')
  }

  /** There the cross makes room first, and only that of the folded panel ends the review. */
  override initializeCloseHandler(closer: HTMLElement): void {
    this.addEventListener(closer, 'click', () => {
      const { classList } = this.container
      // So on a narrow page it takes two clicks to close, and elsewhere one.
      if (this.canFold() && !classList.contains('folded')) classList.add('folded')
      else this.setVisible(false)
    })
  }

  private canFold(): boolean {
    return this.isSheet() || this.isColumn()
  }

  // --- Users --------------------------------------------------------------------------------------------------

  updateUsers(users: User[]): void {
    const rows = users.map(({ id, name }) => {
      const row = element(
        'tr',
        '',
        {},
        element('td', '', {}, element('span', 'statusBase')),
        element('td', 'userName', { text: name }),
      )
      // `updateUserInControl` finds the row by this id.
      row.id = id
      return row
    })
    this.tbody.replaceChildren(...rows)
    this.updateUserInControl(null)
  }

  updateUserInControl(id: string | null): void {
    for (const row of this.tbody.rows) {
      // Row ids are strings, so null matches none and takes the mark from all rows.
      const isInControl = row.id === id
      row.classList.toggle('inControl', isInControl)
      const status = row.querySelector('.statusBase') as HTMLElement
      status.className = `statusBase ${isInControl ? 'statusInControl' : 'statusNormal'}`
      status.textContent = isInControl ? '\u2638' : '\u25cf'
    }
  }

  // --- Chat ---------------------------------------------------------------------------------------------------

  updateChatHistory({ data: { from, msg } }: ClientEvent<ChatMessage>): void {
    // Commands are for the message client.
    if (msg.startsWith('/')) return
    const { chatHistory } = this
    const id = from ?? ''
    // Somebody the channel doesn't list appears as the start of his id, 'k3f9a77' as 'k3f9a'.
    // Without a sender the name is empty.
    const name = this.client.getUserById(id, this.viewtx.channelId ?? '')?.name ?? id.slice(0, SHORT_ID)
    // Texts in a row from one name share a paragraph, whose heading keeps the time of the first.
    // At the start `lastUser` is null, which differs even from an empty name, so the first text
    // gets a paragraph too.
    if (name !== this.lastUser) {
      const time = new Date().toLocaleTimeString([], { hour: '2-digit', minute: '2-digit' })
      const heading = [name, time].map((text) => element('span', 'heading', { text }))
      chatHistory.append(element('p', '', {}, ...heading))
      this.lastUser = name
    }
    const text = element('div', 'messageText', { text: msg })
    // The last element is the paragraph of `lastUser`: questions and videos are placed before the
    // history, not in it.
    chatHistory.lastElementChild?.append(text)
    this.texts.push(text)
    // Comes after the new text is in. The 301st pushes out the first, and the last paragraph
    // always holds at least the new text, so it is never the one removed.
    if (this.texts.length > MOST_TEXTS) this.dropOldest()
    this.hasNewText = true
    this.updateSoon()
  }

  /** With its heading, when nothing else stands below that. */
  private dropOldest(): void {
    const oldest = this.texts.shift()
    const group = oldest?.parentElement
    oldest?.remove()
    if (!group?.querySelector('.messageText')) group?.remove()
  }

  /** While there is no connection the text stays where it is. */
  handleChatInput(): void {
    const { client, textInput, viewtx } = this
    // Leaves without clearing the input, so that the user can send the same text later.
    if (!textInput.value || !viewtx.channelId || !client.isOnline()) return
    client.sendChatMessage(textInput.value, viewtx.channelId)
    textInput.value = ''
    textInput.removeAttribute('placeholder')
    showKeyIn(textInput, PLACEHOLDER)
  }

  // --- Calls --------------------------------------------------------------------------------------------------

  /** Answers no when the caller hangs up before the user says anything. */
  askForCall(name: string, gone: AbortSignal): Promise<boolean> {
    // In a folded panel the question could go unseen, and the promise would wait for an answer.
    this.container.classList.remove('folded')
    return new Promise((resolve) => {
      const yes = element('button', 'collabBoxOK', { key: 'Yes' })
      const no = element('button', 'collabBoxOK', { key: 'No' })
      const text = translate('Video call with {0}?', { 0: name })
      const question = element('div', 'callQuestion', {}, element('p', '', { text }), yes, no)
      // May run twice, as when the caller hangs up after a yes. The second time changes nothing:
      // the question is already out of the page, and a promise keeps its first result.
      const answer = (isWanted: boolean) => {
        question.remove()
        resolve(isWanted)
      }
      yes.addEventListener('click', () => answer(true))
      no.addEventListener('click', () => answer(false))
      gone.addEventListener('abort', () => answer(false), { once: true })
      this.chatHistory.before(question)
    })
  }

  createVideoPanel(): void {
    if (this.videoPanel) return
    this.localVideo = video('videoInset')
    // This is the user's own picture; with sound he would hear himself.
    this.localVideo.muted = true
    this.remoteVideo = video('videoMain')
    const closer = element('div', 'dockingPanelClose', { text: '\u00d7' })
    nameButton(closer, 'End video call', 'title')
    closer.addEventListener('click', () => {
      // Here this side ends the call and has to tell the peer connection. After `remoteHangup` the
      // other side has ended it, and only the videos go.
      this.p2p.hangup()
      this.removeVideoPanel()
    })
    this.videoPanel = element('div', 'videoPanel', {}, this.remoteVideo, this.localVideo, closer)
    this.chatHistory.before(this.videoPanel)
  }

  removeVideoPanel(): void {
    // A stream keeps its video alive, and all around it.
    for (const shown of [this.localVideo, this.remoteVideo]) if (shown) shown.srcObject = null
    this.videoPanel?.remove()
    // `createVideoPanel` takes a set `videoPanel` as a sign that a call is shown, so the next call
    // needs null here to get new videos.
    this.videoPanel = this.localVideo = this.remoteVideo = null
  }
}

ViewerPanelMixin(DockingCollabPanel)

function video(className: string): HTMLVideoElement {
  // Else a phone would fill its screen with it.
  return Object.assign(element('video', className), { autoplay: true, playsInline: true })
}
