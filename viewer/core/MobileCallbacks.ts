/** The two ways to the native app around the page, as far as it has opened them. */
interface NativeHost {
  webkit?: { messageHandlers?: { callbackHandler?: { postMessage(message: unknown): void } } }
  JSINTERFACE?: Record<string, (...args: unknown[]) => void>
}

interface Notification {
  /** The arguments by name; as many reach the host. */
  args: readonly string[]
  /** Command for iOS, where it differs from the notification's own name; false where iOS hears nothing. */
  ios?: string | false
  /** Method of the Android host, where it differs. */
  android?: string
  /** iOS gets the arguments as a record; otherwise one argument as it is, and several as a list. */
  isRecord?: boolean
}

const NOTIFICATIONS = {
  animationReady: { args: [] },
  onSelectionChanged: { args: ['dbId'], ios: 'selectionChanged' },
  onLongTap: { args: ['clientX', 'clientY'] },
  onSingleTap: { args: ['clientX', 'clientY'] },
  onDoubleTap: { args: ['clientX', 'clientY'] },
  setRTCSession: { args: ['id'], android: 'setRTCSessionID', isRecord: true },
  putProperties: { args: ['name', 'value'], isRecord: true },
  onPropertyRetrievedSuccess: { args: [] },
  onPropertyRetrievedFailOrEmptyProperties: { args: [] },
  resetAnimationStatus: { args: [] },
  setPauseUI: { args: [], android: 'setToPaused' },
  updateAnimationTime: { args: ['time'] },
  setLoadingProgress: { args: ['progress'] },
  objectTreeCreated: { args: [] },
  geometryLoaded: { args: [] },
  putSheets: { args: ['geomName', 'geomGuid'] },
  hideLoadingView: { args: [], ios: false },
} as const satisfies Record<string, Notification>

type Notifications = typeof NOTIFICATIONS
type Arguments<Names extends readonly string[]> = { -readonly [Place in keyof Names]: unknown }

/** One method for each notification. */
export type MobileNotifications = {
  [Name in keyof Notifications]: (...args: Arguments<Notifications[Name]['args']>) => void
}

export interface MobileCallbacks extends MobileNotifications {}

/** Tells the native app around a page what happens in the viewer. Without such an app nothing happens. */
// biome-ignore lint/suspicious/noUnsafeDeclarationMerging: the methods are made from the table.
export class MobileCallbacks {
  /** An app that listens to other messages alone is no such host. */
  readonly ios = hostOnIos()
  readonly android = (globalThis as NativeHost).JSINTERFACE
  readonly androidSend = this.android

  iosSend(command: string, ...data: [data?: unknown]): void {
    this.ios?.callbackHandler?.postMessage(data.length > 0 ? { command, data: data[0] } : { command })
  }
}

function hostOnIos() {
  const handlers = (globalThis as NativeHost).webkit?.messageHandlers
  return handlers?.callbackHandler && handlers
}

for (const [name, notification] of Object.entries<Notification>(NOTIFICATIONS)) {
  const { args: names, ios = name, android = name, isRecord } = notification
  const send = function (this: MobileCallbacks, ...given: unknown[]): void {
    const args = names.map((_, place) => given[place])
    if (this.ios && ios !== false) {
      if (args.length === 0) this.iosSend(ios)
      else if (isRecord) this.iosSend(ios, Object.fromEntries(names.map((key, place) => [key, args[place]])))
      else this.iosSend(ios, args.length === 1 ? args[0] : args)
    } else this.android?.[android](...args)
  }
  Object.defineProperty(MobileCallbacks.prototype, name, { value: send, writable: true, configurable: true })
}
