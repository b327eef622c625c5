import { EventDispatcher } from '../../foundation/EventDispatcher'
import { EnvironmentConfigurations } from '../../foundation/environments'
import { translate } from '../../foundation/i18n'
import { runtime } from '../../foundation/runtime'
import { stderr } from '../../foundation/stderr'
import { pathToURL } from '../../loading/pathToURL'
import {
  LONGEST_NAME,
  MESSAGE_MAP,
  readMessage,
  type ServerMessage,
  type User,
  type WireMessage,
} from './messages'
import { type MessageSocket, socketClient } from './socketClient'
import { config } from './userName'

const RENAME = '/nick '
/** Characters of a connection's id that stand for a user without a name. */
const SHORT_ID = 5

/** Who is in a channel, in the order in which we have heard of them. */
export class Channel {
  readonly userSet = new Map<string, User>()

  constructor(readonly id: string) {}

  get users(): User[] {
    return [...this.userSet.values()]
  }
}

/**
 * Connects the page to a message server, joins channels there, and knows who else is in them. What arrives becomes an
 * event, as `MESSAGE_MAP` tells. "socketError" says that there is no connection, and "disconnected" that somebody has
 * ended it: all who ask for the same servers share one client.
 */
export class MessageClient extends EventDispatcher {
  private static readonly shared = new Map<string, MessageClient>()

  override survivesListeners = true
  /** Of the latest connection. It lets a server bring those together who belong together. */
  sessionID: string | undefined
  private readonly servers: string[]
  private server = 0
  private socket: MessageSocket | null = null
  private id: string | null = null
  private readonly waiting = new Set<string>()
  private readonly channels = new Map<string, Channel>()
  private failure: ReturnType<typeof setTimeout> | undefined

  /** Without servers those of the environment. */
  static GetInstance(serverUrls?: string | string[], path?: string): MessageClient {
    const client = new MessageClient(
      serverUrls ?? EnvironmentConfigurations.get(runtime.env ?? '')?.JOV.RTC ?? [],
      path,
    )
    const [first = ''] = client.servers
    const known = MessageClient.shared.get(first)
    if (!known) MessageClient.shared.set(first, client)
    return known ?? client
  }

  constructor(
    serverUrls: string | string[],
    private readonly path?: string,
  ) {
    super()
    this.servers = [serverUrls].flat().filter(Boolean).map(pathToURL)
  }

  // --- Connection -------------------------------------------------------------------------------------------

  /** Answers whether a socket was opened; nothing when there is one already. */
  connect(sessionID?: string): boolean | undefined {
    if (this.socket) return undefined
    const open = socketClient()
    if (!open || !('WebSocket' in globalThis)) return false
    const address = this.servers[this.server]
    if (!address) {
      // Whoever connects may not listen yet.
      clearTimeout(this.failure)
      this.failure = setTimeout(() => this.fail(new Error('There is no message server.')))
      return false
    }
    this.sessionID = sessionID
    const socket = open(`${address}?sessionID=${encodeURIComponent(String(sessionID))}`, {
      forceNew: true,
      ...(this.path && { path: this.path }),
    })
    this.socket = socket
    /** A socket that has been replaced still has something to say. */
    const on = <Value>(event: string, act: (value: Value) => void) =>
      socket.on(event, (value: Value) => {
        if (this.socket === socket) act(value)
      })
    on('connect', () => this.joinAll())
    on('message', (message) => this.hear(message))
    on('connect_error', (error) => this.tryNextServer(error))
    on('error', (error) => this.fail(error))
    on('disconnect', (reason) => {
      if (socket.active === false) this.fail(new Error(`The server has ended the connection: ${reason}`))
    })
    return true
  }

  disconnect(): void {
    clearTimeout(this.failure)
    this.waiting.clear()
    this.server = 0
    if (!this.socket) return
    this.closeSocket()
    this.channels.clear()
    this.id = null
    this.fireEvent('disconnected')
  }

  /** Also while the connection is still being made, and after it has failed. */
  isConnected(): boolean {
    return this.socket !== null
  }

  /** Whether a message would arrive. */
  isOnline(): boolean {
    return this.socket?.connected ?? false
  }

  private closeSocket(): void {
    const { socket } = this
    this.socket = null
    socket?.disconnect()
  }

  private tryNextServer(error: unknown): void {
    if (this.server + 1 >= this.servers.length) {
      this.fail(error)
      return
    }
    stderr('Connect failed, trying another server...')
    this.closeSocket()
    this.server++
    this.connect(this.sessionID)
  }

  private fail(error: unknown): void {
    this.fireEvent({ type: 'socketError', data: error })
  }

  // --- Channels ---------------------------------------------------------------------------------------------

  /** At once, or as soon as there is a connection. */
  join(channelId: string): void {
    if (!this.isOnline()) {
      this.waiting.add(channelId)
      return
    }
    this.waiting.delete(channelId)
    this.channels.set(channelId, new Channel(channelId))
    this.socket?.emit('join', { roomId: channelId, name: this.userName })
  }

  /** A server forgets who was where when the connection drops. */
  private joinAll(): void {
    this.server = 0
    for (const id of new Set([...this.channels.keys(), ...this.waiting])) this.join(id)
  }

  getChannelInfo(channelId: string): Channel | undefined {
    return this.channels.get(channelId)
  }

  getUserById(id: string, channelId: string): User | undefined {
    return this.channels.get(channelId)?.userSet.get(id)
  }

  getLocalId(): string | null {
    return this.id
  }

  private get userName(): string {
    return config.userName || this.id?.slice(0, SHORT_ID) || 'Unknown'
  }

  // --- Sending ----------------------------------------------------------------------------------------------

  sendMessage(type: string, data: unknown, channelId: string): void {
    this.send({ type, from: this.id, msg: data, roomId: channelId })
  }

  sendPrivateMessage(targetId: string, msg: unknown): void {
    this.send({ type: 'private', target: targetId, from: this.id, msg })
  }

  /** The own text comes back as an event, like those of others. */
  sendChatMessage(msg: string, channelId: string): void {
    const message = { type: 'txt', from: this.id, msg, roomId: channelId }
    if (this.send(message)) this.hear(message)
  }

  /** A socket would keep messages and send them too early, before the server knows our channels again. */
  private send(message: object): boolean {
    if (!this.isOnline()) return false
    this.socket?.emit('message', message)
    return true
  }

  // --- Receiving --------------------------------------------------------------------------------------------

  private hear(received: unknown): void {
    const message = readMessage(received)
    if (!message) {
      stderr('Unknown message:', received)
      return
    }
    this.take(message)
    const channelId = 'roomId' in message ? message.roomId : undefined
    this.fireEvent({ type: MESSAGE_MAP[message.type], data: message, channelId })
  }

  private take(message: WireMessage): void {
    switch (message.type) {
      case 'sessionId':
        stderr(`Connect successful, your id is: ${message.id}`)
        this.id = message.id
        break
      case 'joinok':
        this.enter(message)
        break
      case 'joined':
        this.welcome(message)
        break
      case 'left':
        stderr(`User ${message.user} left ${message.roomId}`)
        message.userStatus = 'left'
        for (const { userSet } of this.channels.values()) userSet.delete(message.user)
        break
      case 'txt':
        if (!message.msg.startsWith(RENAME)) break
        this.rename(message.from, message.msg.slice(RENAME.length), message.roomId)
        this.fireEvent({ type: 'userListChange', data: message, channelId: message.roomId })
        break
      case 'state':
      case 'joystick':
        // They come many times a second, and a state may name each object of the model.
        stderr(`${message.type} from ${message.from}`)
        break
      case 'private':
        stderr(message)
    }
  }

  private enter({ roomId, users }: ServerMessage & { type: 'joinok' }): void {
    stderr(`joined channel ${roomId}`)
    const channel = this.channels.get(roomId)
    if (!channel || !this.id) return
    const { userSet } = channel
    userSet.clear()
    for (const user of users) userSet.set(user.id, named(user))
    userSet.set(this.id, { id: this.id, name: asOwn(this.userName), isSelf: true, status: 0 })
    if (!this.id.startsWith(this.userName)) this.sendChatMessage(RENAME + this.userName, roomId)
  }

  private welcome(message: ServerMessage & { type: 'joined' }): void {
    const { roomId, user } = message
    message.userStatus = 'joined'
    named(user)
    stderr(`User ${user.name} joined ${roomId}`)
    if (roomId === undefined) return
    const channel = this.channels.get(roomId)
    if (channel) channel.userSet.set(user.id, user)
    else stderr(`Channel ${roomId} does not exist for socket ${this.id}`)
  }

  private rename(id: string | null, name: string, channelId: string): void {
    const user = this.getUserById(id ?? '', channelId)
    if (user && name) user.name = user.isSelf ? asOwn(name) : name.slice(0, LONGEST_NAME)
  }
}

/** Gives a user without a name one from the id. */
function named(user: User): User {
  const name: unknown = user.name
  user.name = (typeof name === 'string' && name.slice(0, LONGEST_NAME)) || user.id.slice(0, SHORT_ID)
  return user
}

function asOwn(name: string): string {
  return `${name} (${translate('you')})`
}
