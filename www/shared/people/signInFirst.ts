import { owner, replacePage } from '../wayBack/pageHistory'
import { pageAddress, reloadPage } from '../wayBack/pages'
import { myMessage, stored, wasSignedOut } from './session'

/** What somebody must have done before a page is of any use to them. */
export type Needs = 'nothing' | 'login' | 'project'

/** Names in session storage: whose session has ended, and which page they wanted then. */
const BEFORE = 'signed out'
const WANTED = 'wanted'

/** Leads whoever has to sign in or to choose a project first to the page for that, and answers whether they have to. */
export function signInFirst(needs: Needs): boolean {
  if (needs === 'nothing') return false
  const missing = !stored.myData
    ? 'view/login'
    : needs === 'project' && !stored.item
      ? 'view/item'
      : undefined
  if (missing) {
    // The login leads to the list of projects by itself.
    if (needs === 'project') sessionStorage.setItem(WANTED, location.href)
    replacePage(pageAddress(missing))
    return true
  }
  // In another tab, or because the browser has emptied its storage.
  addEventListener('storage', () => wasSignedOut() && reloadPage())
  addEventListener('pagehide', () => wasSignedOut() && sessionStorage.setItem(BEFORE, owner))
  return false
}

/**
 * Where somebody goes on who has signed in again. Nobody else is led there, nor into another project. The launch page is
 * where everybody begins.
 */
export function takeWantedPage(projectNo: string): string | undefined {
  const [before, wanted] = [BEFORE, WANTED].map((key) => sessionStorage.getItem(key))
  sessionStorage.removeItem(WANTED)
  const isSame = before === `${myMessage.id} ${projectNo}`
  const isLaunch = wanted?.startsWith(new URL(pageAddress('slip'), location.href).href)
  return wanted && isSame && !isLaunch ? wanted : undefined
}
