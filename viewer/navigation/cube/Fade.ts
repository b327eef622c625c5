import type { Gyrel } from '../Gyrel'

/** How far a place is outside the middle half of the cube's element: 1 at its border. */
const beyondMiddle = (share: number) => Math.max(4 * Math.abs(share - 0.5) - 1, 0)

/** Lets the cube fade while the mouse is away. Fingers never wake it. */
export class Fade {
  /** The cube is faded, and its controls are hidden. */
  isAway = false
  private opacity = 1
  private listening: AbortController | null = null

  constructor(
    private readonly cube: { readonly gyrel: Gyrel; readonly inactiveOpacity: number },
    private readonly container: HTMLElement,
  ) {}

  /** Off, the cube is always opaque. */
  use(on: boolean): void {
    this.listening?.abort()
    this.listening = null
    if (!on) {
      this.isAway = false
      this.setOpacity(1)
      return
    }
    this.listening = new AbortController()
    const { signal } = this.listening
    // Not the pointer events: those come from fingers too.
    this.container.addEventListener('mouseover', () => this.enter(), { signal })
    this.container.addEventListener('mousemove', (event) => this.follow(event), { signal })
    this.container.addEventListener('mouseout', () => this.leave(), { signal })
    this.leave()
  }

  /** An open menu is never transparent, and the class lets it lie over what stands beside the cube. */
  update(): void {
    const { cubrixMenuOpen } = this.cube.gyrel
    this.container.style.opacity = String(cubrixMenuOpen ? 1 : this.opacity)
    this.container.classList.toggle('hasMenu', cubrixMenuOpen)
  }

  leave(): void {
    if (!this.listening || this.cube.gyrel.cubrixMenuOpen) return
    this.isAway = true
    this.setOpacity(this.cube.inactiveOpacity)
    this.cube.gyrel.drawCube()
  }

  private enter(): void {
    const { gyrel } = this.cube
    if (gyrel.navApi.isActionEnabled('orbit')) {
      this.isAway = false
      this.setOpacity(1)
    }
    gyrel.drawCube()
  }

  private follow({ clientX, clientY }: MouseEvent): void {
    const { gyrel, inactiveOpacity } = this.cube
    if (!gyrel.navApi.isActionEnabled('orbit')) return
    const { left, top, width, height } = this.container.getBoundingClientRect()
    const distance = Math.hypot(
      beyondMiddle((clientX - left) / width),
      beyondMiddle((clientY - top) / height),
    )
    this.setOpacity(this.isAway ? 1 : 1 - Math.min(distance, 1) * (1 - inactiveOpacity))
  }

  private setOpacity(opacity: number): void {
    this.opacity = opacity
    this.update()
  }
}
