/*
 * Opens an action sheet over the page and turns the user's choice into a promise. The sheet's
 * closing takes the layer away and settles the promise if no choice has done so.
 */
import 'vant/es/action-sheet/index.css'
import { ActionSheet } from 'vant'
import { h, ref } from 'vue'
import { boxOverPage, closeWithBackKey } from '../wayBack/layers'
import { openLayer } from '../wayBack/openLayer'

const DESCRIPTION = '选择要上传的照片'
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
        description: DESCRIPTION,
        actions: [{ name: CAMERA }, { name: GALLERY }],
        cancelText: '取消',
        closeOnClickAction: true,
        'aria-label': DESCRIPTION,
        ...boxOverPage,
        onSelect: ({ name }: { name?: string }) => resolve(name === CAMERA ? 'camera' : 'gallery'),
        onClosed: () => {
          close()
          // After a choice the promise is already settled and this changes nothing; it counts when
          // the sheet closes without one.
          resolve(undefined)
        },
      }),
    )
  })
}
