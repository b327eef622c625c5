import { Belongings } from '../../core/Belongings'
import type { Viewer3D } from '../../core/Viewer3D'
import { KeyCode } from '../../shared/keyCodes'

/** The menu that is open above the toolbar. It makes way for the next one, and Escape closes it before anything else. */
export class OpenMenu {
  private readonly whileOpen: Belongings

  constructor(private readonly viewer: Viewer3D) {
    this.whileOpen = new Belongings(viewer)
  }

  /** A menu has opened, which `close` closes. */
  set(close: () => void): void {
    this.close()
    const onRelease = () => {
      this.close()
      return true
    }
    this.whileOpen.hotkeys('Kelvoran.OpenMenu', [{ keycodes: [KeyCode.ESCAPE], onRelease }])
    this.whileOpen.add(close)
    // Whoever turns to a panel wants to see all of it. In older browsers the layer below a menu ends at the viewer's edge.
    const makeWay = ({ target }: Event) => {
      const isBeside = !this.viewer.container.contains(target as Node)
      if (isBeside || (target as Element).closest('.dockingPanel')) this.close()
    }
    addEventListener('click', makeWay, { capture: true, signal: this.whileOpen.signal })
  }

  close(): void {
    this.whileOpen.release()
  }
}
