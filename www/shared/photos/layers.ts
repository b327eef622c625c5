import 'vant/es/action-sheet/index.css'
import { ActionSheet } from 'vant'
import { h, ref } from 'vue'
import { holdDialogs } from '../dialogs'
import { closeWithBackKey } from '../layers'
import { openLayer } from '../openLayer'
import BusyLayer from './BusyLayer.vue'

const CAMERA = '拍照'
const GALLERY = '从手机相册选择'

/** Asks where a photo shall come from. Nothing when cancelled. */
export function askSource(): Promise<'camera' | 'gallery' | undefined> {
  return new Promise((resolve) => {
    const shown = ref(true)
    closeWithBackKey(shown)
    const close = openLayer(() =>
      h(ActionSheet, {
        show: shown.value,
        'onUpdate:show': (show: boolean) => {
          shown.value = show
        },
        description: '选择要上传的照片',
        actions: [{ name: CAMERA }, { name: GALLERY }],
        cancelText: '取消',
        closeOnClickAction: true,
        closeOnPopstate: false,
        onSelect: ({ name }: { name?: string }) => resolve(name === CAMERA ? 'camera' : 'gallery'),
        onClosed: () => {
          close()
          resolve(undefined)
        },
      }),
    )
  })
}

/** Covers the page until the work is done, so that nothing is sent without its photos. */
export async function whileBusy(work: () => Promise<void>): Promise<void> {
  const close = openLayer(() => h(BusyLayer))
  const done = work().finally(close)
  holdDialogs(done)
  await done
}
