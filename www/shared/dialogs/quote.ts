/** Names something in a message, of which the rest has to be read as well: a name can have thousands of letters. */
export function quote(name: string | number | null | undefined): string {
  return `“${String(name ?? '').replace(/^(.{20}).+$/su, '$1…')}”`
}
