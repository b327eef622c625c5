import type { HttpReply } from './phone'

/**
 * Answers of a gateway that knows the page by a cookie, 0 when it leads to a login. The frame has no cookie, and nothing has
 * passed.
 */
const LOCKED = [0, 401, 403]

/**
 * For a new entry. When a connection breaks that was used before, as on the way from Wi-Fi to the phone's own network,
 * browsers send its request again by themselves, and the server stores two. In Chromium, a frame without credentials has
 * connections of its own: what is asked from there leaves on a new one. Other browsers can't be kept from it.
 */
export async function onNewConnection(
  url: string,
  ask: (from: Window) => Promise<HttpReply>,
): Promise<HttpReply> {
  if (!('credentialless' in HTMLIFrameElement.prototype)) return ask(window)
  const frame = document.createElement('iframe')
  Object.assign(frame, { credentialless: true, hidden: true, srcdoc: '<p>' })
  const loaded = new Promise((resolve) => frame.addEventListener('load', resolve, { once: true }))
  document.body.append(frame)
  try {
    await loaded
    const inside = frame.contentWindow as Window
    const reply = await ask(inside)
    closeConnection(inside, url)
    return LOCKED.includes(reply.status) ? await ask(window) : reply
  } finally {
    frame.remove()
  }
}

/** All frames of a page share their connections, but one on which a request was broken off isn't used again. */
function closeConnection(inside: Window, url: string): void {
  const end = new AbortController()
  const { origin } = new URL(url)
  inside.fetch(origin, { method: 'HEAD', mode: 'no-cors', signal: end.signal }).catch(() => {})
  end.abort()
}
