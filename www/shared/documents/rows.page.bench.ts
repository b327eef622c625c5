import 'vant/es/button/index.css'
import 'vant/es/cell/index.css'
import { Button, Cell } from 'vant'
import { test } from 'vitest'
import { type Component, createApp, h } from 'vue'
import { figure } from '../../../test/figure'
import type { ProjectDocument } from '../requests/actions'
import DocumentRows from './DocumentRows.vue'

/** As many as the server sends at once. */
const documents: ProjectDocument[] = Array.from({ length: 9999 }, (_, index) => ({
  file: `http://files.example/图纸/${index}.pdf`,
  name: '王丽娟',
}))

const kitRows = {
  render: () =>
    documents.map(({ file, name }) =>
      h(Cell, { title: file, label: name }, { value: () => h(Button, { size: 'small' }, () => '下载文件') }),
    ),
}

test('plain rows of documents', async () => {
  const plain = await timeToAppear(DocumentRows, { documents })
  const kit = await timeToAppear(kitRows)
  figure('9999 documents in plain rows, relative to rows of the kit', plain / kit, 0.3)
})

/** Milliseconds until the rows have been laid out and painted, of the fastest of three runs. */
async function timeToAppear(rows: Component, props = {}): Promise<number> {
  const times: number[] = []
  for (let run = 0; run < 3; run++) {
    const host = document.body.appendChild(document.createElement('div'))
    const app = createApp(rows, props)
    const start = performance.now()
    app.mount(host)
    await new Promise(requestAnimationFrame)
    // What is queued in a frame runs once that frame has been painted.
    await new Promise((resolve) => setTimeout(resolve))
    times.push(performance.now() - start)
    app.unmount()
    host.remove()
  }
  return Math.min(...times)
}
