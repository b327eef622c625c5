/** Pixels of a photo: all that a phone's screen shows, and a print 16 cm wide. A long screenshot can still be read. */
const MOST = 1920 * 1440

/** Always makes a JPEG, the only kind that a canvas can shrink, and lets the name say so. */
export async function compress(photo: File, quality: number, name: string): Promise<File> {
  const bitmap = await createImageBitmap(photo)
  const scale = Math.min(1, Math.sqrt(MOST / (bitmap.width * bitmap.height)))
  const canvas = Object.assign(document.createElement('canvas'), {
    width: Math.round(bitmap.width * scale),
    height: Math.round(bitmap.height * scale),
  })
  const context = canvas.getContext('2d', { alpha: false })
  if (context) {
    context.fillStyle = 'white'
    context.fillRect(0, 0, canvas.width, canvas.height)
    context.imageSmoothingQuality = 'high'
    context.drawImage(bitmap, 0, 0, canvas.width, canvas.height)
  }
  bitmap.close()
  const blob = await new Promise<Blob | null>((resolve) =>
    canvas.toBlob(resolve, 'image/jpeg', quality / 100),
  )
  if (!context || !blob) throw new Error('This browser cannot compress the photo.')
  return new File([blob], name.replace(/(\.[^.]*)?$/, '.jpg'), { type: 'image/jpeg' })
}
