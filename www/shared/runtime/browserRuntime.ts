import { version } from '../../manifest.json'
import { showAlert } from '../dialogs/dialogs'
import { replacePage } from '../wayBack/pageHistory'
import { goBack, launchPage, openPage } from '../wayBack/pages'
import { compress } from './compress'
import { deviceId } from './deviceId'
import { endAfter } from './endAfter'
import { onNewConnection } from './onNewConnection'
import type { HttpReply, Runtime, SharedItem } from './phone'
import { pickFiles } from './pickFiles'
import { upload } from './upload'

/** The phone's part, played by a browser. */
export function browserRuntime(): Runtime {
  let runBackKey = () => {}
  addEventListener('keydown', (event) => {
    if (event.key === 'Escape' && !event.defaultPrevented) runBackKey()
  })
  const id = deviceId()

  return {
    ready: Promise.resolve(),
    version: version.name,
    deviceId: id,
    pushClientId: `browser-${id}`,
    extras: new Map(new URLSearchParams(location.search)),
    openView: openPage,
    closeView: () => goBack('step'),
    onBackKey: (run) => {
      runBackKey = run
    },
    exit: () => {
      // A browser closes only windows that a script opened, and says nothing when it refuses.
      window.close()
      replacePage(launchPage.home)
    },
    get,
    upload,
    takePhoto: async () => (await pickFiles({ capture: 'environment' }))[0],
    pickPhotos: async (max, tooMany) => {
      const photos = await pickFiles({ multiple: max > 1 })
      if (photos.length > max) tooMany()
      return photos.slice(0, max)
    },
    compress,
    dial: (number) => {
      location.href = `tel:${encodeURIComponent(number)}`
    },
    share,
  }
}

async function get(url: string, timeout: number, once = false, unwanted?: AbortSignal): Promise<HttpReply> {
  const signal = endAfter(timeout, unwanted)
  const ask = async (from: Window) => {
    // Only the page itself can follow a gateway to where it knows the user.
    const redirect = from === window ? 'follow' : 'manual'
    const response = await from.fetch(url, { cache: 'no-store', signal, redirect })
    return { status: response.status, text: await response.text() }
  }
  try {
    return await (once ? onNewConnection(url, ask) : ask(window))
  } catch (failure) {
    // A body that is cut off by the signal fails with an error of its own.
    throw signal.aborted ? signal.reason : failure
  }
}

async function share({ link, title, description }: SharedItem): Promise<void> {
  if (!navigator.share) {
    showAlert(`${description}\n${link}`, title)
    return
  }
  // Rejects also when the user changes their mind.
  await navigator.share({ url: link, title, text: description }).catch(() => {})
}
