import { showAlert, showToast } from '../dialogs/dialogs'
import { oneAtATime } from '../forms/oneAtATime'
import { endAfter, PATIENCE } from '../runtime/endAfter'
import { reloadPage } from '../wayBack/pages'

/**
 * Some parts of a page come when they are needed. When one can't be had, the next tap asks for it again, unless the
 * server has a newer build by then: that one has other parts.
 */
export const { run: tellMissingPart } = oneAtATime(async () => {
  if (await isReplaced().catch(() => false)) {
    await showAlert('应用已更新，需要重新打开此页。已填写的内容会保留')
    reloadPage()
  } else {
    showToast('网络连接失败')
  }
})

/** For such a part: nothing when it can't be had. The user has been told by then. */
export function latePart<Part>(coming: Promise<Part>): Promise<Part | undefined> {
  return coming.catch(() => undefined)
}

/** Each build has other names for its scripts. */
async function isReplaced(): Promise<boolean> {
  const [{ src }] = document.scripts
  const page = await fetch(location.pathname, { cache: 'no-cache', signal: endAfter(PATIENCE) })
  return page.ok && !(await page.text()).includes(new URL(src).pathname)
}
