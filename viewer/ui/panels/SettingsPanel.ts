/*
 * Builds a docking panel whose options stand in tables, one table for each tab. A tab's list item
 * and its table belong together by id, so a lookup goes from the tab id over the index map to the
 * item and from there to the table. A tab has to be added before options can go into it; then the
 * widget makes its row in that tab's body, gets its listener and is filed under a new id. Removal
 * follows the same records back. Which tab is selected is kept in no field, but in a class on the
 * list item, which both the switching of tabs and the measuring of the panel read.
 */
import { element, markOwn } from '../../foundation/dom'
import type { EventOf } from '../../foundation/EventDispatcher'
import { DockingPanel, type PanelOptions } from '../widgets/DockingPanel'
import { OptionCheckbox } from '../widgets/OptionCheckbox'
import { OptionDropDown } from '../widgets/OptionDropDown'
import { insertRow, type OptionRow, type OptionRowOptions } from '../widgets/OptionRow'
import { OptionSlider } from '../widgets/OptionSlider'
import './settingsPanel.css'

/** Pixels of title, tabs and margins around the table. */
const HEIGHT_AROUND = 110
/**
 * Serves twice: as the smallest width when the options give none, and as the width by which the
 * panel is centred.
 */
const WIDTH = 340
const MOST_WIDTH = 800
/**
 * Less than the panel's own default of 340, so a tab that asks for nothing does not widen a
 * default panel.
 */
const TAB_WIDTH = 200

export interface SettingsPanelOptions extends PanelOptions {
  /** Smallest width of the panel, in pixels. */
  width?: number
  /** Pixels of the panel that are not its table. */
  heightAdjustment?: number
}

export interface TabOptions {
  className?: string
  /** Smallest width of the panel that the tab needs, in pixels. */
  width?: number
}

type ChangeListener = (event: EventOf<'change'>) => void

/** A row of options, or an element of the caller's own. In the panel each has its row. */
export type SettingsControl = (OptionRow | HTMLElement) & {
  /**
   * What removeControl takes out of the table. addControl sets it on an element that comes without
   * one.
   */
  sliderRow?: HTMLTableRowElement
  /**
   * Tells removeTab to which tab the control belongs.
   */
  tbody?: HTMLTableSectionElement
  /**
   * Kept on the control because removeEventListener needs the very function that was added.
   */
  changeListener?: ChangeListener
}

/** Options in tables, one for each tab. Whoever adds one gets an id to find or remove it. */
export class SettingsPanel extends DockingPanel {
  /**
   * In the order of the tabs on screen. The place of a tab here must equal its number in
   * tabIdToIndex.
   */
  readonly panelTabs: HTMLElement[] = []
  readonly tabIdToIndex = new Map<string, number>()
  readonly controls = new Map<string, SettingsControl>()
  /**
   * Only goes up, so the id of a removed control is not given to a later one.
   */
  controlIdCount = 0
  readonly tabs = element('ul')
  readonly tabContainer = element('div', 'settings-tabs', {}, this.tabs)
  readonly heightAdjustment: number
  /** The pointer is over the panel. */
  mouseOver = false

  constructor(
    parentContainer: HTMLElement,
    id: string,
    titleKey: string,
    options: SettingsPanelOptions = {},
    early?: object,
  ) {
    super(parentContainer, id, titleKey, options, early)
    const { container } = this
    // A height of 0 counts as not given, too, and becomes 110.
    this.heightAdjustment = options.heightAdjustment || HEIGHT_AROUND
    container.classList.add('settingsPanel')
    // In a parent 1000 pixels wide the left edge comes to 500 - 170 = 330 pixels.
    Object.assign(container.style, {
      top: '100px',
      left: `${parentContainer.clientWidth / 2 - WIDTH / 2}px`,
      minWidth: `${options.width || WIDTH}px`,
      maxWidth: `${MOST_WIDTH}px`,
    })
    container.append(this.tabContainer)
    this.createScrollContainer({ heightAdjustment: this.heightAdjustment })
    this.addEventListener(container, 'mouseenter', () => this.setMouseOver(true))
    this.addEventListener(container, 'mouseleave', () => this.setMouseOver(false))
  }

  override setVisible(show: boolean): void {
    // A hidden panel has no size to place it by.
    if (show) this.container.style.display = 'block'
    super.setVisible(show)
    // Later the user may have given it a height.
    if (show && !this.container.style.height) this.resizeToContent()
  }

  // --- Tabs ---------------------------------------------------------------------------------------------------

  /** False when there is a tab of that id. */
  addTab(tabId: string, titleKey: string, { className, width = TAB_WIDTH }: TabOptions = {}): boolean {
    // A second tab of this id would get the same table id and take over the entry in the index.
    if (this.hasTab(tabId)) return false
    const tab = element('li', '', {}, element('a', '', {}, element('span', '', { key: titleKey })))
    tab.id = tabId
    this.addEventListener(tab, 'click', () => this.selectTab(tabId))
    this.tabs.append(tab)

    const table = element('table', 'settings-table tftable', {}, element('tbody'))
    if (className) table.classList.add(className)
    // tableOf finds the table by this very pattern, so the two must change together.
    table.id = `${tabId}-table`
    this.scrollContainer.append(table)

    // Taken before the push, when the length is still the place of the new tab: the third tab gets
    // 2. The tab is not selected here; that needs a call of selectTab.
    this.tabIdToIndex.set(tabId, this.panelTabs.length)
    this.panelTabs.push(tab)
    const { style } = this.container
    // Only ever widens. From '340px' a tab of 200 changes nothing and one of 500 makes it '500px';
    // a width that can't be read counts as 0. Removing the tab later does not make the panel
    // narrower again.
    if (width > (Number.parseInt(style.minWidth, 10) || 0)) style.minWidth = `${width}px`
    return true
  }

  /** All that the tab holds goes with it. */
  removeTab(tabId: string): boolean {
    const index = this.tabIdToIndex.get(tabId)
    if (index === undefined) return false
    const table = this.tableOf(this.panelTabs[index])
    // Runs over a copy, as removeControl deletes from the map meanwhile.
    for (const [controlId, { tbody }] of [...this.controls]) {
      if (tbody && table?.contains(tbody)) this.removeControl(controlId)
    }
    table?.remove()
    this.panelTabs[index].remove()
    this.panelTabs.splice(index, 1)
    // The tabs behind the removed one move up, so all places are counted anew: of a, b and c
    // without b, c goes from 2 to 1. No other tab becomes selected in place of a selected one that
    // goes.
    this.tabIdToIndex.clear()
    for (const [place, { id }] of this.panelTabs.entries()) this.tabIdToIndex.set(id, place)
    return true
  }

  hasTab(tabId: string): boolean {
    return this.tabIdToIndex.has(tabId)
  }

  /** False when it is selected already. */
  selectTab(tabId: string): boolean {
    if (this.isTabSelected(tabId)) return false
    for (const tab of this.panelTabs) {
      const isSelected = tab.id === tabId
      tab.classList.toggle('tabselected', isSelected)
      // The class marks the selected tab only while the pointer is outside. While it is inside, no
      // tab carries the class, and setMouseOver puts it on the right one when the pointer leaves.
      if (!this.mouseOver) tab.classList.toggle('selectedmouseout', isSelected)
      const table = this.tableOf(tab)
      if (table) table.style.display = isSelected ? 'table' : 'none'
    }
    this.resizeToContent()
    return true
  }

  /**
   * The class that selectTab sets is the only record of the selection. An unknown id gives false.
   */
  isTabSelected(tabId: string): boolean {
    return this.tabOf(tabId)?.classList.contains('tabselected') ?? false
  }

  // --- Controls: each is answered by its id, or null when there is no such tab -----------------------------------

  addCheckbox(
    tabId: string,
    caption: string,
    initialState: boolean,
    callback: (checked: boolean) => void,
    options?: OptionRowOptions,
  ): string | null {
    const tbody = this.bodyOf(tabId)
    if (!tbody) return null
    const checkbox = new OptionCheckbox(caption, tbody, initialState, options)
    // The caller's function gets the state of the box and not the event, unlike those of sliders
    // and menus.
    return this.addOption(tabId, checkbox, () => callback(checkbox.checked))
  }

  addSlider(
    tabId: string,
    caption: string,
    min: number,
    max: number,
    initialValue: number,
    callback: ChangeListener,
    options?: OptionRowOptions,
  ): string | null {
    const tbody = this.bodyOf(tabId)
    if (!tbody) return null
    const slider = new OptionSlider(caption, min, max, tbody, options)
    // Set before addOption attaches the listener, so the first value is not reported to the caller
    // as a change.
    slider.setValue(initialValue)
    return this.addOption(tabId, slider, callback)
  }

  addDropDownMenu(
    tabId: string,
    caption: string,
    items: string[],
    initialItemIndex: number,
    callback: ChangeListener,
    options?: OptionRowOptions,
  ): string | null {
    const tbody = this.bodyOf(tabId)
    if (!tbody) return null
    // A wanted place among the rows goes to the widget itself, which makes its row; addOption
    // passes none on.
    return this.addOption(
      tabId,
      new OptionDropDown(caption, tbody, items, initialItemIndex, options),
      callback,
    )
  }

  /** An element without a row of its own gets one, with a caption on its left when one is given. */
  addControl(
    tabId: string,
    control: SettingsControl,
    { insertAtIndex, caption }: OptionRowOptions & { caption?: string } = {},
  ): string | null {
    const tbody = this.bodyOf(tabId)
    if (!tbody) return null
    // Option widgets are no HTML elements and skip this, as does an element that already knows its
    // row.
    if (!control.sliderRow && control instanceof HTMLElement) {
      const row = insertRow(tbody, insertAtIndex)
      if (caption) markOwn(row.insertCell()).append(element('div', '', { key: caption }))
      const cell = markOwn(row.insertCell())
      // Without a caption the one cell takes the room of both columns, so it lines up with the
      // rows that have two.
      if (!caption) cell.colSpan = 2
      cell.append(control)
      // Stored on the element itself, where removeControl and removeTab look for them.
      Object.assign(control, { sliderRow: row, tbody })
    }
    const controlId = `kelv_settings_control_id_${this.controlIdCount++}`
    this.controls.set(controlId, control)
    this.resizeToContent()
    return controlId
  }

  /**
   * Takes the id or the control itself, and gives false when neither is on record, as after an
   * earlier removal.
   */
  removeControl(control: string | SettingsControl): boolean {
    const found = this.find(control)
    if (!found) return false
    const [controlId, { sliderRow, changeListener }] = found
    if (changeListener) this.removeEventListener(found[1], 'change', changeListener)
    sliderRow?.remove()
    this.controls.delete(controlId)
    this.resizeToContent()
    return true
  }

  removeCheckbox(control: string | SettingsControl): boolean {
    return this.removeControl(control)
  }

  removeSlider(control: string | SettingsControl): boolean {
    return this.removeControl(control)
  }

  removeDropDownMenu(control: string | SettingsControl): boolean {
    return this.removeControl(control)
  }

  getControl(controlId: string): SettingsControl | null {
    return this.controls.get(controlId) ?? null
  }

  /** By the table that shows. */
  override getContentSize(): { height: number; width: number } {
    // Before any tab is selected the first one counts; with no tabs at all only the adjustment
    // remains.
    const shown = this.panelTabs.find((tab) => tab.classList.contains('tabselected')) ?? this.panelTabs[0]
    const height = (shown && this.tableOf(shown)?.clientHeight) ?? 0
    return { height: this.heightAdjustment + height, width: this.container.clientWidth }
  }

  /**
   * Compares each entry both by id and by identity, so one search serves both kinds of argument.
   */
  protected find(control: string | SettingsControl): [controlId: string, SettingsControl] | undefined {
    return [...this.controls].find(([controlId, one]) => controlId === control || one === control)
  }

  private addOption(tabId: string, option: OptionRow, changeListener: ChangeListener): string | null {
    // The same function is attached here and stored on the option below, so that removal can
    // detach it.
    this.addEventListener(option, 'change', changeListener)
    return this.addControl(tabId, Object.assign(option, { changeListener }))
  }

  private tabOf(tabId: string): HTMLElement | undefined {
    // An unknown id leads to the place -1, where an array holds nothing, and so to undefined.
    return this.panelTabs[this.tabIdToIndex.get(tabId) ?? -1]
  }

  /**
   * Looks only inside this panel's scroll container, so a table elsewhere in the page with the
   * same id is not taken.
   */
  private tableOf(tab: HTMLElement): HTMLTableElement | undefined {
    const tables = Array.from(this.scrollContainer.querySelectorAll('table'))
    return tables.find(({ id }) => id === `${tab.id}-table`)
  }

  /**
   * Undefined for an unknown tab, which the methods that add options turn into null.
   */
  private bodyOf(tabId: string): HTMLTableSectionElement | undefined {
    const tab = this.tabOf(tabId)
    return tab && this.tableOf(tab)?.tBodies[0]
  }

  /**
   * On entering, the class goes from all tabs; on leaving, it comes back to the selected one
   * alone.
   */
  private setMouseOver(isOver: boolean): void {
    this.mouseOver = isOver
    for (const tab of this.panelTabs) {
      tab.classList.toggle('selectedmouseout', !isOver && tab.classList.contains('tabselected'))
    }
  }
}
