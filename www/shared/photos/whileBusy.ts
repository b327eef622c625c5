import { h } from 'vue'
import { holdDialogs } from '../dialogs'
import { lockPage } from '../layers'
import { openLayer } from '../openLayer'
import BusyLayer from './BusyLayer.vue'

/** Covers the page until the work is done, so that nothing is sent without its photos. */
export async function whileBusy(work: () => Promise<void>): Promise<void> {
  const close = openLayer(() => h(BusyLayer))
  const unlock = lockPage()
  const done = work().finally(() => {
    unlock()
    close()
  })
  holdDialogs(done)
  await done
}
