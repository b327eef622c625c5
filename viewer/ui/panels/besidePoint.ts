type Box = Pick<DOMRect, 'left' | 'top' | 'width' | 'height'>
interface Point {
  x: number
  y: number
}

export function covers(panel: Box, { x, y }: Point): boolean {
  const { left, top, width, height } = panel
  return left <= x && x < left + width && top <= y && y < top + height
}

/**
 * Where a panel that covers a point goes to show it: one edge comes to stand at the point, beside it rather than above
 * or below. All in pixels of the page, but the answer counts from the canvas's corner. None where there is no room.
 */
export function besidePoint(
  panel: Box,
  { x, y }: Point,
  canvas: Box,
): { left: number } | { top: number } | null {
  const { left, width, height } = panel
  const fitsRight = x + width < canvas.left + canvas.width
  const fitsLeft = canvas.left <= x - width
  if (fitsRight && (x < left + width / 2 || !fitsLeft)) return { left: Math.round(x - canvas.left) }
  if (fitsLeft) return { left: Math.round(x - canvas.left - width) }
  if (y + height < canvas.top + canvas.height) return { top: Math.round(y - canvas.top) }
  if (canvas.top <= y - height) return { top: Math.round(y - canvas.top - height) }
  return null
}
