import type { FieldInstance } from 'vant'
import { onMounted, onUnmounted, type Ref, watch } from 'vue'

const BROWSER_CAN = CSS.supports('field-sizing: content')

/** Keeps a long text field as high as its text, and the page where it is, which jumps when the field gets smaller. */
export function growWithText(field: Ref<FieldInstance | undefined>, text: Ref<string>): void {
  if (BROWSER_CAN) return
  const fit = () => {
    const area: HTMLTextAreaElement | null = field.value?.$el.querySelector('textarea')
    const scroller = area?.closest('main, .van-popup')
    if (!area || !scroller) return
    const place = scroller.scrollTop
    area.style.height = 'auto'
    area.style.height = `${area.scrollHeight}px`
    scroller.scrollTop = place
  }
  onMounted(() => {
    fit()
    // A turned phone breaks the lines elsewhere.
    addEventListener('resize', fit)
  })
  onUnmounted(() => removeEventListener('resize', fit))
  watch(text, fit, { flush: 'post' })
}
