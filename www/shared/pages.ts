/** Address of a page by the name of its file below the app's folder, as in `view/cyPage`. */
export function pageAddress(page: string, query: Record<string, string | number> = {}): string {
  const fields = Object.entries(query).map(([name, value]) => `${name}=${encodeURIComponent(value)}`)
  return `${import.meta.env.BASE_URL}${page}.html${fields.length ? `?${fields.join('&')}` : ''}`
}

export function openPage(page: string, query?: Record<string, string | number>): void {
  location.href = pageAddress(page, query)
}

/** Where a page's way back leads: the launch page's home tab, its Me tab, or one page back. */
export type Back = 'home' | 'me' | 'step'

export const launchPage = {
  home: pageAddress('slip', { x: 1 }),
  me: pageAddress('slip', { x: 4 }),
}

export function goBack(back: Back): void {
  if (back !== 'step') location.href = launchPage[back]
  else if (history.length > 1) history.back()
  else location.replace(launchPage.home)
}
