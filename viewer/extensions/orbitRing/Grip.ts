/** A drag that began on a part of the ring. */
export interface RingDrag {
  part: Element
  /** Pixels of the window. */
  x: number
  y: number
  /** Way since the last movement. The first one only takes hold. */
  dx: number
  dy: number
  isFirst: boolean
}

/**
 * A mouse or a finger that has hold of one of the parts. The tools of the viewer see nothing of it. It also ends when a
 * second finger comes, when the phone takes over, or when the button went up outside the window.
 */
export class Grip {
  private drag: RingDrag | null = null

  constructor(
    parts: Iterable<HTMLElement>,
    private readonly onPress: () => void,
    private readonly onDrag: (drag: RingDrag) => void,
    signal: AbortSignal,
  ) {
    for (const part of parts) this.watch(part, signal)
    window.addEventListener('mousemove', (event) => this.followMouse(event), { signal })
    window.addEventListener('mouseup', ({ button }) => button === 0 && this.letGo(), { signal })
    window.addEventListener('blur', () => this.letGo(), { signal })
  }

  letGo(): void {
    this.drag = null
  }

  private watch(part: HTMLElement, signal: AbortSignal): void {
    const options = { signal, passive: false }
    // Other buttons pan, and open the menu.
    part.addEventListener('mousedown', (event) => event.button === 0 && this.press(part, event), options)
    part.addEventListener('touchstart', (event) => this.press(part, event, event.touches), options)
    part.addEventListener('touchmove', (event) => this.followFinger(event), options)
    for (const end of ['touchend', 'touchcancel'] as const) {
      part.addEventListener(
        end,
        (event) => {
          keep(event)
          this.letGo()
        },
        options,
      )
    }
  }

  private press(part: Element, event: Event, fingers?: TouchList): void {
    keep(event)
    this.letGo()
    if (fingers && fingers.length > 1) return
    this.drag = { part, x: 0, y: 0, dx: 0, dy: 0, isFirst: true }
    this.onPress()
  }

  private followMouse(event: MouseEvent): void {
    if (event.buttons & 1) this.moveTo(event)
    else this.letGo()
  }

  private followFinger(event: TouchEvent): void {
    keep(event)
    const [finger, second] = event.touches
    if (second) this.letGo()
    if (finger) this.moveTo(finger)
  }

  private moveTo({ clientX: x, clientY: y }: { clientX: number; clientY: number }): void {
    const { drag } = this
    if (!drag) return
    const [dx, dy] = drag.isFirst ? [0, 0] : [x - drag.x, y - drag.y]
    Object.assign(drag, { x, y, dx, dy })
    this.onDrag(drag)
    drag.isFirst = false
  }
}

/** From the tools, and from the browser, which would select or scroll. */
function keep(event: Event): void {
  event.preventDefault()
  event.stopPropagation()
}
