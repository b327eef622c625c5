import type { HtmlTagDescriptor, Plugin } from 'vite'

const MODEL_PAGE = '/Model/index.html'
const MODEL_LIST = '/view/tab-webview-subpage-modellist.html'
const VIEWER = '/viewer/index.ts'

/**
 * Lets the browser fetch the viewer before a script asks for it: the model page at once, and the list that leads there
 * when it has nothing else to do.
 */
export function viewerAhead(): Plugin {
  let base = ''
  const link = (rel: string, file: string): HtmlTagDescriptor => ({
    tag: 'link',
    attrs: { rel, crossorigin: true, href: base + file },
    injectTo: 'head',
  })
  return {
    name: 'viewer-ahead',
    configResolved: (config) => {
      base = config.base
    },
    transformIndexHtml: {
      order: 'post',
      handler(_, { path, bundle = {} }) {
        const filesOf = (module: string) => {
          const chunk = Object.values(bundle).find(
            (file) => file.type === 'chunk' && file.facadeModuleId?.endsWith(module),
          )
          return chunk?.type === 'chunk' ? [chunk.fileName, ...(chunk.viteMetadata?.importedCss ?? [])] : []
        }
        if (path === MODEL_LIST) {
          return [MODEL_PAGE, VIEWER].flatMap(filesOf).map((file) => link('prefetch', file))
        }
        if (path === MODEL_PAGE) {
          return filesOf(VIEWER).map((file) =>
            link(file.endsWith('.css') ? 'stylesheet' : 'modulepreload', file),
          )
        }
      },
    },
  }
}
