/**
 * For a request that changes something on a server. When a connection breaks that was used before, as on the way from Wi-Fi
 * to the phone's own network, browsers send its request again by themselves, and the server carries it out twice. In
 * Chromium, a frame without credentials has connections of its own: what is asked from there leaves on a new one. Other
 * browsers can't be kept from it.
 */
export async function onNewConnection<Reply>(
  url: string,
  ask: (from: Window) => Promise<Reply>,
): Promise<Reply> {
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
    return reply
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
