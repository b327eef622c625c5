/** In the order of a cube map: towards +x, -x, +y, -y, +z and -z of the cube. */
export const FACES = ['RIGHT', 'LEFT', 'TOP', 'BOTTOM', 'FRONT', 'BACK'] as const

type Words = Record<(typeof FACES)[number], string>

export interface Font {
  name: string
  debianPackage: string
  /** Texels. */
  size: number
  /** The letter that stands in the middle of a face, accents left aside; else the word as a whole. */
  letter?: string
}

const eastAsian = (edition: string): Font => ({
  name: `NotoSansCJK${edition}-Bold`,
  debianPackage: 'fonts-noto-cjk',
  size: 72,
})
/** Other fonts lack Ř, Ł or Ğ. */
const latin: Font = {
  name: 'DejaVuSansCondensed-Bold',
  debianPackage: 'fonts-dejavu-extra',
  size: 36,
  letter: 'H',
}

/** The words are those for languages whose table of texts lacks them. */
export const labels = [
  { language: 'en', font: latin, words: words('FRONT BACK LEFT RIGHT TOP BOTTOM') },
  { language: 'zh-HANS', font: eastAsian('sc'), words: words('前 后 左 右 上 下') },
  { language: 'zh-HANT', font: eastAsian('tc'), words: words('前 後 左 右 上 下') },
  { language: 'ja', font: eastAsian('jp'), words: words('前 後 左 右 上 下') },
  { language: 'ko', font: eastAsian('kr'), words: words('앞 뒤 왼쪽 오른쪽 위 아래') },
  { language: 'cs', font: latin, words: words('VPŘEDU VZADU VLEVO VPRAVO NAHOŘE DOLE') },
  { language: 'de', font: latin, words: words('VORN HINTEN LINKS RECHTS OBEN UNTEN') },
  { language: 'es', font: latin, words: words('FRENTE ATRÁS IZQDA. DCHA. ARRIBA ABAJO') },
  { language: 'fr', font: latin, words: words('AVANT ARRIÈRE GAUCHE DROITE HAUT BAS') },
  { language: 'it', font: latin, words: words('FRONTE RETRO SINISTRA DESTRA SOPRA SOTTO') },
  { language: 'pl', font: latin, words: words('PRZÓD TYŁ LEWO PRAWO GÓRA DÓŁ') },
  { language: 'pt-BR', font: latin, words: words('FRENTE TRÁS ESQUERDA DIREITA TOPO BASE') },
  { language: 'ru', font: latin, words: words('СПЕРЕДИ СЗАДИ СЛЕВА СПРАВА СВЕРХУ СНИЗУ') },
  { language: 'tr', font: latin, words: words('ÖN ARKA SOL SAĞ ÜST ALT') },
]

function words(list: string): Words {
  const [FRONT, BACK, LEFT, RIGHT, TOP, BOTTOM] = list.split(' ') as [
    string,
    string,
    string,
    string,
    string,
    string,
  ]
  return { FRONT, BACK, LEFT, RIGHT, TOP, BOTTOM }
}
