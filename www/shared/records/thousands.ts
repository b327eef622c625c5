/** Cuts an amount before every three digits of its whole part. Any other text stays in one piece. */
export function thousands(amount: string): string[] {
  const [whole] = /^[+-]?\d+/.exec(amount) ?? ['']
  const pieces = whole.split(/\B(?=(?:\d{3})+$)/)
  pieces[pieces.length - 1] += amount.slice(whole.length)
  return pieces
}
