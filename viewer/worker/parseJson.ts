/*
 * Decodes UTF-8 bytes and parses them as JSON, optionally reviving values.
 */
import { utf8ArrayToString } from './InputStream'

export function parseJson(bytes: Uint8Array, revive?: (key: string, value: unknown) => unknown): unknown {
  return JSON.parse(utf8ArrayToString(bytes), revive)
}
