import { loadDependency } from '../../foundation/resources'

/** What a message client needs of a socket. */
export interface MessageSocket {
  connected: boolean
  /** False when the socket will not connect again by itself. Older clients don't say. */
  active?: boolean
  // biome-ignore lint/suspicious/noExplicitAny: each event carries something else
  on(event: string, listener: (value: any) => void): unknown
  emit(event: string, message: object): unknown
  disconnect(): unknown
}

export type OpenSocket = (address: string, options: { forceNew: boolean; path?: string }) => MessageSocket

const NAME = 'jov_io'

/** Runs once for the page, unless it fails. */
let loading: Promise<void> | undefined

/** What opens sockets: the page's own, or the one of our script. */
export function socketClient(): OpenSocket | undefined {
  return Reflect.get(globalThis, NAME)
}

/** Runs `use` as soon as the page has a socket client, at once if it has. The answer ends the wait. */
export function whenSocketClientReady(use: () => void, fail?: (error: Error) => void): () => void {
  if (socketClient()) {
    use()
    return () => {}
  }
  const end = new AbortController()
  loading ??= new Promise((resolve, reject) => {
    loadDependency(NAME, `${NAME}.js`, (error) => (error ? reject(error) : resolve()))
  })
  loading.then(
    () => {
      if (!end.signal.aborted) use()
    },
    (error) => {
      loading = undefined
      if (!end.signal.aborted) fail?.(error)
    },
  )
  return () => end.abort()
}
