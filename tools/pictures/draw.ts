import type { Font } from './labels'

/** These run in the browser's page, and so know nothing from outside. Both answer bytes in base64. */

/** A PNG file. */
export async function drawIcon({ side, svg }: { side: number; svg: string }): Promise<string> {
  const image = new Image()
  image.src = `data:image/svg+xml,${encodeURIComponent(svg)}`
  await image.decode()
  const canvas = Object.assign(document.createElement('canvas'), { width: side, height: side })
  canvas.getContext('2d')?.drawImage(image, 0, 0, side, side)
  return canvas.toDataURL('image/png').split(',')[1] ?? ''
}

/** Texels of four bytes: blue, green, red and alpha. Null when the machine lacks the font. */
export async function drawLabel(wanted: { side: number; word: string; font: Font }): Promise<string | null> {
  const { side, word, font } = wanted
  // By its name alone a font that is missing would silently be replaced by another.
  const face = new FontFace('label', `local("${font.name}")`)
  try {
    document.fonts.add(await face.load())
  } catch {
    return null
  }
  const canvas = Object.assign(document.createElement('canvas'), { width: side, height: side })
  const context = canvas.getContext('2d', { willReadFrequently: true }) as CanvasRenderingContext2D
  context.fillStyle = '#f4f6f8'
  context.fillRect(0, 0, side, side)
  context.fillStyle = '#39424c'
  context.textAlign = 'center'
  context.font = `${font.size}px label`
  const scale = Math.min(1, 108 / context.measureText(word).width)
  const { actualBoundingBoxAscent: above, actualBoundingBoxDescent: below } = context.measureText(
    font.letter ?? word,
  )
  context.translate(side / 2, side / 2)
  context.scale(scale, scale)
  context.fillText(word, 0, (above - below) / 2)
  document.fonts.delete(face)

  const { data } = context.getImageData(0, 0, side, side)
  let text = ''
  for (let at = 0; at < data.length; at += 4) {
    text += String.fromCharCode(data[at + 2], data[at + 1], data[at], data[at + 3])
  }
  return btoa(text)
}
