/** An amount as people read it: "0012000.50" is "12,000.50". Any other text stays as it is. */
export function thousands(amount: string): string {
  const [, sign, whole, rest] = /^([+-]?)0*(\d+)(\.\d+)?$/.exec(amount) ?? []
  return whole ? sign + whole.replace(/\B(?=(?:\d{3})+$)/g, ',') + (rest ?? '') : amount
}
