import type { ObjectDirective } from 'vue'
import { holdReading } from './holdReading'
import { recall, remember } from './pageHistory'

/**
 * `v-keep-place="'name'"`: when somebody comes back to the page, the element is scrolled to where it was. Until then, what
 * comes or goes above leaves it there, too.
 */
export const vKeepPlace: ObjectDirective<HTMLElement, string> = {
  mounted(scroller, { value: name }) {
    // What stands there may still be on its way from the server.
    let wanted = recall<number>(name)
    const growth = new MutationObserver(goThere)
    growth.observe(scroller, { childList: true, subtree: true })
    scroller.addEventListener('pointerdown', stay, { passive: true })
    goThere()
    remember(name, () => wanted ?? scroller.scrollTop)
    holdReading(scroller)

    function goThere(): void {
      scroller.scrollTop = wanted ?? 0
      // On some screens places are fractions of a pixel.
      if (Math.abs(scroller.scrollTop - (wanted ?? 0)) < 1) stay()
    }
    function stay(): void {
      wanted = undefined
      growth.disconnect()
      scroller.removeEventListener('pointerdown', stay)
    }
  },
}
