import { canvasToUnit, unitToViewport } from '../shared/screenSpaces'
import type { CanvasPosition } from './ToolInterface'

/**
 * Notes on an event where a point of the window lies on the canvas. The canvas is measured each time, since the page
 * around it may have scrolled.
 */
export function locate<E extends object>(
  event: E,
  { x, y }: { x: number; y: number },
  canvas: Element,
): E & CanvasPosition {
  const area = canvas.getBoundingClientRect()
  const canvasX = x - area.left
  const canvasY = y - area.top
  const normalized = unitToViewport(canvasToUnit({ x: canvasX, y: canvasY }, area))
  return Object.assign(event, {
    canvasX,
    canvasY,
    normalizedX: normalized.x,
    normalizedY: normalized.y,
  })
}
