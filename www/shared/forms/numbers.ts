/** How amounts, numbers and other texts are read, whatever way people and keyboards write them. */

/** With wide digits and signs made plain, and without what comes along unseen when a number is copied from a chat. */
const plain = (text: string) =>
  text.replace(/[\uff01-\uffef]/g, (sign) => sign.normalize('NFKC')).replace(/\p{Cf}/gu, '')

/** Keyboards put a blank behind each word that they suggest, and nobody sees the last one. */
export const withoutLastBlank = (text: string) => text.replace(/[^\S\n]+$/, '')

/** A project's number, or a login name. */
export const readNumber = (text: string) => plain(text).replace(/\s/g, '')

/** A mobile number as the servers know it: people write it in groups, and their phones with the country before it. */
export function readMobile(text: string): string {
  return readNumber(text)
    .replace(/(\d)-(?=\d)/g, '$1')
    .replace(/^(?:\+|00)86(?=1\d{10}$)/, '')
}

/** Zeros that a unit stands for. */
const UNITS = new Map([
  ['万', 4],
  ['亿', 8],
])

const AMOUNT = /^([+-]?)\s*¥?\s*(\d+|[1-9]\d{0,2}(?:,\d{3})+)(?:\.(\d+))?\s*([万亿]?)\s*元?$/

/**
 * The amount that a text names, as the server takes it: "-28,500.50" is "-28500.50" and "120万元" is "1200000". Nothing when
 * it isn't surely one. Only a whole text can be read: "28500,5" may go on as "28500,50", and "3万" as "3万5".
 */
export function readAmount(text: string): string | undefined {
  const [, sign, yuan, fraction = '', unit = ''] = AMOUNT.exec(withPlainSigns(text)) ?? []
  if (yuan === undefined) return undefined
  const zeros = UNITS.get(unit) ?? 0
  const digits = fraction.padEnd(zeros, '0')
  const whole = (yuan.replaceAll(',', '') + digits.slice(0, zeros)).replace(/^0+(?=\d)/, '')
  return sign + whole + digits.slice(zeros).replace(/^(?=\d)/, '.')
}

/** What can't be read stays as it was written. It is refused, or was there before. */
export const asAmount = (text: string) => readAmount(text) ?? text

/** Whoever corrects "-800" to "900" means "-900": it is still a spending. */
export function withSignOf(former: string, amount: string): string {
  const [sign] = /^[+-]?/.exec(withPlainSigns(former)) ?? ['']
  return /^\d/.test(amount) ? sign + amount : amount
}

/** Chinese keyboards have a full stop of their own where others have the point, and texts more than one minus. */
export function withPlainSigns(text: string): string {
  return plain(text)
    .trim()
    .replaceAll('。', '.')
    .replace(/^[\u2010-\u2015\u2212]/, '-')
}
