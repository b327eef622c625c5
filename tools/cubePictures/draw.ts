/** These run in the browser's page, and so know nothing from outside. Both answer bytes in base64. */

/** A PNG file. */
export async function drawIcon({ size, svg }: { size: number; svg: string }): Promise<string> {
  const image = new Image()
  image.src = `data:image/svg+xml,${encodeURIComponent(svg)}`
  await image.decode()
  const canvas = Object.assign(document.createElement('canvas'), { width: size, height: size })
  canvas.getContext('2d')?.drawImage(image, 0, 0, size, size)
  return canvas.toDataURL('image/png').split(',')[1] ?? ''
}

/** Texels of four bytes: blue, green, red and alpha. Null when the machine lacks the font. */
export async function drawLabel(wanted: {
  size: number
  word: string
  font: string
}): Promise<string | null> {
  const { size, word, font } = wanted
  // By its name alone a font that is missing would silently be replaced by another.
  const face = new FontFace('label', `local("${font}")`)
  try {
    document.fonts.add(await face.load())
  } catch {
    return null
  }
  const canvas = Object.assign(document.createElement('canvas'), { width: size, height: size })
  const context = canvas.getContext('2d', { willReadFrequently: true }) as CanvasRenderingContext2D
  context.fillStyle = '#f4f6f8'
  context.fillRect(0, 0, size, size)
  context.fillStyle = '#39424c'
  context.textAlign = 'center'
  context.textBaseline = 'alphabetic'
  context.font = `${word.length === 1 ? 72 : 36}px label`
  const { width } = context.measureText(word)
  context.translate(size / 2, size / 2)
  const scale = Math.min(1, 108 / width)
  context.scale(scale, scale)
  // In the middle by what is seen of the letters, accents left aside.
  const { actualBoundingBoxAscent: above, actualBoundingBoxDescent: below } = context.measureText(
    word.length === 1 ? word : 'H',
  )
  context.fillText(word, 0, (above - below) / 2)
  document.fonts.delete(face)

  const { data } = context.getImageData(0, 0, size, size)
  let text = ''
  for (let at = 0; at < data.length; at += 4) {
    text += String.fromCharCode(data[at + 2] ?? 0, data[at + 1] ?? 0, data[at] ?? 0, data[at + 3] ?? 0)
  }
  return btoa(text)
}
