/** Points (1/72 inch) from the upper left corner. */
export class PdfPage {
  private readonly commands: string[] = []

  constructor(
    readonly width: number,
    readonly height: number,
  ) {}

  /** A line through points, each given by its x and its y; closed when it ends where it began. */
  line(places: number[], width = 0.5): this {
    this.commands.push(`${width} w`)
    for (let i = 0; i < places.length; i += 2) {
      // The first pair moves the pen and the later ones draw. The list needs an even count, else
      // NaN gets into the page.
      this.commands.push(`${this.at(places[i], places[i + 1])} ${i === 0 ? 'm' : 'l'}`)
    }
    this.commands.push('S')
    return this
  }

  rectangle(x: number, y: number, width: number, height: number, line = 0.5): this {
    const [right, bottom] = [x + width, y + height]
    return this.line([x, y, right, y, right, bottom, x, bottom, x, y], line)
  }

  text(x: number, y: number, size: number, text: string): this {
    // The font's encoding reads UTF-16 with the high byte first, while Node writes the low one
    // first. 楼 becomes 697c, and hex digits need no escaping.
    const code = Buffer.from(text, 'utf16le').swap16().toString('hex')
    this.commands.push(`BT /F ${size} Tf ${this.at(x, y)} Td <${code}> Tj ET`)
    return this
  }

  toString(): string {
    return this.commands.join('\n')
  }

  private at(x: number, y: number): string {
    // PDF measures y from the lower edge: on a page 842 high, 100 from the top becomes 742.00.
    return `${x.toFixed(2)} ${(this.height - y).toFixed(2)}`
  }
}

/** Every reader brings its own Chinese font for this name, so none lies in the file. */
const FONT = [
  '<< /Type /Font /Subtype /Type0 /BaseFont /STSong-Light /Encoding /UniGB-UTF16-H /DescendantFonts [4 0 R] >>',
  '<< /Type /Font /Subtype /CIDFontType0 /BaseFont /STSong-Light /DW 1000 /W [1 95 500] /FontDescriptor 5 0 R ' +
    '/CIDSystemInfo << /Registry (Adobe) /Ordering (GB1) /Supplement 4 >> >>',
  '<< /Type /FontDescriptor /FontName /STSong-Light /Flags 6 /FontBBox [-25 -254 1000 880] /ItalicAngle 0 ' +
    '/Ascent 880 /Descent -120 /CapHeight 880 /StemV 93 >>',
]
/**
 * The catalog and the page tree are objects 1 and 2 and the font takes 3 to 5, so pages begin at
 * 6. The numbers written inside FONT and in the pages rely on this order.
 */
const FIRST_PAGE = 3 + FONT.length

export function writePdf(pages: PdfPage[]): Buffer {
  // A page takes two objects, itself and its content: the second page is 8, its content 9.
  const references = pages.map((_, i) => `${FIRST_PAGE + 2 * i} 0 R`)
  const objects = [
    '<< /Type /Catalog /Pages 2 0 R >>',
    `<< /Type /Pages /Count ${pages.length} /Kids [${references.join(' ')}] >>`,
    ...FONT,
    ...pages.flatMap((page, i) => {
      const content = page.toString()
      return [
        `<< /Type /Page /Parent 2 0 R /MediaBox [0 0 ${page.width} ${page.height}] ` +
          `/Resources << /Font << /F 3 0 R >> >> /Contents ${FIRST_PAGE + 2 * i + 1} 0 R >>`,
        `<< /Length ${content.length} >>\nstream\n${content}\nendstream`,
      ]
    }),
  ]
  let file = '%PDF-1.5\n'
  const places = objects.map((object, i) => {
    // Characters can be counted as bytes because the text is plain ASCII. An entry of the table
    // must be exactly 20 bytes long, hence the padding and the space before the line break.
    const place = file.length
    file += `${i + 1} 0 obj\n${object}\nendobj\n`
    return `${String(place).padStart(10, '0')} 00000 n \n`
  })
  const table = `xref\n0 ${objects.length + 1}\n0000000000 65535 f \n${places.join('')}`
  // The table follows right after the objects, so their total length is where it starts.
  const trailer = `trailer\n<< /Size ${objects.length + 1} /Root 1 0 R >>\nstartxref\n${file.length}\n%%EOF\n`
  return Buffer.from(file + table + trailer, 'latin1')
}
