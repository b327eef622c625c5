/*
 * Ties one viewer to one review channel without any panel. Joining waits for the socket client,
 * then opens the message client, the transceiver and the peer connection together and reuses them
 * for later joins. Their teardown is registered in `own`, so leaving, destroying and a lost
 * connection all end in the same release, after which a join opens everything anew.
 */
import { Belongings } from '../../core/Belongings'
import type { LiveReviewClient as ViewerPart } from '../../core/upperFloors'
import type { Viewer3D } from '../../core/Viewer3D'
import { MessageClient } from '../shared/MessageClient'
import { P2PClient } from '../shared/P2PClient'
import { whenSocketClientReady } from '../shared/socketClient'
import { useTool } from '../shared/useTool'
import { InteractionInterceptor } from './InteractionInterceptor'
import { ViewTransceiver } from './ViewTransceiver'

/** Lets a viewer take part in a review by script. The session id names the channel. */
export class LiveReviewClient implements ViewerPart {
  messageClient: MessageClient | null = null
  viewtx: ViewTransceiver | null = null
  p2p: P2PClient | null = null
  private readonly own: Belongings
  private stopWaiting = () => {}
  private stopIntercepting = () => {}

  constructor(readonly viewer: Viewer3D) {
    this.own = new Belongings(viewer)
  }

  joinLiveReviewSession(sessionId: string): void {
    // A join that still waits for the socket client is given up, so that only the latest session
    // is entered.
    this.stopWaiting()
    this.stopWaiting = whenSocketClientReady(() => this.join(sessionId))
  }

  leaveLiveReviewSession(): void {
    this.stopWaiting()
    this.own.release()
  }

  destroy(): void {
    this.leaveLiveReviewSession()
  }

  private join(sessionId: string): void {
    const client = this.messageClient ?? this.open()
    // Never null here: `open` sets it together with `messageClient`, and the release clears both
    // together.
    const transceiver = this.viewtx as ViewTransceiver
    if (!client.isConnected()) client.connect(sessionId)
    // The transceiver drops messages of other channels, so it must know its own before it listens.
    transceiver.channelId = sessionId
    transceiver.attach(this.viewer)
    client.join(sessionId)
    // A second join would otherwise leave the former interceptor in place next to the new one.
    this.stopIntercepting()
    this.stopIntercepting = useTool(this.viewer, new InteractionInterceptor(transceiver))
  }

  private open(): MessageClient {
    const client = MessageClient.GetInstance()
    const transceiver = new ViewTransceiver(client)
    // Looks up the channel at each call, because it is set only after `open` and may change with a
    // later join.
    const isHere = (id: string) => Boolean(client.getUserById(id, transceiver.channelId ?? ''))
    const p2p = new P2PClient(client, ({ from, media }) => !media && isHere(from))
    Object.assign(this, { messageClient: client, viewtx: transceiver, p2p })
    // Somebody else may end the connection that all share.
    client.addEventListener('disconnected', () => this.leaveLiveReviewSession(), { signal: this.own.signal })
    const tell = ({ data }: { data: unknown }) => console.warn('The live review has no connection.', data)
    client.addEventListener('socketError', tell, { signal: this.own.signal })
    this.own.add(() => {
      this.stopIntercepting()
      p2p.dispose()
      transceiver.detach()
      // With `messageClient` null, the next `join` goes through `open` again and does not use
      // parts that are disposed of.
      this.messageClient = this.viewtx = this.p2p = null
      client.disconnect()
    })
    return client
  }
}
