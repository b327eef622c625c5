/** A finger's place in CSS pixels of the window; `null` for one that is up. */
export type Finger = [x: number, y: number] | null

/** Sends a command over the browser's DevTools protocol. */
export type Send = (method: string, params: Record<string, unknown>) => Promise<unknown>

/** What the fingers do next: all places at once, a wait in milliseconds, or the phone takes the touch over. */
export type Step = Finger[] | number | 'cancel'

interface TouchPoint {
  x: number
  y: number
  id: number
}

/** Real touches, as the browser gets them from a screen. The fingers stay where the last step left them. */
export function fingersOf(send: Send): (...steps: Step[]) => Promise<void> {
  let down: TouchPoint[] = []
  const tell = async (type: string, touchPoints: TouchPoint[]) => {
    await send('Input.dispatchTouchEvent', { type, touchPoints })
  }
  const put = async (next: TouchPoint[]) => {
    const lifted = down.filter(({ id }) => next.every((point) => point.id !== id))
    const landed = next.length > down.length - lifted.length
    down = next
    if (lifted.length > 0) await tell('touchEnd', lifted)
    if (next.length > 0) await tell(landed ? 'touchStart' : 'touchMove', next)
  }
  return async (...steps) => {
    for (const step of steps) {
      if (typeof step === 'number') {
        await new Promise((done) => setTimeout(done, step))
      } else if (step === 'cancel') {
        down = []
        await tell('touchCancel', [])
      } else {
        await put(step.flatMap((at, id) => (at ? [{ x: at[0], y: at[1], id }] : [])))
      }
    }
  }
}

/** `count` places from one to the other, the last one included. */
export function stroke(from: Finger[], to: Finger[], count = 5): Finger[][] {
  return Array.from({ length: count }, (_, i) =>
    from.map((start, finger) => {
      const end = to[finger]
      const share = (i + 1) / count
      return start && end
        ? [start[0] + (end[0] - start[0]) * share, start[1] + (end[1] - start[1]) * share]
        : null
    }),
  )
}
