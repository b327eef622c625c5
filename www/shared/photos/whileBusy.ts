import { h, ref } from 'vue'
import { holdDialogs } from '../dialogs/dialogs'
import { lockPage } from '../wayBack/layers'
import { openLayer } from '../wayBack/openLayer'
import BusyLayer from './BusyLayer.vue'
import type { Tell } from './upload'

/** Covers the page until the work is done, so that nothing is sent without its photos. It shows how far that is. */
export function whileBusy<Result>(work: (tell: Tell) => Promise<Result>): Promise<Result> {
  const part = ref(0)
  const close = openLayer(() => h(BusyLayer, { part: part.value }))
  const unlock = lockPage()
  const done = work((told) => {
    part.value = told
  }).finally(() => {
    unlock()
    close()
  })
  holdDialogs(done)
  return done
}
