import { readFileSync } from 'node:fs'

const logo = readFileSync('www/img/logo.svg', 'utf8')

/** Without round corners, and smaller: phones cut such an icon into a circle or whatever shape their icons have. */
const wholeSquare = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 72 72">
  <rect width="72" height="72" fill="#0b6e75" />
  <svg x="6" y="6" width="60" height="60" viewBox="0 0 72 72">${logo}</svg>
</svg>`

/** What stands for the app among the phone's other apps. `side` in pixels. */
export const appIcons = [
  { file: 'www/icon-192.png', side: 192, svg: logo },
  { file: 'www/icon-512.png', side: 512, svg: logo },
  { file: 'www/icon-maskable.png', side: 512, svg: wholeSquare },
  { file: 'www/icon-apple.png', side: 180, svg: wholeSquare },
]
