import type { Plugin } from 'vite'

/** Names the viewer's script in the heads of pages, so that it comes before their own scripts ask for it. */
export function viewerAhead(rels: Record<string, 'modulepreload' | 'prefetch'>): Plugin {
  return {
    name: 'viewer-ahead',
    transformIndexHtml: {
      order: 'post',
      handler(_, { path, bundle = {} }) {
        const viewer = Object.values(bundle).find(
          (file) => file.type === 'chunk' && file.facadeModuleId?.endsWith('/viewer/index.ts'),
        )
        if (!viewer || !(path in rels)) return
        const attrs = { rel: rels[path], as: 'script', href: `/${viewer.fileName}`, crossorigin: true }
        return [{ tag: 'link', attrs, injectTo: 'head' }]
      },
    },
  }
}
