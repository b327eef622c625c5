import type { DockingPanel } from './DockingPanel'

/** Pixels from an edge at which a panel jumps to it. */
const SNAP = 5

export interface PanelDrag {
  end(): void
}

interface Size {
  width: number
  height: number
}

/** Lets a panel follow the mouse or the finger that has gone down in this event, until it goes up. */
export function dragPanel(panel: DockingPanel, press: MouseEvent | TouchEvent): PanelDrag {
  const { container } = panel
  const from = pointerOf(press)
  const startX = container.offsetLeft
  const startY = container.offsetTop
  let last = from
  let x = startX
  let y = startY
  const listening = new AbortController()
  // A finger's press is left to the browser, which makes a click of it when the finger doesn't move.
  if (press instanceof MouseEvent) press.preventDefault()

  function move(event: MouseEvent | TouchEvent): void {
    // The button went up in another window or in a menu.
    if (event instanceof MouseEvent && event.buttons === 0) {
      release(event)
      return
    }
    event.preventDefault()
    const pointer = pointerOf(event)
    // Browsers also report a mouse that rests.
    if (pointer.x === last.x && pointer.y === last.y) return
    last = pointer
    const bounds = panel.getContainerBoundingRect()
    const size = panelSize(panel)
    const placed = placePanel(startX + pointer.x - from.x, startY + pointer.y - from.y, size, bounds)
    x = placed.x
    y = placed.y
    container.dockRight = placed.dockRight
    container.dockBottom = placed.dockBottom
    container.isAside = false
    container.style.left = `${x}px`
    container.style.top = `${y}px`
    container.style.maxWidth = `${bounds.width - x}px`
    container.style.maxHeight = `${bounds.height - y}px`
    panel.onMove(event, x, y)
  }

  function release(event: MouseEvent | TouchEvent): void {
    listening.abort()
    panel.onEndMove(event, x, y)
  }

  const { signal } = listening
  for (const type of ['mousemove', 'touchmove'] as const) {
    addEventListener(type, move, { signal, passive: false })
  }
  for (const type of ['mouseup', 'touchend', 'touchcancel'] as const) {
    addEventListener(type, release, { signal })
  }
  panel.onStartMove(press, startX, startY)
  return { end: () => listening.abort() }
}

/** Where a panel comes to stand, in pixels in its bounds. One that is wider than these keeps to the right. */
function placePanel(x: number, y: number, size: Size, bounds: Size) {
  const dockRight = bounds.width - SNAP < (x < SNAP ? 0 : x) + size.width
  const dockBottom = bounds.height - SNAP < (y < SNAP ? 0 : y) + size.height
  return {
    x: dockRight ? bounds.width - size.width : x < SNAP ? 0 : x,
    y: dockBottom ? bounds.height - size.height : y < SNAP ? 0 : y,
    dockRight,
    dockBottom,
  }
}

/** Brings the style's size within its limits and answers it, or the size on the page where the style has none. */
function panelSize({ container, kMinWdth, kMinHeight }: DockingPanel): Size {
  const { style } = container
  const pixels = (length: string) => Number.parseInt(length, 10)
  const within = (length: string, most: string, least: number) => {
    const size = Math.min(pixels(length), pixels(most) || Number.POSITIVE_INFINITY)
    return length && `${Math.max(least, size)}px`
  }
  style.width = within(style.width, style.maxWidth, pixels(style.minWidth) || kMinWdth)
  style.height = within(style.height, style.maxHeight, pixels(style.minHeight) || kMinHeight)
  return {
    width: pixels(style.width) || container.offsetWidth,
    height: pixels(style.height) || container.offsetHeight,
  }
}

function pointerOf(event: MouseEvent | TouchEvent): { x: number; y: number } {
  const { clientX, clientY } = event instanceof MouseEvent ? event : (event.touches[0] as Touch)
  return { x: clientX, y: clientY }
}
