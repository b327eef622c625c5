import type { Plugin } from 'vite'

/** Browsers read styles in the character set of the host page. So all other signs are written by their numbers. */
export function asciiStyles(): Plugin {
  return {
    name: 'ascii-styles',
    enforce: 'post',
    generateBundle(_options, bundle) {
      for (const file of Object.values(bundle)) {
        if (file.type !== 'asset' || !file.fileName.endsWith('.css')) continue
        file.source = String(file.source).replace(/\P{ASCII}/gu, escaped)
      }
    },
  }
}

/** The space ends the number. */
const escaped = (sign: string) => `\\${sign.codePointAt(0)?.toString(16)} `
