/**
 * Computes a CRC-32 byte by byte, from a table worked out once at load.
 */
const table = Uint32Array.from({ length: 256 }, (_, byte) => {
  let rest = byte
  for (let bit = 0; bit < 8; bit++) rest = rest & 1 ? 0xedb88320 ^ (rest >>> 1) : rest >>> 1
  return rest
})

/** The checksum of zip archives. */
export function crc32(bytes: Uint8Array): number {
  let rest = -1
  for (let i = 0; i < bytes.length; i++) rest = table[(rest ^ bytes[i]) & 0xff] ^ (rest >>> 8)
  // Made unsigned, since ~ alone can give a negative number.
  return ~rest >>> 0
}
