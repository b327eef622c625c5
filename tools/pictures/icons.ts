const PLAIN = '#dddddd'
const MARKED = '#00afff'
/** Icons stand over models of any colour. */
const OUTLINE = '#5a646e'

interface Icon {
  name: string
  /** Pixels. */
  side: number
  svg: string
}

const drawing = (side: number, content: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${side} ${side}" stroke-linejoin="round" stroke-linecap="round">${content}</svg>`

const home = (color: string) =>
  drawing(
    64,
    `<path d="M32 8 L58 32 H50 V55 H38 V40 H26 V55 H14 V32 H6 Z" fill="${color}" stroke="${OUTLINE}" stroke-width="3"/>`,
  )

const menu = (color: string) =>
  drawing(
    64,
    `<path d="M10 16 H54 M10 28 H54" fill="none" stroke="${OUTLINE}" stroke-width="9"/>
    <path d="M10 16 H54 M10 28 H54" fill="none" stroke="${color}" stroke-width="5"/>
    <path d="M18 40 H46 L32 56 Z" fill="${color}" stroke="${OUTLINE}" stroke-width="3"/>`,
  )

/** Around the cube's upper right corner at (171, 129); the heads end at (150, 50) and (250, 150). */
const arrows = (left: string, right: string) =>
  drawing(300, `${arrow(left)}<g transform="matrix(0 -1 -1 0 300 300)">${arrow(right)}</g>`)

/** The left one. The right one is its mirror image in the diagonal through the corner. */
const arrow = (color: string) => {
  const shaft = 'M222 65 A82 82 0 0 0 182 48'
  return `<path d="${shaft}" fill="none" stroke="${OUTLINE}" stroke-width="22" stroke-linecap="butt"/>
  <path d="M150 50 L186 26 L184 72 Z" fill="${color}" stroke="${OUTLINE}" stroke-width="6"/>
  <path d="${shaft}" fill="none" stroke="${color}" stroke-width="14" stroke-linecap="butt"/>`
}

/** Dark below, white above. */
const outlined = (path: string) =>
  `<g fill="none" stroke-linecap="butt"><path d="${path}" stroke="#222" stroke-width="12"/><path d="${path}" stroke="#fff" stroke-width="6"/></g>`

export const icons: Icon[] = [
  // Of the orientation cube.
  {
    name: 'CXedge1',
    side: 128,
    svg: drawing(
      128,
      `<rect x="1.5" y="1.5" width="125" height="125" fill="none" stroke="#8b96a1" stroke-width="3"/>`,
    ),
  },
  { name: 'CXhome', side: 64, svg: home(PLAIN) },
  { name: 'CXhomeS', side: 64, svg: home(MARKED) },
  { name: 'CXarrows', side: 256, svg: arrows(PLAIN, PLAIN) },
  { name: 'CXarrowsS0', side: 256, svg: arrows(MARKED, PLAIN) },
  { name: 'CXarrowsS1', side: 256, svg: arrows(PLAIN, MARKED) },
  { name: 'CXcontext', side: 64, svg: menu(PLAIN) },
  { name: 'CXcontextS', side: 64, svg: menu(MARKED) },
  // Of a cut plane that turns: a ring with a cross where the line goes through about which it does, and a slim wedge that
  // points there. Each is as large as on the screen, so that no texel is lost.
  {
    name: 'centerMarker_X',
    side: 64,
    svg: drawing(64, outlined('M32 8 A24 24 0 1 0 32.01 8 Z M15 15 L49 49 M49 15 L15 49')),
  },
  {
    name: 'cardinalPoint',
    side: 64,
    svg: drawing(64, '<path d="M14 3 H50 L32 61 Z" fill="#fff" stroke="#222" stroke-width="5"/>'),
  },
]
