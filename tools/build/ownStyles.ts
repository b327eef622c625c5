import { resolve } from 'node:path'
import postcss, { type Rule } from 'postcss'
import { normalizePath, type Plugin } from 'vite'

/**
 * The viewer lives in other people's pages, and its classes have plain names, as "menuItem". So each of its rules is for
 * elements only that the viewer has made (`element` marks them), and counts more than `ownElements.css`, which keeps the
 * page's styles away from them.
 */
export function ownStyles(): Plugin {
  const sources = `${normalizePath(resolve('viewer'))}/`
  return {
    name: 'own-styles',
    enforce: 'pre',
    transform(code, id) {
      const [file, query = ''] = id.split('?')
      const isMeant = file.startsWith(sources) && file.endsWith('.css') && !file.endsWith('/ownElements.css')
      if (!isMeant || query.includes('raw')) return undefined
      const root = postcss.parse(code, { from: file })
      root.walkRules((rule) => {
        if (!isFrame(rule)) rule.selectors = rule.selectors.map(forOwnElements)
      })
      return { code: root.toString(), map: null }
    },
  }
}

const MARK = '[data-kelv][data-kelv]'
/** As much weight, without a condition. */
const WEIGHT = ':not([kelv]):not([kelv])'

/** What says of itself that it is the viewer's needs no mark, and what is for any element can't have one. */
export function forOwnElements(selector: string): string {
  if (selector === ':root') return selector
  const [, elements, pseudo] = /^(.*?)(::.*)?$/s.exec(selector) as unknown as [string, string, string?]
  const subject =
    elements
      .replace(/\([^()]*\)/g, '')
      .split(/[\s>+~]+/)
      .at(-1) ?? ''
  const isForAll = subject.includes('kelv-') || /^[*:]/.test(subject)
  return elements + (isForAll ? WEIGHT : MARK) + (pseudo ?? '')
}

function isFrame({ parent }: Rule): boolean {
  return parent?.type === 'atrule' && 'name' in parent && String(parent.name).endsWith('keyframes')
}
