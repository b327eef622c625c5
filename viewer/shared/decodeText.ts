/** Resolves the "%" codes of an address or a part of it. A text that is not well encoded stays as it is. */
export function decodeText(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}
