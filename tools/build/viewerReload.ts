import { resolve } from 'node:path'
import type { Plugin } from 'vite'

/** Reloads the page after a change in `viewer/`, its worker included: a running viewer can't change in parts. */
export function viewerReload(): Plugin {
  const sources = resolve('viewer')
  return {
    name: 'viewer-reload',
    // No page imports the worker's files.
    configureServer: ({ watcher }) => {
      watcher.add(sources)
    },
    handleHotUpdate({ file, server: { moduleGraph, ws } }) {
      if (!file.startsWith(sources)) return
      moduleGraph.invalidateAll()
      ws.send({ type: 'full-reload' })
      return []
    },
  }
}
