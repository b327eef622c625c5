/**
 * What comes from the server, checked before anybody relies on it: lines fall silent, uploads break off, and networks
 * and servers tell of their troubles in pages that look like any other.
 */

/** Milliseconds without a byte. A dead line would hold on for minutes to one of the browser's few connections. */
const SILENCE = 10_000

/** The pages of all builds name the app's manifest. */
const WHOLE_PAGE = /\bapp\.webmanifest".*<\/html>\s*$/s

/** Browsers take no other type for a script or a style. Some servers answer with a page where they have no file. */
const PART = /^(text|application)\/(javascript|css)\b/

interface Answer {
  content: Blob
  headers: Headers
  /** Where redirections have led. */
  url: string
}

/** All of a file, or nothing. */
export async function fetchFile(address: string, options?: RequestInit): Promise<Answer> {
  const end = new AbortController()
  let patience = 0
  const waitOn = () => {
    clearTimeout(patience)
    patience = setTimeout(() => end.abort(), SILENCE)
  }
  waitOn()
  try {
    const { ok, body, headers, url } = await fetch(address, { ...options, signal: end.signal })
    if (!ok || !body) throw new Error(`The server has no ${address}`)
    const pieces: BlobPart[] = []
    const reader = body.getReader()
    for (let next = await reader.read(); !next.done; next = await reader.read()) {
      pieces.push(next.value)
      waitOn()
    }
    return { content: new Blob(pieces), headers, url }
  } finally {
    clearTimeout(patience)
  }
}

/** A page of this app. Where that has moved to another server, the browser follows. */
export async function fetchPage(address: string): Promise<Response> {
  const { content, headers, url } = await fetchFile(address, { cache: 'no-cache' })
  if (!WHOLE_PAGE.test(await content.text())) throw new Error(`The server has no page at ${address}`)
  const hasMoved = new URL(url).origin !== location.origin
  return hasMoved ? Response.redirect(url) : new Response(content, { headers })
}

/** Leaves a part of a page with the browser. */
export async function fetchPart(path: string): Promise<void> {
  const { content, headers } = await fetchFile(path)
  const isPart = content.size > 0 && PART.test(headers.get('content-type') ?? '')
  if (!isPart) throw new Error(`The server has no ${path}`)
}

/** An upload that broke off may have been completed since. The browser still has the part as it was. */
export async function hasChanged(path: string): Promise<boolean> {
  const { content: former } = await fetchFile(path, { cache: 'force-cache' })
  const { content } = await fetchFile(path, { cache: 'no-cache' })
  return former.size !== content.size
}
