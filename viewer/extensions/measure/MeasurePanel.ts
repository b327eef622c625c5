/*
 * Shows the state of the measure tool in a docked panel and passes the user's choices back to it.
 * The constructor builds the rows once; afterwards a single refresh reads everything from the tool
 * again and rewrites texts, hides rows and fits the size. Buttons and settings change the tool
 * first and then call that refresh themselves, because setting a unit or precision redraws the
 * indicator but does not run the tool's change callback. Apart from the open or closed state of
 * deltas and settings, what is shown comes from the tool.
 */
import './measure.css'
import type { Viewer3D } from '../../core/Viewer3D'
import { element, showKey, showKeyIn } from '../../foundation/dom'
import { runtime } from '../../foundation/runtime'
import { DockingPanel, TITLE_HEIGHT, ViewerPanelMixin } from '../../ui/widgets/DockingPanel'
import { OptionCheckbox } from '../../ui/widgets/OptionCheckbox'
import { OptionDropDown } from '../../ui/widgets/OptionDropDown'
import type { OptionRow } from '../../ui/widgets/OptionRow'
import type { Axis } from './legs'
import type { MeasureTool } from './MeasureTool'
import { isFace, type Pick, SNAP_CIRCULARARC, SNAP_VERTEX, type SnapGeometry, type SnapKind } from './snaps'
import { placeOfUnit, plainText, precisionsFor, UNITS } from './units'

interface PickRow {
  /** What it is, and how large. Only the first follows the language. */
  word: HTMLElement
  /**
   * Empty for a vertex and while nothing is picked, since neither has a size.
   */
  figure: HTMLElement
}

/** Tells what has been picked and measured, and how figures are written. */
export class MeasurePanel extends DockingPanel {
  private readonly content = element('div', 'measure-panel-content')
  private readonly first: PickRow
  private readonly second: PickRow
  private readonly icon = element('span')
  private readonly result = element('span', 'measure-result')
  private readonly deltaButton: HTMLElement
  /**
   * Built once for each axis, then only hidden, shown and rewritten.
   */
  private readonly deltas: Record<Axis, { row: HTMLElement; figure: HTMLElement }>
  private readonly settings = element('div', 'measure-settings')
  private readonly unitList: OptionDropDown
  private readonly precisionList: OptionDropDown
  private readonly isolate: OptionCheckbox
  /**
   * The user's wish, kept from one measurement to the next. Whether there are deltas to show at
   * all is decided anew in updateResult.
   */
  private showsDeltas = true

  constructor(
    private readonly measureTool: MeasureTool,
    private readonly viewer: Viewer3D,
    id: string,
    title: string,
    { onCloseCallback }: { onCloseCallback?: () => void } = {},
  ) {
    super(viewer.container, id, title)
    this.container.classList.add('measurePanel')
    this.container.dockRight = true
    // The closer hands the decision to the owner: in the extension the callback switches the tool
    // off, and the change that the tool then reports hides the panel.
    this.addEventListener(this.closer, 'click', () => onCloseCallback?.())
    this.createScrollContainer({ heightAdjustment: TITLE_HEIGHT }).append(this.content)

    // Each addPick and addDelta appends its row at once, so the order of these calls is the order
    // on screen: first pick, result, deltas, second pick. Moving a call moves its row.
    this.first = this.addPick('first', () => measureTool.clearFirstPick())
    this.deltaButton = this.makeButton('measure-delta-button', 'Delta', () => {
      this.showsDeltas = !this.showsDeltas
      // The indicator's flag is the opposite one: simple means without deltas. The rows in the
      // panel follow in the refresh that makeButton runs after this handler.
      measureTool.getIndicator().setSimple(!this.showsDeltas)
    })
    this.deltaButton.textContent = '\u203a'
    const settingsButton = this.makeButton('kelv-icon-settings', 'Settings', () => {
      this.settings.hidden = !this.settings.hidden
    })
    const figures = [this.icon, this.result, this.deltaButton, settingsButton]
    this.content.append(element('div', 'measure-row', {}, ...figures))
    this.deltas = { x: this.addDelta('x'), y: this.addDelta('y'), z: this.addDelta('z') }
    this.second = this.addPick('second', () => measureTool.clearSecondPick())

    const tbody = element('tbody')
    this.settings.append(element('table', 'tftable', {}, tbody))
    this.settings.hidden = true
    // Names stand in the order of UNITS, so a place in the list is also a place in that table,
    // both when a choice is read and when placeOfUnit sets one.
    const names = UNITS.map(({ name }) => name)
    this.unitList = new OptionDropDown('Unit type', tbody, names, 0)
    // Starts without entries, because they depend on the unit; updateSettings fills them in.
    this.precisionList = new OptionDropDown('Precision', tbody)
    this.isolate = new OptionCheckbox('Isolate measurement', tbody)
    this.follow(this.unitList, 'units', (place) => {
      const { type } = UNITS[Number(place)]
      measureTool.setUnits(type)
      // The log gets the unit's type, which says more than its place in the list.
      return type
    })
    this.follow(this.precisionList, 'precision', (place) => {
      // Here the place itself is the value, as the tool keeps its precision as an index into the
      // texts for the unit.
      measureTool.setPrecision(Number(place))
      return place
    })
    this.follow(this.isolate, 'isolate', (isolates) => {
      measureTool.setIsolates(Boolean(isolates))
      return isolates
    })

    const restart = element('button', 'measure-restart', { key: 'Restart' })
    this.addEventListener(restart, 'click', () => measureTool.clearMeasurement())
    this.content.append(this.settings, restart)
    // Has to come last, as it writes to the rows and lists made above.
    this.updatePanel()
  }

  /** Brings everything in line with the tool. */
  updatePanel(): void {
    const { measureTool } = this
    // Goes first because it may lower the tool's precision, and the figures written below use that
    // precision.
    this.updateSettings()
    this.updatePick(this.first, measureTool.getFirstGeometry())
    this.updatePick(this.second, measureTool.getSecondGeometry())
    this.updateResult()
    // Goes last, since the height depends on which rows have just been hidden or shown.
    this.resizeToContent()
  }

  override getContentSize(): { height: number; width: number } {
    // The content is measured without the title bar, so its height is added.
    return { height: this.content.offsetHeight + TITLE_HEIGHT, width: this.content.offsetWidth }
  }

  // --- Bringing in line ---------------------------------------------------------------------------------------

  private updateSettings(): void {
    const { measureTool, unitList, precisionList } = this
    const unit = measureTool.getUnits()
    unitList.setSelectedIndex(placeOfUnit(unit))
    unitList.setDisabled(unit === '')
    unitList.dropdownElement.options[0].hidden = unit !== ''

    const texts = precisionsFor(unit)
    const { options } = precisionList.dropdownElement
    if (options.length !== texts.length) {
      precisionList.dropdownElement.replaceChildren(...texts.map((text) => element('option', '', { text })))
    }
    // Another unit may offer fewer precisions. With a precision of 6 and four texts, the tool is
    // set to 3, the last place. This does not run the tool's change callback, so the refresh does
    // not start itself again.
    if (measureTool.getPrecision() >= texts.length) measureTool.setPrecision(texts.length - 1)
    precisionList.setSelectedIndex(measureTool.getPrecision())
    // Isolating leaves only the measured objects visible, and the option is offered only when the
    // engine isn't showing 2D.
    this.isolate.setVisibility(!this.viewer.engine.is2d)
  }

  private updatePick(
    { word, figure }: PickRow,
    { type, geometry }: { type: SnapKind | null; geometry: Pick['geometry'] | null },
  ): void {
    // Cleared first, as two of the branches below write no figure and an old size would stay
    // behind the new word.
    figure.textContent = ''
    if (type === null) showKey(word, 'Select Object')
    else if (type === SNAP_VERTEX) showKey(word, 'Vertex')
    else {
      showKey(word, isFace(type) ? 'Face' : 'Edge')
      // The cast holds because null and vertices are ruled out above, and a vertex is the kind
      // whose geometry is a bare point.
      figure.textContent = ` ~ ${this.sizeOf(type, geometry as SnapGeometry)}`
    }
  }

  private sizeOf(type: SnapKind, shape: SnapGeometry): string {
    // A face is told by its area, an arc by its radius marked with (R), any other edge by its
    // length. An arc without a known centre or radius gives no radius text and falls through to
    // its length.
    if (isFace(type)) return this.measureTool.getFaceArea(shape)
    const radius = type === SNAP_CIRCULARARC && this.measureTool.getCircularArcRadius(shape)
    return radius ? `${radius} (R)` : this.measureTool.getEdgeLength(shape)
  }

  private updateResult(): void {
    const { measureTool, icon, result, deltaButton, deltas } = this
    const kind = measureTool.getResultKind()
    // The whole class name is replaced, so the icon of the previous kind doesn't linger.
    icon.className = `measure-icon kelv-icon-measure-${kind}`
    icon.hidden = !kind
    result.classList.toggle('measure-initial', !kind)
    if (kind === 'distance') result.textContent = `~ ${measureTool.getDistance('xyz')}`
    else if (kind === 'angle') result.textContent = `~ ${measureTool.getAngle()}`
    else result.textContent = plainText(0, measureTool.getPrecision())

    // Angles have no parts along the axes, and between two faces the parts are left out as well.
    const hasDeltas = kind === 'distance' && !measureTool.isBetweenFaces()
    deltaButton.hidden = !hasDeltas
    deltaButton.classList.toggle('rotated', this.showsDeltas)
    for (const axis of ['x', 'y', 'z'] as const) {
      const { row, figure } = deltas[axis]
      // On a sheet only X and Y can show: a distance there gives two delta rows, one in space
      // gives three.
      const isFlat = axis === 'z' && measureTool.isOnSheet()
      row.hidden = !hasDeltas || !this.showsDeltas || isFlat
      // Written even into hidden rows. Without a distance the tool answers with zero, so no old
      // figure waits to reappear.
      figure.textContent = `~ ${measureTool.getDistance(axis)}`
    }
  }

  // --- Parts --------------------------------------------------------------------------------------------------

  private addPick(name: 'first' | 'second', repick: () => void): PickRow {
    const badge = element('span', `measure-badge kelv-icon-${name}`)
    const word = element('span')
    const figure = element('span')
    const text = element('span', 'measure-pick', {}, word, figure)
    this.content.append(
      element('div', 'measure-row', {}, badge, text, this.makeButton('kelv-icon-refresh', 'Restart', repick)),
    )
    // Only the two elements that updatePick rewrites are kept; badge and button stay as they are.
    return { word, figure }
  }

  private addDelta(axis: Axis): { row: HTMLElement; figure: HTMLElement } {
    // The axis letter is plain text, while the word before it is a key to be translated.
    const letter = element('span', `measure-label-axis-${axis}`, { text: axis.toUpperCase() })
    const figure = element('span')
    const row = element('div', 'measure-delta', {}, element('span', '', { key: 'Delta' }), letter, figure)
    this.content.append(row)
    return { row, figure }
  }

  /** Whatever a button does may change what there is to show. */
  private makeButton(className: string, title: string, onClick: () => void): HTMLElement {
    const button = element('button', `measure-button ${className}`)
    showKeyIn(button, title, 'title')
    this.addEventListener(button, 'click', () => {
      // The action runs before the refresh, which would otherwise show the state from before the
      // click.
      onClick()
      this.updatePanel()
    })
    return button
  }

  /** `apply` answers what the usage log is told. */
  private follow(option: OptionRow, name: string, apply: (value: number | boolean) => unknown): void {
    this.addEventListener(option, 'change', ({ detail }) => {
      // The tool is changed first, then the panel reads it back: choosing a unit may thus also
      // change the precision list. The logger is optional, and what it records is the answer of
      // `apply`, not the raw value of the control.
      const value = apply(detail.value)
      this.updatePanel()
      runtime.logger?.log({ category: 'pref_changed', name: `measure/${name}`, value })
    })
  }
}

// Runs once when the module loads, on the class and not on an instance, so it is done before a
// panel can be made.
ViewerPanelMixin(MeasurePanel)
