import { createApp, type VNode } from 'vue'

/** Shows something over the page that belongs to no place in it. Answers what takes it away again. */
export function openLayer(render: () => VNode): () => void {
  const host = document.body.appendChild(document.createElement('div'))
  const app = createApp(render)
  app.mount(host)
  return () => {
    app.unmount()
    host.remove()
  }
}
