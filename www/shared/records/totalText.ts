/** A sum in yuan as people read it: 1234.5 is "1,234.50". Nothing yet is "0.00". */
export function totalText(money: number | string | null | undefined): string {
  return Number(money ?? 0).toLocaleString('en-US', { minimumFractionDigits: 2, maximumFractionDigits: 2 })
}
