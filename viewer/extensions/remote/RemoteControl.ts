/*
 * Switches the viewer into and out of being steered by another device. A click on the button, or a
 * caller of connect(), opens a pairing; once the socket client is ready, its listeners and the
 * Pairing are set up, and then the client connects. The offered channel comes back as an address
 * for the panel and the callback, and controllers that come or go swap the panel for the
 * crosshair. The field pairing is the one record of being on: the button reads it, and connect(),
 * connectAux(), disconnect() and fail() check it first.
 */
import { Belongings } from '../../core/Belongings'
import { Extension } from '../../core/Extension'
import type { GuiViewer3D } from '../../ui/gui/GuiViewer3D'
import { addToolButton } from '../../ui/gui/toolButton'
import { REVIEW_BUTTON } from '../../ui/gui/toolbar'
import { whenToolbarReady } from '../../ui/gui/toolbarReady'
import { addToolPanel } from '../../ui/gui/toolPanel'
import { HudMessage } from '../../ui/widgets/HudMessage'
import { Crosshair } from '../shared/Crosshair'
import { MessageClient } from '../shared/MessageClient'
import { reportLostServer } from '../shared/reportLostServer'
import { whenSocketClientReady } from '../shared/socketClient'
import { controllerAddress } from './controllerAddress'
import { Pairing } from './Pairing'
import { PairingPanel } from './PairingPanel'

const IN_USE = { msgTitleKey: 'Remote Control', messageKey: 'RemoteControl already connected' }

/** Lets another device steer the viewer: a button, and a panel with the address of the controller's page. */
export class RemoteControl extends Extension {
  readonly client = MessageClient.GetInstance()
  panel: PairingPanel | null = null
  /** What the pairing has put into the viewer. There is one from the click on the button on. */
  private pairing: Belongings | null = null
  private readonly crosshair = new Crosshair()
  /**
   * Does nothing until the toolbar button hands over its own function, so connect() and
   * disconnect() also work before there is a toolbar.
   */
  private showState = () => {}

  override load(): boolean {
    this.own.add(whenToolbarReady(this.viewer, (gui) => this.createUI(gui)))
    return true
  }

  override unload(): boolean {
    this.disconnect()
    return super.unload()
  }

  /** The callback gets the address of the controller's page. */
  connect(callback?: (address: string) => void): void {
    const { client, viewer } = this
    if (this.pairing || client.isConnected()) {
      HudMessage.dismiss()
      HudMessage.displayMessage(viewer.container, IN_USE, () => {})
      return
    }
    // Set before the socket client is ready, so the button shows on at once, a second connect() in
    // the meantime is turned away, and disconnect() can call off the wait.
    this.pairing = new Belongings(viewer)
    const pair = () => this.connectAux(callback)
    this.pairing.add(whenSocketClientReady(pair, (error) => this.fail(error)))
    this.showState()
  }

  /** Ends the connection to the message server, whoever else uses it. */
  disconnect(): void {
    const { pairing } = this
    if (!pairing) return
    // Cleared before the client disconnects: the client's 'disconnected' event leads back here,
    // and that second call must end at the check above.
    this.pairing = null
    pairing.release()
    this.client.disconnect()
    this.panel?.setVisible(false)
    this.removeCrosshair()
    this.showState()
  }

  addCrosshair(): void {
    this.crosshair.showIn(this.viewer.canvasWrap)
  }

  removeCrosshair(): void {
    this.crosshair.hide()
  }

  private connectAux(callback?: (address: string) => void): void {
    const { client, pairing, viewer } = this
    if (!pairing) return
    const { signal } = pairing
    // The listeners are in place before connect() below, so an early failure is heard too. The
    // signal ties them to this pairing, since the client outlives it.
    client.addEventListener('disconnected', () => this.disconnect(), { signal })
    client.addEventListener('socketError', ({ data }) => this.fail(data), { signal })
    new Pairing(viewer, client, pairing, {
      onOffer: (channelId) => {
        const address = controllerAddress(channelId)
        this.panel?.offer(address)
        callback?.(address.href)
      },
      onControllers: (areThere) => {
        if (areThere) {
          this.panel?.setVisible(false)
          this.addCrosshair()
        } else {
          this.removeCrosshair()
        }
      },
    })
    client.connect()
  }

  private fail(error: unknown): void {
    const { client, viewer } = this
    // The first error ends the pairing, so further errors of the same breakdown stop here and the
    // user gets one message.
    if (!this.pairing) return
    // A live review tells of the errors of its client itself.
    const review = viewer.getExtension('Kelvoran.Viewing.Collaboration') as { client?: unknown } | null
    if (review?.client !== client) reportLostServer(viewer.container, error)
    this.disconnect()
  }

  private createUI(gui: GuiViewer3D): void {
    const { own } = this
    const panel = new PairingPanel(gui)
    this.panel = panel
    own.add(() => {
      this.panel = null
    })
    own.add(addToolPanel(gui, panel))
    own.add(
      addToolButton(gui, {
        id: 'toolbar-remoteControlTool',
        // Which of the two comes first depends on the network.
        before: REVIEW_BUTTON,
        tip: 'Pair with controller device',
        icon: 'kelv-icon-game-controller',
        widerThan: 410,
        switches: {
          isOn: () => this.pairing !== null,
          turn: (on) => (on ? this.connect() : this.disconnect()),
          follow: (show) => {
            this.showState = show
          },
        },
      }),
    )
  }
}
