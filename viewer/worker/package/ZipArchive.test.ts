/*
 * Reads a small archive held as base64, first as it is and then with one bit flipped at a time,
 * and compares what comes out with the known texts.
 */
import { expect, test } from 'vitest'
import { ZipArchive } from './ZipArchive'

/** As `zip` wrote it: b.txt is deflated, the other file stored. */
const FOREIGN =
  'UEsDBBQAAAAIAAAAIVCocY/rCgAAAMgAAAAFAAAAYi50eHQrT8zJUSgf+gQAUEsDBAoAAAAAAAAAIVCikCiPBQAAAAUAAAAHAAAA5aKZLnR4dHNo' +
  'b3J0UEsBAh4DFAAAAAgAAAAhUKhxj+sKAAAAyAAAAAUAAAAAAAAAAQAAAKSBAAAAAGIudHh0UEsBAh4DCgAAAAAAAAAhUKKQKI8FAAAABQAAAAcAAAAA' +
  'AAAAAQAAAKSBLQAAAOWimS50eHRQSwUGAAAAAAIAAgBoAAAAVwAAAAAA'

const FILES = { 'b.txt': 'wall '.repeat(40), '墙.txt': 'short' }

test('reads an archive of another program', () => {
  const archive = new ZipArchive(Buffer.from(FOREIGN, 'base64'))
  for (const [name, text] of Object.entries(FILES))
    expect(Buffer.from(archive.read(name)).toString()).toBe(text)
  expect(() => archive.read('c.txt')).toThrow('no c.txt')
})

test('a file is as it was or refused, whichever bit of the archive is flipped', () => {
  const bytes = new Uint8Array(Buffer.from(FOREIGN, 'base64'))
  const changed: number[] = []
  let refused = 0
  for (let bit = 0; bit < bytes.length * 8; bit++) {
    const damaged = bytes.slice()
    // The upper part of the number picks the byte, the lowest three bits the bit in it: 10 flips
    // bit 2 of byte 1.
    damaged[bit >> 3] ^= 1 << (bit & 7)
    for (const [name, text] of Object.entries(FILES)) {
      try {
        if (Buffer.from(new ZipArchive(damaged).read(name)).toString() !== text) changed.push(bit)
      } catch {
        refused++
      }
    }
  }
  expect(changed).toEqual([])
  // Counts reads, two per flip. Flips in fields that the reader skips, such as the time, leave
  // both files readable, so not every read is refused.
  expect(refused).toBeGreaterThan(500)
})
