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
