/**
 * The three ways to name a place on the screen. The `space` member never exists at run time: it lets the
 * compiler refuse a point of one space where another is wanted.
 */

/** Pixels from the canvas's top left corner, y down. */
export interface CanvasPoint {
  x: number
  y: number
  readonly space?: 'canvas'
}

/** Shares of the canvas from its top left corner, 0 to 1, y down. */
export interface UnitPoint {
  x: number
  y: number
  readonly space?: 'unit'
}

/** What the camera projects to: -1 to 1 from the canvas's centre, y up. */
export interface ViewportPoint {
  x: number
  y: number
  readonly space?: 'viewport'
}

export interface CanvasSize {
  width: number
  height: number
}

/** A canvas that isn't shown counts as one pixel. */
export function canvasToUnit(point: CanvasPoint, size: CanvasSize): UnitPoint {
  return { x: point.x / (size.width || 1), y: point.y / (size.height || 1) }
}

export function unitToViewport(point: UnitPoint): ViewportPoint {
  return { x: 2 * point.x - 1, y: 1 - 2 * point.y }
}

export function viewportToUnit(point: ViewportPoint): UnitPoint {
  return { x: (point.x + 1) / 2, y: (1 - point.y) / 2 }
}
