/*
 * Decodes a base64 text, inflates it, parses the result as JSON and posts that with the request's
 * cbId and index, so that the asker can match it.
 */
import { inflate } from 'pako'
import type { DecompressDeltaRequest } from '../shared/protocol'
import type { WorkerSide } from './WorkerSide'

export async function doDecompressDelta(
  { cbId, index, delta }: DecompressDeltaRequest,
  side: WorkerSide,
): Promise<void> {
  const compressed = Uint8Array.from(atob(delta), (character) => character.charCodeAt(0))
  // One character per byte: these texts are not UTF-8.
  const text = Array.from(inflate(compressed), (byte) => String.fromCharCode(byte)).join('')
  side.post({ cbId, index, res: JSON.parse(text) })
}
