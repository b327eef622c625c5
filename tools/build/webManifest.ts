import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Plugin } from 'vite'
import app from '../../www/manifest.json' with { type: 'json' }
import { asTheyAre } from './asTheyAre.ts'

const MANIFEST = 'app.webmanifest'

const ICONS = [
  { src: 'icon-192.png', sizes: '192x192' },
  { src: 'icon-512.png', sizes: '512x512' },
  // Phones cut this one into the shape that all their icons have.
  { src: 'icon-maskable.png', sizes: '512x512', purpose: 'maskable' },
]
const APPLE_ICON = 'icon-apple.png'

/** Tells browsers what an installed app looks like: what the phone's own runtime reads, in their words, and the icons. */
export function webManifest(): Plugin[] {
  return [asTheyAre(...ICONS.map(({ src }) => src), APPLE_ICON), manifestFile()]
}

function manifestFile(): Plugin {
  let root = ''
  let base = ''
  return {
    name: 'web-manifest',
    apply: 'build',
    configResolved: (config) => {
      root = config.root
      base = config.base
    },
    transformIndexHtml: () => [
      { tag: 'link', attrs: { rel: 'manifest', href: base + MANIFEST }, injectTo: 'head' },
      { tag: 'link', attrs: { rel: 'apple-touch-icon', href: base + APPLE_ICON }, injectTo: 'head' },
      // Every page begins with its header, and the status bar takes that one's colour.
      { tag: 'meta', attrs: { name: 'theme-color', content: colour(root, 'paper') }, injectTo: 'head' },
    ],
    generateBundle() {
      const manifest = {
        id: app.id,
        name: app.name,
        description: app.description,
        lang: 'zh-CN',
        start_url: app.launch_path,
        display: 'standalone',
        orientation: app.screenOrientation[0],
        theme_color: colour(root, 'paper'),
        background_color: colour(root, 'ground'),
        icons: ICONS,
      }
      this.emitFile({ type: 'asset', fileName: MANIFEST, source: JSON.stringify(manifest) })
    },
  }
}

/** One of the colours that the app's style sheet names. */
function colour(root: string, name: string): string | undefined {
  const styles = readFileSync(join(root, 'shared/app.css'), 'utf8')
  return new RegExp(`--${name}: (#\\w+)`).exec(styles)?.[1]
}
