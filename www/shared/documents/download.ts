import { showToast } from '../dialogs/dialogs'
import { sayWaiting } from '../requests/sayWaiting'
import { endAfter, PATIENCE } from '../runtime/endAfter'

/** Answers of servers that know no other question than the one for the whole file. */
const NOT_ASKED = [405, 501]

/**
 * Has the browser fetch the file of a link, once the server answers for it. Browsers say nothing of a download that can't
 * begin, or show an error in place of the page.
 */
export async function download({ href, download }: HTMLAnchorElement): Promise<void> {
  try {
    // File servers on other addresses may let a page read no answer. Any will do then.
    const asked = fetch(href, {
      method: 'HEAD',
      mode: 'no-cors',
      cache: 'no-store',
      signal: endAfter(PATIENCE),
    })
    const { status } = await sayWaiting(asked, '正在加载...')
    if (status >= 400 && !NOT_ASKED.includes(status)) {
      showToast(status === 404 ? '文件不存在' : `服务器错误（${status}）`)
      return
    }
    showToast('开始下载')
    Object.assign(document.createElement('a'), { href, download }).click()
  } catch {
    showToast('网络连接失败')
  }
}
