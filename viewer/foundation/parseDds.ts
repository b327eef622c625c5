import { DDSLoader } from './three'

/** "DDS ", the first four bytes. */
const MAGIC = 0x20534444

/** The pictures of a DDS file. A server may answer with a page of text in its place. */
export function parseDds(file: ArrayBuffer): ReturnType<DDSLoader['parse']> {
  const isDds = file.byteLength > 4 && new DataView(file).getUint32(0, true) === MAGIC
  if (!isDds) throw new Error('it is no DDS file')
  return new DDSLoader().parse(file, true)
}
