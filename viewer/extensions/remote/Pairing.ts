import type { Belongings } from '../../core/Belongings'
import type { Viewer3D } from '../../core/Viewer3D'
import type { MessageClient } from '../shared/MessageClient'
import type { ClientEvent, ViewMessage } from '../shared/messages'
import { P2PClient } from '../shared/P2PClient'
import { useTool } from '../shared/useTool'
import { RemoteControllerTool } from './RemoteControllerTool'

interface PairingOwner {
  /** The viewer waits for controllers in this channel. */
  onOffer(channelId: string): void
  /** Somebody has come or gone. */
  onControllers(areThere: boolean): void
}

/**
 * A viewer and whoever steers it meet in a channel of the message server. They talk there, or over a direct link that a
 * controller opens. Nobody else is heard.
 */
export class Pairing {
  private readonly controllerTool: RemoteControllerTool
  private readonly p2p: P2PClient
  private channelId = ''
  /** Who has sent the latest message. */
  private driver: string | null = null

  /** It ends with `own`. */
  constructor(
    viewer: Viewer3D,
    private readonly client: MessageClient,
    own: Belongings,
    private readonly owner: PairingOwner,
  ) {
    const { signal } = own
    this.controllerTool = new RemoteControllerTool(viewer)
    own.add(useTool(viewer, this.controllerTool))
    const p2p = new P2PClient(client, ({ from, media }) => !media && this.isController(from))
    this.p2p = p2p
    own.add(() => p2p.dispose())
    p2p.addEventListener('joystick', ({ data }) => this.steer(p2p.getCurrentCallTarget(), data.msg))
    // A server notices much later than the link that a phone has gone.
    p2p.addEventListener('remoteHangup', () => this.controllerTool.stop())
    client.addEventListener('joystick', (event) => this.hear(event), { signal })
    client.addEventListener('userListChange', (event) => this.followUsers(event), { signal })
    client.addEventListener('connectSucceeded', ({ data }) => this.open(data.id), { signal })
  }

  /** A connection that was lost comes back with another id, and the controllers still wait in the same channel. */
  private open(connectionId: string): void {
    if (this.channelId) return
    this.channelId = `${connectionId}rc`
    this.client.join(this.channelId)
    this.owner.onOffer(this.channelId)
  }

  private isController(id: string | null): boolean {
    const user = this.client.getUserById(id ?? '', this.channelId)
    return user !== undefined && !user.isSelf
  }

  private hear({ data, channelId }: ClientEvent<ViewMessage>): void {
    if (channelId === this.channelId) this.steer(data.from, data.msg)
  }

  private steer(from: string | null, state: unknown): void {
    if (!this.isController(from)) return
    this.driver = from
    this.controllerTool.take(state)
  }

  private followUsers({ data, channelId }: ClientEvent): void {
    const { client, controllerTool, driver, p2p } = this
    // Nobody knows what was said while the connection was lost.
    const isBack = data.type === 'joinok' && channelId === this.channelId
    if (isBack || !this.isController(driver)) controllerTool.stop()
    const target = p2p.getCurrentCallTarget()
    if (target !== null && !this.isController(target)) p2p.hangup()
    const users = client.getChannelInfo(this.channelId)?.users ?? []
    this.owner.onControllers(users.some(({ isSelf }) => !isSelf))
  }
}
