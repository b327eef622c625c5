import type { Plugin } from 'vite'

/** What the built scripts are full of. A browser that can't read it runs nothing of this script, and the next one tells. */
const PROBE = '(class{#a(){}}).b??=canRead=1'

const NOTICE =
  '这个浏览器太旧，打不开本应用。安卓手机请更新浏览器（或安装新版 Chrome），iPhone 请更新系统，然后再试。'

/** In place of an empty page. Any browser can read it. */
const TELL = `window.canRead||(document.getElementById("app").innerHTML='<p style="margin:0;padding:40% 24px;font-size:18px;line-height:1.6">${NOTICE}</p>')`

/** Has every page tell users of browsers older than those that the app is built for. */
export function oldBrowserNotice(): Plugin {
  return {
    name: 'old-browser-notice',
    apply: 'build',
    transformIndexHtml: () =>
      [PROBE, TELL].map((children) => ({ tag: 'script', children, injectTo: 'body' })),
  }
}
