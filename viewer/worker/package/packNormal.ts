const UNIT = 65535

/** A normal as two 16-bit numbers: its angle about z, and its height along z. Any length will do. */
export function packNormal(packed: Uint16Array, at: number, x: number, y: number, z: number): void {
  const length = Math.hypot(x, y, z) || 1
  packed[at] = x === 0 && y === 0 ? 0 : toUnit(angle(y, x) / Math.PI)
  packed[at + 1] = toUnit(z / length)
}

/** From -1..1 to 0..65535. */
function toUnit(value: number): number {
  return Math.min(Math.max((UNIT * (value + 1)) / 2, 0), UNIT)
}

/** `Math.atan2` to about four digits, the way that the file format's own tools compute it. */
function angle(y: number, x: number): number {
  const a = Math.min(Math.abs(x), Math.abs(y)) / Math.max(Math.abs(x), Math.abs(y))
  const s = a * a
  let r = ((-0.0464964749 * s + 0.15931422) * s - 0.327622764) * s * a + a
  if (Math.abs(y) > Math.abs(x)) r = 1.57079637 - r
  if (x < 0) r = 3.14159274 - r
  return y < 0 ? -r : r
}
