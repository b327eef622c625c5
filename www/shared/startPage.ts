import '../../viewer/shared/olderBrowsers'
import 'vant/es/style/base.css'
import './app.css'
import './refusedStorage'
import './taps'
import { type Component, createApp } from 'vue'
import { sessionHasChanged } from './people/session'
import { type Needs, signInFirst } from './people/signInFirst'
import { tellMissingPart } from './requests/tellMissingPart'
import { followPageWidth } from './rootFont'
import { runtime } from './runtime/runtime'
import { followEntries } from './sending/findEntry'
import { draftsHaveChanged } from './wayBack/keepDraft'
import { isDone, reloadPage } from './wayBack/pages'

interface Options {
  /** Does not grow with the phone. */
  fixedSize?: boolean
  needs?: Needs
}

/** Every page's script begins here. */
export async function startPage(
  page: Component,
  { fixedSize = false, needs = 'project' }: Options = {},
): Promise<void> {
  if (!fixedSize) followPageWidth()
  hideWhenLeft()
  // Some browsers show that a button is pressed (`:active`) only where somebody listens for touches.
  document.addEventListener('touchstart', () => {}, { passive: true })
  addEventListener('vite:preloadError', () => tellMissingPart())
  await runtime.ready
  const app = createApp(signInFirst(needs) ? () => null : page)
  let works = true
  app.config.errorHandler = (failure) => {
    works = false
    console.error(failure)
  }
  app.mount('#app')
  app.config.errorHandler = undefined
  followEntries()
  // What works, the phone may give again without asking the server. Whatever happens later, it has started.
  const script = document.scripts[0]?.src
  navigator.serviceWorker?.controller?.postMessage(works ? { started: script } : { failed: script })
  document.body.onerror = null
}

/**
 * A browser may keep the page as it was left. It shows again only while the same user is signed in, and not with a form
 * that was sent: on a slow network it would stand there until the page has been loaded anew.
 */
function hideWhenLeft(): void {
  const page = document.documentElement
  addEventListener('pagehide', () => {
    page.style.opacity = '0'
    stopPictures()
  })
  addEventListener('pageshow', ({ persisted }) => {
    if (persisted && (isDone || draftsHaveChanged() || sessionHasChanged())) reloadPage()
    else page.style.opacity = ''
    if (!persisted) return
    followEntries()
  })
}

/** On a dead line, pictures of a page that was left would keep all of a browser's few connections. They wait until it is back. */
function stopPictures(): void {
  for (const picture of document.images) {
    const address = picture.getAttribute('src')
    if (picture.complete || !address) continue
    picture.removeAttribute('src')
    addEventListener('pageshow', () => picture.setAttribute('src', address), { once: true })
  }
}
