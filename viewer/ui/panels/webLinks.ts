export interface TextPiece {
  text: string
  /** The address, where the text is a link. */
  href?: string
}

/** Ends before a full stop or a comma that belongs to the sentence. */
const WITH_SCHEME = /\b(?:https?|ftp):\/\/[-a-z0-9+&@#/%?=~_|!:,.;]*[-a-z0-9+&@#/%=~_|]/gi
const WITHOUT_SCHEME = /(^|[^/])(www\.\S+(?:\b|$))/gim

/** Cuts a text into plain pieces and web addresses. */
export function findLinks(text: string): TextPiece[] {
  return cut(text, WITH_SCHEME, ([address]) => ({ text: address, href: address })).flatMap((piece) =>
    piece.href
      ? piece
      : cut(piece.text, WITHOUT_SCHEME, ([, , address]) => ({ text: address, href: `http://${address}` })),
  )
}

/** The link that is made of a match stands at its end; what the match has before it stays plain. */
function cut(text: string, pattern: RegExp, linkOf: (match: RegExpMatchArray) => TextPiece): TextPiece[] {
  const pieces: TextPiece[] = []
  let from = 0
  for (const match of text.matchAll(pattern)) {
    const link = linkOf(match)
    const end = match.index + match[0].length
    pieces.push({ text: text.slice(from, end - link.text.length) }, link)
    from = end
  }
  return [...pieces, { text: text.slice(from) }].filter((piece) => piece.text)
}
