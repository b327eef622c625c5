import { h } from 'vue'
import { openLayer } from '../wayBack/openLayer'
import MomentPicker from './MomentPicker.vue'

/** Lets the user choose, beginning at `current` or else at now. Nothing when they change their mind. */
export function pickMoment(
  parts: 'date' | 'time' | 'both',
  current: string,
  title: string,
): Promise<string | undefined> {
  return new Promise((resolve) => {
    const close = openLayer(() =>
      h(MomentPicker, {
        parts,
        current,
        title,
        onPicked: resolve,
        onClosed: () => {
          close()
          resolve(undefined)
        },
      }),
    )
  })
}
