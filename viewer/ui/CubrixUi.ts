import type { Viewer3D } from '../core/Viewer3D'
import { element, nameButton } from '../foundation/dom'
import { runtime } from '../foundation/runtime'
import { Cubrix } from '../navigation/cube/Cubrix'
import './cubrixUi.css'

/** What the controls need of a viewer with panels. */
export interface CubrixHost
  extends Pick<Viewer3D, 'container' | 'config' | 'engine' | 'prefs' | 'navigation' | 'gyrel'> {
  getPropertyPanel(createDefault: boolean): {
    isVisible(): boolean
    setVisible(show: boolean): void
    areDefaultPropertiesShown(): boolean
    showDefaultProperties(): void
  } | null
}

/** In the viewer's upper right corner: the orientation cube, a way home, and one to the model's properties. */
export class CubrixUi {
  cube: Cubrix | null = null
  infoButton: HTMLElement | null = null
  homeViewContainer: HTMLElement | null = null
  private cubeElement: HTMLElement | null = null
  /** Listeners of the page; they end with the controls. */
  private readonly end = new AbortController()

  constructor(readonly viewer: CubrixHost) {}

  create(): void {
    if (this.viewer.config?.wantInfoButton !== false) this.initInfoButton()
    this.initHomeButton()
    this._positionHomeButton()
  }

  initInfoButton(): void {
    if (this.viewer.container.querySelector('.infoButton')) return
    this.infoButton = element('div', 'infoButton')
    nameButton(this.infoButton, 'Model Properties')
    this.infoButton.addEventListener('click', () => {
      const panel = this.viewer.getPropertyPanel(true)
      if (!panel) return
      const shows = !panel.areDefaultPropertiesShown() || !panel.isVisible()
      if (shows) panel.showDefaultProperties()
      if (shows !== panel.isVisible()) panel.setVisible(shows)
    })
    this.viewer.container.append(this.infoButton)
  }

  initHomeButton(): void {
    if (this.viewer.container.querySelector('.homeViewWrapper')) return
    this.homeViewContainer = element('div', 'homeViewWrapper')
    nameButton(this.homeViewContainer, 'Go Home')
    this.homeViewContainer.addEventListener('click', () => this.viewer.navigation.setRequestHomeView(true))
    this.viewer.container.append(this.homeViewContainer)
    this._initHomeMenu(this.homeViewContainer)
  }

  /** Offers what the cube's own menu has, as long as there is no cube. */
  _initHomeMenu(parent: HTMLElement): void {
    const { viewer, end } = this
    const menu = element('div', 'homeViewMenu')
    const handle = element('div', 'homeViewMenuHandle')
    const isOffered = () => viewer.engine.is2d || !viewer.prefs.get('cubrix')
    const close = () => menu.classList.remove('open')
    const open = () => isOffered() && menu.classList.add('open')
    const commands: [key: string, run: () => void][] = [
      ['Set current view as Home', () => viewer.gyrel.setCurrentViewAsHome(false)],
      ['Focus and set as Home', () => viewer.gyrel.setCurrentViewAsHome(true)],
      ['Reset Home', () => viewer.gyrel.resetHome()],
    ]
    for (const [key, run] of commands) {
      const item = element('div', 'homeViewMenuItem', { key })
      item.addEventListener('click', () => {
        run()
        close()
      })
      menu.append(item)
    }
    parent.addEventListener('mouseover', () => handle.classList.toggle('offered', isOffered()))
    parent.addEventListener('mouseleave', () => handle.classList.remove('offered'))
    parent.addEventListener('contextmenu', (event) => {
      if (open()) event.preventDefault()
    })
    handle.addEventListener('click', (event) => {
      event.stopPropagation()
      open()
    })
    // A tap on the model makes no click.
    addEventListener('pointerdown', ({ target }) => !menu.contains(target as Node) && close(), {
      capture: true,
      signal: end.signal,
    })
    parent.append(handle)
    viewer.container.append(menu)
  }

  /** The user's choice is kept, unless `updatePrefs` is false. */
  displayCubrix(display: boolean, updatePrefs?: boolean): void {
    const { viewer } = this
    if (updatePrefs !== false) viewer.prefs.set('cubrix', display)
    if (display && !this.cube) {
      this.cubeElement = element('div', 'cubrix')
      viewer.container.append(this.cubeElement)
      this.cube = new Cubrix('cube', viewer.gyrel, this.cubeElement, runtime.LOCALIZATION_REL_PATH)
    }
    if (this.cubeElement) this.cubeElement.style.display = display ? 'block' : 'none'
    this._positionHomeButton()
    if (display) this.cube?.refreshCube()
  }

  /** The style sheet knows the three places: beside the cube, beside the info button, and alone. */
  _positionHomeButton(): void {
    const hasCube = this.cubeElement !== null && this.cubeElement.style.display !== 'none'
    this.homeViewContainer?.classList.toggle('besideCube', hasCube)
    this.homeViewContainer?.classList.toggle('besideInfo', !hasCube && this.infoButton !== null)
  }

  /** The buttons leave the page with the viewer's element. May run twice. */
  uninitialize(): void {
    this.end.abort()
    this.cube?.dtor()
    this.cubeElement?.remove()
    this.cube = this.cubeElement = this.infoButton = this.homeViewContainer = null
  }
}
