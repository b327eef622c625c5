/** What travels between viewers and their message server, always as one record of the socket event "message". */

export interface User {
  /** Of the connection. */
  id: string
  name: string
  isSelf?: boolean
  status?: number
}

interface Sent<Type extends string, Content> {
  type: Type
  /** Connection id. Null before the server has given one. */
  from: string | null
  msg: Content
}

interface ToChannel {
  roomId: string
}

export type ChatMessage = Sent<'txt', string> & ToChannel

/** What keeps views together. Whoever listens checks the content. */
export type ViewMessage = Sent<'camera' | 'pointer' | 'state' | 'joystick', unknown> & ToChannel

export interface PrivateMessage extends Sent<'private', unknown> {
  target?: string
  /** Some servers name the sender here. */
  senderId?: string
  /** Somebody answers it: whoever else hears it leaves it alone. */
  isTaken?: boolean
}

export type ServerMessage =
  | { type: 'sessionId'; id: string }
  | { type: 'joinok'; roomId: string; users: User[] }
  | { type: 'join_error'; roomId?: string }
  | { type: 'joined'; roomId?: string; user: User; userStatus?: 'joined' }
  | { type: 'left'; roomId?: string; user: string; userStatus?: 'left' }

export type WireMessage = ChatMessage | ViewMessage | PrivateMessage | ServerMessage

/** The event that tells of a message. */
export const MESSAGE_MAP: Record<WireMessage['type'], string> = {
  camera: 'cameraChange',
  pointer: 'pointerMove',
  joystick: 'joystick',
  state: 'viewerState',
  txt: 'chatReceived',
  joinok: 'userListChange',
  sessionId: 'connectSucceeded',
  joined: 'userListChange',
  left: 'userListChange',
  private: 'privateMessage',
  join_error: 'socketError',
}

/** Such an event of a message client. */
export interface ClientEvent<Message = WireMessage> {
  type: string
  data: Message
  channelId?: string
}

/** Characters. Whoever shows what somebody says or is called must not choke on it. */
export const LONGEST_CHAT = 5_000
export const LONGEST_NAME = 100

const isText = (value: unknown): value is string => typeof value === 'string'

const FIELDS: Partial<Record<string, (message: Record<string, unknown>) => boolean>> = {
  sessionId: ({ id }) => isText(id),
  joined: ({ user }) => isUser(user),
  left: ({ user }) => isText(user),
  txt: ({ msg }) => isText(msg),
}

/** The message in a record of the server's, or nothing when it is none that we know. */
export function readMessage(value: unknown): WireMessage | undefined {
  const message = (typeof value === 'object' ? value : null) as Record<string, unknown> | null
  if (!message || !isText(message.type) || !Object.hasOwn(MESSAGE_MAP, message.type)) return undefined
  if (FIELDS[message.type]?.(message) === false) return undefined
  if (message.type === 'txt') message.msg = (message.msg as string).slice(0, LONGEST_CHAT)
  if (message.type === 'joinok') {
    const { users } = message
    message.users = Array.isArray(users) ? users.filter(isUser) : []
  }
  return message as unknown as WireMessage
}

function isUser(value: unknown): value is User {
  return typeof value === 'object' && value !== null && 'id' in value && isText(value.id)
}

/** The sender of a private message. */
export function senderOf({ from, senderId }: PrivateMessage): string | undefined {
  return from ?? senderId
}
