import { replacePage } from '../wayBack/pageHistory'
import { pageAddress, reloadPage } from '../wayBack/pages'
import { stored, wasSignedOut } from './session'

/** What somebody must have done before a page is of any use to them. */
export type Needs = 'nothing' | 'login' | 'project'

/** Leads whoever has to sign in or to choose a project first to the page for that, and answers whether they have to. */
export function signInFirst(needs: Needs): boolean {
  if (needs === 'nothing') return false
  const missing = !stored.myData
    ? 'view/login'
    : needs === 'project' && !stored.item
      ? 'view/item'
      : undefined
  if (missing) {
    replacePage(pageAddress(missing))
    return true
  }
  // In another tab, or because the browser has emptied its storage.
  addEventListener('storage', () => wasSignedOut() && reloadPage())
  return false
}
