/*
 * Builds a toolbar menu with a statistics switch, a language list and a list of errors to raise,
 * and draws the statistics themselves. The rows act through callbacks, and the switch ends in
 * `show`, which makes its panel at the first showing and from then on only toggles a class. One
 * function from `hangOn` opens and closes the menu, and the handlers for click, hover and focus
 * all share it. Listeners hang on a `Belongings`, so they end together with it.
 */
import type { Belongings } from '../../core/Belongings'
import { ErrorHandler } from '../../core/ErrorHandler'
import { element } from '../../foundation/dom'
import { currentLanguage, setLanguage } from '../../foundation/i18n'
import { isTouchDevice } from '../../shared/device'
import type { ErrorCode } from '../../shared/errorCodes'
import { PROGRESS_UPDATE_EVENT } from '../../shared/eventNames'
import type { Button } from '../toolbar/Button'
import type { GuiViewer3D } from './GuiViewer3D'
import { addDivider, addOptionList, addOptionToggle } from './menuRows'
import { hangOn, makeMenu } from './settingsMenu'

const LANGUAGES = [
  ['English', 'en'],
  ['Chinese Simplified', 'zh-HANS'],
  ['Chinese Traditional', 'zh-HANT'],
  ['Japanese', 'ja'],
  ['Czech', 'cs'],
  ['Korean', 'ko'],
  ['Polish', 'pl'],
  ['Russian', 'ru'],
  ['French', 'fr'],
  ['German', 'de'],
  ['Italian', 'it'],
  ['Spanish', 'es'],
  ['Portuguese Brazil', 'pt-BR'],
  ['Turkish', 'tr'],
] as const

/** In the order of their codes, from 1 on. */
const ERRORS = [
  'UNKNOWN FAILURE',
  'BAD DATA',
  'NETWORK ERROR',
  'NETWORK ACCESS DENIED',
  'NETWORK FILE NOT FOUND',
  'NETWORK SERVER ERROR',
  'NETWORK UNHANDLED RESPONSE CODE',
  'BROWSER WEBGL NOT SUPPORTED',
  'BAD DATA NO VIEWABLE CONTENT',
]

/** Statistics, languages and errors, for whoever develops with the viewer. */
export function createDebugMenu(gui: GuiViewer3D, button: Button, own: Belongings): void {
  const menu = makeMenu('toolbar-debugToolSubmenu')
  addStatisticsRow(gui, menu)
  addDivider(menu)
  addDivider(menu)
  // A language that is not in the list gives -1, and the list then shows no choice at all.
  const language = LANGUAGES.findIndex(([, code]) => code === currentLanguage())
  const names = LANGUAGES.map(([name]) => name)
  // The list answers with a place, which leads back into LANGUAGES because `names` keeps its
  // order: Czech is at 4, which gives 'cs'.
  addOptionList(menu, 'Language', names, language, (index) => {
    void setLanguage((LANGUAGES[index] as (typeof LANGUAGES)[number])[1])
  })
  addDivider(menu)
  // Codes start at 1 and places at 0, so 'NETWORK ERROR' at place 2 is reported as 3. A new entry
  // must therefore stand at its code less one.
  addOptionList(menu, 'Error', ERRORS, 0, (index) => {
    ErrorHandler.reportError(gui.container, (index + 1) as ErrorCode, '')
  })
  openUnderPointer(button, menu, hangOn(gui, button, menu, own), own)
}

export const STATISTICS = 'Model statistics'

/**
 * No saved preference is passed, so the box starts unchecked whenever the row is made.
 */
export function addStatisticsRow(gui: GuiViewer3D, menu: Element): void {
  addOptionToggle(menu, STATISTICS, false, (isShown) => gui.statistics.show(isShown))
}

/** It stays open while something in it has the focus: an open list lies over the button. */
function openUnderPointer(
  button: Button,
  menu: HTMLElement,
  turn: (opens: boolean) => void,
  { signal }: Belongings,
): void {
  const { container } = button
  // A tap has to do both jobs here: the menu opens if it carries the hidden class and closes
  // otherwise.
  if (isTouchDevice()) {
    button.onClick = () => turn(menu.classList.contains('kelv-hidden'))
    return
  }
  // Keys click, too.
  button.onClick = () => turn(true)
  container.addEventListener('mouseenter', () => turn(true), { signal })
  // With the focus inside the menu this calls `turn(true)`, so the menu outlasts the pointer.
  container.addEventListener('mouseleave', () => turn(menu.contains(document.activeElement)), { signal })
  // `relatedTarget` is what receives the focus next. It is null when nothing does, `contains` is
  // then false, and the pointer alone decides.
  const stay = ({ relatedTarget }: FocusEvent) =>
    turn(container.contains(relatedTarget as Node | null) || container.matches(':hover'))
  container.addEventListener('focusout', stay, { signal })
}

/** How much is loaded, and how fast it is drawn. */
export class Statistics {
  private panel: HTMLElement | undefined
  private readonly rate = element('div', 'fps')

  constructor(
    private readonly gui: GuiViewer3D,
    private readonly own: Belongings,
  ) {}

  /**
   * The panel has to be made before the loop, or it would miss the class at its first showing.
   * Hiding what was never shown makes nothing.
   */
  show(isShown: boolean): void {
    if (isShown && !this.panel) this.make()
    for (const shown of [this.panel, this.rate]) shown?.classList.toggle('shown', isShown)
    // The engine keeps a callback only while the figures are visible. The rate is cut, not
    // rounded: 59.9 reads 59.
    this.gui.engine.fpsCallback = isShown
      ? (fps) => {
          this.rate.textContent = String(Math.trunc(fps))
        }
      : undefined
  }

  /**
   * Must run only once, which `show` ensures by looking at `panel`: a second run would add another
   * panel and another listener. The listener goes on while the panel is hidden, so its text is
   * current when it comes back.
   */
  private make(): void {
    this.panel = element('pre', 'statspanel')
    this.gui.container.append(this.panel, this.rate)
    this.own.listen(PROGRESS_UPDATE_EVENT, ({ message }) => {
      // The closing report has an empty one.
      if (message !== undefined) this.refresh(message)
    })
    this.refresh('')
  }

  /**
   * The figures are put in front, so the message is the last line. Without a model it is the only
   * one. A load time of 1234 ms reads 1.23 s, and a missing one 0.00 s.
   */
  private refresh(message: string): void {
    const model = this.gui.engine.model
    const lines = [`# ${message}`]
    if (model && this.panel) {
      const geometries = model.getGeometryList()
      lines.unshift(
        `Geom polys: ${geometries.geomPolyCount}`,
        `Instance polys: ${geometries.instancePolyCount}`,
        `Fragments: ${model.getFragmentList().getCount()}`,
        `Geoms: ${geometries.geoms.length}`,
        `Loading time: ${((model.loader?.loadTime ?? 0) / 1000).toFixed(2)} s`,
      )
    }
    if (this.panel) this.panel.textContent = lines.join('\n')
  }
}
