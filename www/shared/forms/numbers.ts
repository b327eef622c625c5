/** How amounts and numbers are read, whatever way people and keyboards write them. */

/** With wide digits and signs made plain, and without what comes along unseen when a number is copied from a chat. */
const plain = (text: string) => text.normalize('NFKC').replace(/[\s\p{Cf}]/gu, '')

/** A project's number, or a login name. */
export const readNumber = plain

/** A mobile number as the servers know it: people write it in groups, and their phones with the country before it. */
export function readMobile(text: string): string {
  return plain(text)
    .replace(/(\d)-(?=\d)/g, '$1')
    .replace(/^(?:\+|00)86(?=1\d{10}$)/, '')
}

/** Zeros that a unit stands for. */
const UNITS = new Map([
  ['万', 4],
  ['亿', 8],
])

/**
 * The amount that a text names, as the server takes it: "-28,500.50" is "-28500.50" and "120万元" is "1200000". Nothing when
 * it isn't surely one.
 */
export function readAmount(text: string): string | undefined {
  const [, sign, yuan, fraction = '', unit = ''] =
    /^([+-]?)¥?(\d+|\d{1,3}(?:,\d{3})+)(?:\.(\d+))?([万亿]?)元?$/.exec(withPlainSigns(text)) ?? []
  if (yuan === undefined) return undefined
  const zeros = UNITS.get(unit) ?? 0
  const digits = fraction.padEnd(zeros, '0')
  const whole = (yuan.replaceAll(',', '') + digits.slice(0, zeros)).replace(/^0+(?=\d)/, '')
  return sign + whole + digits.slice(zeros).replace(/^(?=\d)/, '.')
}

/** What stays of an amount that is being typed: keys that were hit by mistake don't, what changes its meaning does. */
export function typedAmount(text: string): string {
  return (
    readAmount(text) ??
    withPlainSigns(text)
      .match(/^[+-]|[\d.\p{Script=Han}]/gu)
      ?.join('') ??
    ''
  )
}

/** Chinese keyboards have a full stop of their own where others have the point, and texts more than one minus. */
function withPlainSigns(text: string): string {
  return plain(text)
    .replaceAll('。', '.')
    .replace(/^[\u2010-\u2015\u2212]/, '-')
}
