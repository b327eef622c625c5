/** Seconds as "0:05.50", or "1:02:05.00" from one hour on. */
export function convertSecsToHMS(time: number): string {
  // Rounding comes before the split into units: 59.999 becomes 6000 hundredths and so 1:00.00,
  // where rounding the seconds last would give 0:60.00.
  const hundredths = Math.round(Math.abs(time) * 100)
  const hours = Math.floor(hundredths / 360_000)
  const minutes = Math.floor(hundredths / 6000) % 60
  const seconds = ((hundredths % 6000) / 100).toFixed(2).padStart(5, '0')
  const start = hours > 0 ? `${hours}:${String(minutes).padStart(2, '0')}` : minutes
  return `${time < 0 ? '-' : ''}${start}:${seconds}`
}
