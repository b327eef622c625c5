import type { Server as HttpServer, IncomingMessage, ServerResponse } from 'node:http'
import { Server, type Socket } from 'socket.io'
import { FOR_EVERY_PAGE } from './everyPage'

/** Bytes of one message: the state of a view with 200,000 hidden objects has a good megabyte. */
const LONGEST_MESSAGE = 4 * 2 ** 20
/** Characters that may wait for a slow line. Who is further behind has to connect anew, and then learns what holds. */
const LONGEST_QUEUE = 16 * 2 ** 20
/** Characters. Channels are named after addresses. */
const LONGEST_CHANNEL = 2_000
const LONGEST_NAME = 100
const MOST_CHANNELS = 100

/** Milliseconds. A phone that drops off the network with a thumb on a stick sends no zeros: until it is missed, it steers. */
const HEARTBEAT = { pingInterval: 5_000, pingTimeout: 10_000 }

/** What a user may send to a channel. */
const CHANNEL_TYPES = new Set(['txt', 'camera', 'pointer', 'state', 'joystick'])
const RENAME = '/nick '

/** Before the names of channels. Each connection has a room named by its id, which nobody else may enter. */
const CHANNEL = 'channel '

/** What somebody asks for. The first four are empty where he sent no text. */
interface Request {
  type: string
  roomId: string
  target: string
  name: string
  msg: unknown
}

/**
 * Passes the messages of live reviews between those who look at the same model. A real message server does what this
 * one does: it names the sender itself, lets users speak only where they have joined, and builds every message anew
 * from the fields that belong to it. It must also decide who may join. A channel is named after the model's address,
 * which is no secret.
 */
export class Relay {
  private readonly io: Server

  constructor(server: HttpServer) {
    this.io = new Server(server, { ...HEARTBEAT, maxHttpBufferSize: LONGEST_MESSAGE, serveClient: false })
    this.io.engine.use(answerEveryPage)
    this.io.on('connection', (user) => {
      watchQueue(user)
      tell(user, { type: 'sessionId', id: user.id })
      hear(user, 'join', (request) => this.join(user, request))
      hear(user, 'message', (message) => this.pass(user, message))
      user.on('disconnecting', () => {
        for (const room of channelsOf(user)) tell(user.to(room), { type: 'left', user: user.id })
      })
    })
  }

  /**
   * Of these users and all who share a channel with them, as when the network fails: the pages connect again by themselves.
   * Told that it is for good, they don't.
   */
  dropConnections(ids: readonly string[], forGood = false): void {
    const all = [...this.io.sockets.sockets.values()]
    const channels = all.filter(({ id }) => ids.includes(id)).flatMap(channelsOf)
    for (const user of all) {
      if (!ids.includes(user.id) && !channels.some((channel) => user.rooms.has(channel))) continue
      if (forGood) user.disconnect(true)
      else user.conn.close(true)
    }
  }

  close(): void {
    this.io.engine.close()
  }

  private join(user: Socket, { roomId, name }: Request): void {
    const room = CHANNEL + roomId
    const isNew = !user.rooms.has(room)
    const isFull = isNew && channelsOf(user).length >= MOST_CHANNELS
    if (!roomId || roomId.length > LONGEST_CHANNEL || isFull) {
      tell(user, { type: 'join_error' })
      return
    }
    user.data.name = nameOf(name)
    user.join(room)
    const users = this.othersIn(room, user).map(describe)
    tell(user, { type: 'joinok', roomId, users })
    if (isNew) tell(user.to(room), { type: 'joined', roomId, user: describe(user) })
  }

  private pass(user: Socket, { type, msg, roomId, target }: Request): void {
    if (msg === undefined) return
    const from = user.id
    if (type === 'private') {
      const receiver = this.io.sockets.sockets.get(target)
      if (receiver && channelsOf(user).some((room) => receiver.rooms.has(room))) {
        tell(receiver, { type, target, from, msg })
      }
      return
    }
    if (!CHANNEL_TYPES.has(type) || !user.rooms.has(CHANNEL + roomId)) return
    if (type === 'txt') {
      if (typeof msg !== 'string') return
      if (msg.startsWith(RENAME)) user.data.name = nameOf(msg.slice(RENAME.length)) || user.data.name
    }
    tell(user.to(CHANNEL + roomId), { type, from, msg, roomId })
  }

  private othersIn(room: string, user: Socket): Socket[] {
    const ids = [...(this.io.sockets.adapter.rooms.get(room) ?? [])]
    return ids.flatMap((id) => (id === user.id ? [] : (this.io.sockets.sockets.get(id) ?? [])))
  }
}

/** Whatever somebody sends ends at most itself. */
function hear(user: Socket, event: string, act: (request: Request) => void): void {
  user.on(event, (sent: unknown) => {
    try {
      act(requestOf(sent))
    } catch (error) {
      // Thousands of lists in each other, say, can be read but not written.
      console.error(`A message of ${user.id} was dropped: ${error}`)
    }
  })
}

/** Messages for somebody who doesn't read them would fill the memory. */
function watchQueue({ conn }: Socket): void {
  let waiting = 0
  conn.on('packetCreate', ({ data }) => {
    waiting += data?.length ?? 0
    if (waiting > LONGEST_QUEUE) conn.close(true)
  })
  conn.on('drain', () => {
    waiting = 0
  })
}

function tell(receivers: Pick<Socket, 'emit'>, message: object): void {
  receivers.emit('message', message)
}

/** Everybody gets it with each list of users. */
function nameOf(text: string): string {
  return text.slice(0, LONGEST_NAME)
}

function describe({ id, data }: Socket): object {
  return { id, name: data.name }
}

function channelsOf(user: Socket): string[] {
  return [...user.rooms].filter((room) => room.startsWith(CHANNEL))
}

function requestOf(sent: unknown): Request {
  const fields = (typeof sent === 'object' ? sent : null) as Record<string, unknown> | null
  const text = (name: string) => (typeof fields?.[name] === 'string' ? (fields[name] as string) : '')
  return {
    type: text('type'),
    roomId: text('roomId'),
    target: text('target'),
    name: text('name'),
    msg: fields?.msg,
  }
}

function answerEveryPage(request: IncomingMessage, response: ServerResponse, next: () => void): void {
  for (const [name, value] of Object.entries(FOR_EVERY_PAGE)) response.setHeader(name, value)
  if (request.method === 'OPTIONS') response.writeHead(204).end()
  else next()
}
