/*
 * Tests the start of a drawing and answers the rest as a view on the same memory, or throws a
 * `LoadFailure` that names the first fault found.
 */
import { ErrorCodes } from '../../shared/errorCodes'
import { LoadFailure } from '../../shared/LoadFailure'
import { utf8ArrayToString } from '../InputStream'

export const HEADER_LENGTH = 8

/** Answers the ops behind the header: "Q2D", "01", "." and two characters that may be any. */
export function withoutHeader(bytes: Uint8Array): Uint8Array {
  const header = utf8ArrayToString(bytes.subarray(0, HEADER_LENGTH))
  const fault = faultOf(header, bytes.length)
  if (fault) throw new LoadFailure(ErrorCodes.BAD_DATA, fault)
  return bytes.subarray(HEADER_LENGTH)
}

function faultOf(header: string, length: number): string | undefined {
  const [name, version, delimiter] = [header.slice(0, 3), header.slice(3, 5), header.slice(5, 6)]
  // The length is tested along with the name: "Q2D01.0" is named correctly, but has seven bytes
  // and fails here.
  if (name !== 'Q2D' || length < HEADER_LENGTH) return `Invalid Q2D header : ${name}`
  if (version !== '01') return `Only support q2d major version 1; actual version is : ${version}`
  return delimiter === '.' ? undefined : 'Invalid version delimiter.'
}
