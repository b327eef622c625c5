/** The page's address for those who are invited: the viewer there asks for a name and joins. */
export function invitationAddress(address: string, documentId?: string | null): string {
  const [, page = '', fragment = ''] = /^([^#]*)(.*)$/s.exec(address) ?? []
  const item = documentId ? `&itemid=${encodeURIComponent(documentId)}` : ''
  return `${page}${page.includes('?') ? '&' : '?'}invited=true${item}&doNotRedirect=true${fragment}`
}
