import { deflateSync } from 'node:zlib'
import { crc32 } from '../../viewer/worker/package/crc32'

/** A PNG file of red, green and blue bytes, row by row. */
export function writePng(width: number, height: number, pixels: Uint8Array): Uint8Array {
  const header = Buffer.alloc(13)
  header.writeUInt32BE(width, 0)
  header.writeUInt32BE(height, 4)
  header.set([8, 2], 8)

  // Each row begins with the number of its filter: 1 keeps differences to the pixel on the left.
  const rows = new Uint8Array((width * 3 + 1) * height)
  for (let y = 0, to = 0, from = 0; y < height; y++) {
    rows[to++] = 1
    for (let x = 0; x < width * 3; x++, from++) rows[to++] = pixels[from] - (x < 3 ? 0 : pixels[from - 3])
  }
  const chunks = [chunk('IHDR', header), chunk('IDAT', deflateSync(rows)), chunk('IEND', Buffer.alloc(0))]
  return Buffer.concat([Buffer.from('\x89PNG\r\n\x1a\n', 'latin1'), ...chunks])
}

function chunk(name: string, data: Uint8Array): Buffer {
  const body = Buffer.concat([Buffer.from(name), data])
  const [length, check] = [Buffer.alloc(4), Buffer.alloc(4)]
  length.writeUInt32BE(data.length)
  check.writeUInt32BE(crc32(body))
  return Buffer.concat([length, body, check])
}
