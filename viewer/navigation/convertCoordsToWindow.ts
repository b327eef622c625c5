/** A movement in pixels as shares of the browser window, however small the viewer's frame in it is. */
export function convertCoordsToWindow(x: number, y: number): { x: number; y: number } {
  const { innerWidth, innerHeight } = readableWindow()
  return { x: x / (innerWidth || 1), y: y / (innerHeight || 1) }
}

function readableWindow(): Window {
  try {
    // A page of another origin does not tell its size.
    if (window.top?.innerWidth) return window.top
  } catch {}
  return window
}
