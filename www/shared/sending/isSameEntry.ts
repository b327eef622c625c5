import { readAmount } from '../forms/numbers'
import type { Fields } from '../requests/fGetData'
import type { Received } from '../requests/replies'

/**
 * Whether a row of a list shows the entry that was sent. Rows name the fields as requests do, but for capitals. A server
 * may write a value in its own way: "+1500" as 1500.00, or a time with its seconds.
 */
export function isSameEntry(sent: Fields, row: Received): boolean {
  const shown = new Map(Object.entries(row).map(([name, value]) => [name.toLowerCase(), value]))
  // A server may move photos to other addresses.
  shown.delete('images')
  return Object.entries(sent).every(
    ([name, value]) => !shown.has(name) || isSameValue(String(value ?? ''), String(shown.get(name) ?? '')),
  )
}

/** Less than the smallest coin. */
const ROUNDING = 0.01

function isSameValue(sent: string, shown: string): boolean {
  const difference = amountOf(sent) - amountOf(shown)
  if (!Number.isNaN(difference)) return Math.abs(difference) < ROUNDING
  if (/^\d{4}-\d\d-\d\d \d\d:\d\d$/.test(sent)) {
    const parts = numbersOf(shown)
    return parts.length >= 3 && numbersOf(sent).every((part, place) => part === (parts[place] ?? part))
  }
  return [sent, sent.replace(RARE, '')].map(lettersOf).includes(lettersOf(shown))
}

/** Databases may lack signs such as "👍", and put others in their place or end the text there. */
const RARE = /[\u{10000}-\u{10ffff}].*/su
const lettersOf = (text: string) => text.replace(/[^\p{L}\p{N}]/gu, '')
const numbersOf = (text: string) => (text.match(/\d+/g) ?? []).map(Number)
const amountOf = (text: string) => Number(readAmount(text) ?? Number.NaN)
