import { readonly, ref } from 'vue'
import { behind, leaveBackwards, replacePage } from './pageHistory'

/** Address of a page by the name of its file below the app's folder, as in `view/cyPage`. */
export function pageAddress(page: string, query: Record<string, string | number> = {}): string {
  const fields = Object.entries(query).map(([name, value]) => `${name}=${encodeURIComponent(value)}`)
  return `${import.meta.env.BASE_URL}${page}.html${fields.length ? `?${fields.join('&')}` : ''}`
}

const isLeft = ref(false)
// A page that the browser has kept comes back as it was left.
addEventListener('pageshow', () => {
  isLeft.value = false
})

/** True from the call for another page until this one has gone, which takes its time on a slow network. */
export const leaving = readonly(isLeft)

export function openPage(page: string, query?: Record<string, string | number>): void {
  isLeft.value = true
  location.href = pageAddress(page, query)
}

/** Once: what changes in the storage does so in several steps, and a second reload can crash a browser in the first. */
export function reloadPage(): void {
  if (isLeft.value) return
  isLeft.value = true
  location.reload()
}

/** True once the page has done what it was for: nobody shall find it as it was left. */
export let isDone = false

/**
 * Leaves a page whose form was sent, for the one that is named or else one page back. No way leads back to the form, nor
 * forwards to what was typed into it.
 */
export function leaveDone(next?: string, query?: Record<string, string | number>): void {
  isDone = true
  if (!next) {
    goBack('step')
  } else if (!isLeft.value) {
    isLeft.value = true
    const { href } = new URL(pageAddress(next, query), location.href)
    if (behind === href) leaveBackwards()
    else replacePage(href)
  }
}

/** Where a page's way back leads: the launch page's home tab, its Me tab, the login page, or one page back. */
export type Back = 'home' | 'me' | 'login' | 'step'

export const launchPage = {
  home: pageAddress('slip', { x: 1 }),
  me: pageAddress('slip', { x: 4 }),
}

const addresses = { ...launchPage, login: pageAddress('view/login') }

/** Goes back in the history wherever the right page lies behind, since that one still shows what it showed. */
export function goBack(back: Back): void {
  // The browser would count a second step from the page that the first one leads to.
  if (isLeft.value) return
  isLeft.value = true
  if (back === 'step' ? behind : behind === new URL(addresses[back], location.href).href) {
    leaveBackwards()
  } else if (back === 'step') {
    replacePage(launchPage.home)
  } else {
    location.href = addresses[back]
  }
}
