/** The addresses in a record's text, or in the server's reply: it has a comma between two photos. */
export function storedPhotos(text: string): string[] {
  return text
    .split(',')
    .map((address) => address.trim())
    .filter(Boolean)
}
