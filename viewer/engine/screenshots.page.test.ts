/*
 * Fits a black square into a wide and a tall picture and decodes the PNG, to see that it has the
 * size asked for and no clear edges.
 */
import { expect, test } from 'vitest'
import { getScreenShotBuffer } from './screenshots'

test.each([
  [40, 20],
  [20, 40],
])('a square view fills a picture of %i x %i pixels', async (width, height) => {
  const canvas = Object.assign(document.createElement('canvas'), { width: 100, height: 100 })
  canvas.getContext('2d')?.fillRect(0, 0, 100, 100)
  const view = { canvas, clientWidth: 50, clientHeight: 50 }
  const image = new Image()
  image.src = await new Promise<string>((take) => getScreenShotBuffer(view, width, height, take))
  await image.decode()
  const pen = new OffscreenCanvas(width, height).getContext('2d')!
  pen.drawImage(image, 0, 0)
  expect([image.width, image.height]).toEqual([width, height])
  // Every fourth byte is alpha, and all must be opaque.
  expect(pen.getImageData(0, 0, width, height).data.every((channel, i) => i % 4 < 3 || channel === 255)).toBe(
    true,
  )
})
