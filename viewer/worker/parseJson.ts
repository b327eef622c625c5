import { utf8ArrayToString } from './InputStream'

export function parseJson(bytes: Uint8Array): unknown {
  return JSON.parse(utf8ArrayToString(bytes))
}
