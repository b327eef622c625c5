import { fillIn } from '../foundation/i18n'

/** Texts and links in reading order. */
export type Hint = (string | { text: string; href: string })[]

export interface ShownError {
  title: string
  message: string
  hints: Hint[]
}

/** Numbered values of a text, or nothing. */
export type ErrorArguments = (string | number)[]

const LINK = /<a\s[^>]*?href="([^"]*)"[^>]*>(.*?)<\/a>/s

/**
 * Takes a marked-up text of ours apart. The values are filled in afterwards, so that they are only ever text; a link
 * whose address `resolve` does not know keeps its words.
 */
export function parseErrorString(
  text: string,
  values: ErrorArguments = [],
  resolve: (address: string) => string | undefined = (address) => address,
): ShownError {
  const title = between(text, 'title')
  const rest = title === undefined ? text : text.slice(text.indexOf('</title>') + '</title>'.length)
  const message = between(rest, 'message')
  const [before, ...hints] = rest.split('<hint>')
  const fill = (piece: string) => fillIn(piece, values)
  return {
    title: fill(title ?? ''),
    message: fill(message ?? before),
    hints: hints.map((hint) => parseHint(hint.split('</hint', 1)[0], fill, resolve)),
  }
}

function between(text: string, tag: string): string | undefined {
  const start = text.indexOf(`<${tag}>`)
  const end = text.indexOf(`</${tag}>`, start)
  return start < 0 || end < 0 ? undefined : text.slice(start + tag.length + 2, end)
}

function parseHint(
  hint: string,
  fill: (piece: string) => string,
  resolve: (address: string) => string | undefined,
): Hint {
  const match = LINK.exec(hint)
  if (!match) return hint ? [fill(hint)] : []
  const [whole, address, text] = match
  const href = resolve(address)
  const link = href && isWebAddress(href) ? { text: fill(text), href } : fill(text)
  const before = hint.slice(0, match.index)
  return [
    ...(before ? [fill(before)] : []),
    link,
    ...parseHint(hint.slice(match.index + whole.length), fill, resolve),
  ]
}

/** http, https, or relative to the page. */
function isWebAddress(address: string): boolean {
  const scheme = /^\s*([a-z][a-z\d+.-]*):/i.exec(address)?.[1].toLowerCase()
  return scheme === undefined || scheme === 'http' || scheme === 'https'
}
