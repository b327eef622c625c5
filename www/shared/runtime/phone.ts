/** Everything that the phone gives to the pages. */
export interface Runtime {
  /** Pages start after it. */
  ready: Promise<void>
  /** Of the installed app. Known once ready, as are the two ids. */
  version: string
  deviceId: string
  pushClientId: string
  /** Values that the opening page gave this view. */
  extras: ReadonlyMap<string, string>
  /** Opens a page, named as in `view/login`, in a view of its own. */
  openView(page: string, extras: Record<string, string>): void
  /** Ends this view; the one that opened it comes back. */
  closeView(): void
  /** A later call replaces the earlier one. */
  onBackKey(run: () => void): void
  exit(): void
  /**
   * Rejects with an error named "TimeoutError" when the reply, its body included, takes longer than `timeout` ms,
   * and with any other error when no reply came. A shell may go round the browser's cross-origin rules here.
   *
   * `once` stands with new entries: such a request leaves the phone a single time. Browsers and HTTP libraries send a GET
   * again by themselves when its connection breaks, and the server would store two.
   * What is only asked for can become `unwanted`, and ends then.
   */
  get(url: string, timeout: number, once?: boolean, unwanted?: AbortSignal): Promise<HttpReply>
  /** Tells how far it is, from 0 to 1. Rejects when nothing has moved for `patience` ms, or no reply came. */
  upload(url: string, form: FormData, patience: number, tell: (part: number) => void): Promise<HttpReply>
  /** Nothing when cancelled. */
  takePhoto(): Promise<File | undefined>
  /** Calls `tooMany` when the user picks more than `max`, and answers the first ones. Empty when cancelled. */
  pickPhotos(max: number, tooMany: () => void): Promise<File[]>
  /** Quality 0 to 100, and no larger than a screen or a print shows. Rejects when the photo cannot be read. */
  compress(photo: File, quality: number, name: string): Promise<File>
  dial(number: string): void
  share(item: SharedItem): void
}

export interface HttpReply {
  status: number
  text: string
}

export interface SharedItem {
  link: string
  title: string
  description: string
  content: string
}

declare global {
  interface Window {
    /** Set by the phone's shell before a page's script runs. */
    phoneRuntime?: Runtime
  }
}
