import { Belongings } from '../../core/Belongings'
import { Extension } from '../../core/Extension'
import { getParameterByName } from '../../foundation/pageAddress'
import { runtime } from '../../foundation/runtime'
import { pathToURL } from '../../loading/pathToURL'
import { MODEL_ROOT_LOADED_EVENT } from '../../shared/eventNames'
import { addToolButton } from '../../ui/gui/toolButton'
import { REVIEW_BUTTON } from '../../ui/gui/toolbar'
import { whenToolbarReady } from '../../ui/gui/toolbarReady'
import { MessageClient } from '../shared/MessageClient'
import { type Accept, P2PClient } from '../shared/P2PClient'
import { reportLostServer } from '../shared/reportLostServer'
import { whenSocketClientReady } from '../shared/socketClient'
import { useTool } from '../shared/useTool'
import { CollabPromptBox } from './CollabPromptBox'
import { DockingCollabPanel } from './DockingCollabPanel'
import { InteractionInterceptor } from './InteractionInterceptor'
import { ViewTransceiver } from './ViewTransceiver'

export interface CollaborationOptions {
  /** One address or several, in place of those of the environment. */
  messageServerURL?: string | string[]
  rtc?: { disableRTCToolbarButton?: boolean }
}

/**
 * Live review with a button and a panel. Whoever looks at models of the same folder meets in the same channel. The
 * panel shows exactly while a review runs: showing it begins one, and hiding it ends it.
 */
export class Collaboration extends Extension {
  /** The latest one, for host pages that start a review without the button. */
  static Panel: DockingCollabPanel | null = null

  client: MessageClient | null = null
  viewtx: ViewTransceiver | null = null
  p2p: P2PClient | null = null
  panel: DockingCollabPanel | null = null
  /** What the running review has put into the viewer. */
  private review: Belongings | null = null
  private showState = () => {}

  override load(): boolean {
    this.own.add(whenSocketClientReady(() => this.initNetwork()))
    return true
  }

  override unload(): boolean {
    this.close()
    return super.unload()
  }

  /** Hides the panel, which ends the review. */
  close(): void {
    this.panel?.setVisible(false)
    this.panel?.reset()
  }

  private initNetwork(): void {
    const { own, viewer } = this
    const { messageServerURL } = (this.options ?? {}) as CollaborationOptions
    const client = MessageClient.GetInstance(messageServerURL)
    const viewtx = new ViewTransceiver(client)
    const p2p = new P2PClient(client, this.accept)
    Object.assign(this, { client, viewtx, p2p })
    own.add(() => p2p.dispose())
    client.addEventListener('socketError', ({ data }) => this.fail(data), { signal: own.signal })
    client.addEventListener('disconnected', () => this.review && this.close(), { signal: own.signal })
    own.add(whenToolbarReady(viewer, () => this.createUI(client, p2p, viewtx)))
  }

  private createUI(client: MessageClient, p2p: P2PClient, viewtx: ViewTransceiver): void {
    const { own, viewer } = this
    const { rtc } = (this.options ?? {}) as CollaborationOptions
    const panel = new DockingCollabPanel(viewer, client, p2p, viewtx)
    this.panel = Collaboration.Panel = panel
    panel.addVisibilityListener((isVisible) => (isVisible ? this.begin() : this.end()))
    own.add(() => {
      panel.uninitialize()
      this.panel = null
      if (Collaboration.Panel === panel) Collaboration.Panel = null
    })
    const removeButton = addToolButton(viewer, {
      id: REVIEW_BUTTON,
      tip: 'Live review',
      icon: 'kelv-icon-live-review',
      switches: {
        isOn: () => this.review !== null,
        turn(on) {
          if (CollabPromptBox.isOpen()) return
          if (on) panel.startSession()
          else panel.endSession()
        },
        follow: (show) => {
          this.showState = show
        },
      },
      onMade: (button) => button.setVisible(!rtc?.disableRTCToolbarButton),
    })
    own.add(removeButton)
    if (getParameterByName('invited')) panel.askForName('Join a Live Review', 'Join Review')
  }

  // --- A review -----------------------------------------------------------------------------------------------

  private begin(): void {
    const { viewer, viewtx } = this
    if (this.review || !viewtx) return
    this.review = new Belongings(viewer)
    this.review.add(useTool(viewer, new InteractionInterceptor(viewtx)))
    this.review.listen(MODEL_ROOT_LOADED_EVENT, () => this.join())
    this.join()
    this.showState()
    runtime.logger?.log({ category: 'viewer_rtc_start' })
  }

  /** As soon as there is a model, whose folder names the channel. */
  private join(): void {
    const { client, viewer, viewtx } = this
    const path = (viewer.engine.model?.getData() as { basePath?: string } | null)?.basePath
    if (!client || !viewtx || viewtx.channelId || path === undefined) return
    const channel = pathToURL(path)
    viewtx.channelId = channel
    viewtx.attach(viewer)
    client.connect(channel)
    client.join(channel)
  }

  private end(): void {
    const { client, review, viewtx } = this
    if (!review || !client || !viewtx) return
    this.review = null
    if (client.isOnline()) runtime.logger?.log({ category: 'viewer_rtc_stop' })
    review.release()
    this.p2p?.hangup()
    viewtx.detach()
    viewtx.channelId = null
    client.disconnect()
    this.panel?.reset()
    this.showState()
  }

  /** Also a failure of somebody else who shares the connection. */
  private fail(error: unknown): void {
    reportLostServer(this.viewer.container, error)
    this.close()
    this.client?.disconnect()
  }

  /** Only users of the own channel may call, and a camera goes on only after a yes. */
  private readonly accept: Accept = ({ from, media }, gone) => {
    const user = this.client?.getUserById(from, this.viewtx?.channelId ?? '')
    if (!user || !this.panel) return false
    return !media || this.panel.askForCall(user.name, gone)
  }
}

export function startLiveReviewSession(): void {
  Collaboration.Panel?.startSession()
}

export function endLiveReviewSession(): void {
  Collaboration.Panel?.endSession()
}
