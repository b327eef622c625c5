/*
 * Puts the renderer's settings into a table of sliders, checkboxes and drop-down lists. Each row
 * is made by one of the add methods, which hand it to follow, and a change of the row then calls
 * the viewer or its engine. In the other direction syncUI reads the current state back into the
 * rows, when the panel is built, when it is shown and when the viewer reports a changed render
 * option. The camera event updates just the field of view.
 */
import { chooseBackground } from '../../core/chosenBackground'
import type { Preferences } from '../../core/Preferences'
import { looksOf } from '../../core/pictureLooks'
import type { Viewer3D } from '../../core/Viewer3D'
import { element } from '../../foundation/dom'
import { Color } from '../../foundation/three'
import { type BackgroundGradient, BackgroundPresets, LightPresets } from '../../materials/lightPresets'
import type { Lighting } from '../../render/LightingState'
import { CAMERA_CHANGE_EVENT, RENDER_OPTION_CHANGED_EVENT } from '../../shared/eventNames'
import { DockingPanel } from '../widgets/DockingPanel'
import { OptionCheckbox } from '../widgets/OptionCheckbox'
import { OptionDropDown } from '../widgets/OptionDropDown'
import type { OptionRow } from '../widgets/OptionRow'
import { OptionSlider } from '../widgets/OptionSlider'

/** Pixels of title and margins around the table. */
const HEIGHT_AROUND = 75
/** In the order of the renderer's numbers. */
const TONE_MAPS = ['None', 'Canon-Lum', 'Canon-RGB']
/** Degrees, of a lens of 200 mm and of 10 mm. */
const FOV = [6.88, 100] as const
/** Shown for a light that is switched off. */
const DARK = -1e-20

/**
 * The same object as BackgroundPresets and not a copy, so the "Custom" entry added below is
 * visible to other users of the presets too.
 */
const presets: Record<string, BackgroundGradient> = BackgroundPresets

/** Sets what the renderer does directly, past the user's preferences for most of it. */
export class RenderOptionsPanel extends DockingPanel {
  /**
   * Handed to the base class in the constructor's last argument. `declare` keeps this line from
   * creating a field that could overwrite it after super().
   */
  declare viewer: Viewer3D
  readonly tbody = element('tbody')
  /**
   * Uses tbody, so it has to stay below it: fields are filled in the order in which they are
   * written.
   */
  readonly table = element('table', 'tftable', {}, this.tbody)
  readonly bgSelect: OptionDropDown
  readonly celToggle: OptionCheckbox
  readonly saoToggle: OptionCheckbox
  readonly saoRadius: OptionSlider
  readonly saoIntensity: OptionSlider
  readonly groundShadowAlpha: OptionSlider
  readonly groundShadowColor: OptionCheckbox
  readonly groundReflectionAlpha: OptionSlider
  readonly groundReflectionColor: OptionCheckbox
  readonly envSelect: OptionDropDown
  readonly toneMapMethod: OptionDropDown
  readonly exposureBias: OptionSlider
  readonly whiteScale: OptionSlider
  readonly fovAngle: OptionSlider

  constructor(viewer: Viewer3D) {
    super(viewer.container, 'RenderOptionsPanel', 'Rendering Options', {}, { viewer })
    const { container } = this
    // In a low viewer it begins further up.
    const top = 'clamp(0px, 100% - 300px, 260px)'
    // With a viewer 500 pixels high, 100% - 300px puts the top at 200. At 700 it would be 400 and
    // is held at 260, and below 300 it stays at 0.
    Object.assign(container.style, { width: '320px', height: '460px', top, left: '220px' })
    container.dockRight = true
    this.createScrollContainer({ heightAdjustment: 70, marginTop: 20 }).append(this.table)

    const { engine } = viewer
    this.bgSelect = this.addChoice('Background Color', Object.keys(presets), () => {
      // Looked up by position at the time of the change. Object.keys and Object.values have the
      // same order, so the index fits both.
      const colors = Object.values(presets)[this.bgSelect.selectedIndex]
      chooseBackground(viewer, colors)
    })
    this.celToggle = this.addToggle('Cel Shaded', (on) => {
      // For host pages: no viewer starts with it.
      const prefs: Preferences = viewer.prefs
      prefs.set('celShaded', on)
      engine.toggleCelShading(on)
    })
    this.saoToggle = this.addToggle('AO Enabled', (on) => {
      // The level is set for both effects at once, so the present antialiasing is passed along to
      // keep it.
      viewer.setQualityLevel(on, looksOf(viewer).antialiasing)
    })
    this.saoRadius = this.addSlider('AO Radius', 0, 100, 1, (radius) => {
      // The picture is redrawn explicitly, since this goes to the renderer and not through the
      // viewer.
      engine.renderer().setAOOptions(radius)
      engine.redrawOverlays()
    })
    this.saoIntensity = this.addSlider('AO Intensity', 0, 3, 0.1, (intensity) => {
      // The intensity is the second argument, so the radius before it is passed as undefined.
      engine.renderer().setAOOptions(undefined, intensity)
      engine.redrawOverlays()
    })

    this.groundShadowAlpha = this.addSlider('Shadow Alpha', 0, 2, 0.1, (alpha) =>
      viewer.setGroundShadowAlpha(alpha),
    )
    this.groundShadowColor = this.addColor('Shadow Color', (color) => viewer.setGroundShadowColor(color))
    this.groundReflectionAlpha = this.addSlider('Reflection Alpha', 0, 2, 0.1, (alpha) =>
      viewer.setGroundReflectionAlpha(alpha),
    )
    this.groundReflectionColor = this.addColor('Reflection Color', (color) =>
      viewer.setGroundReflectionColor(color),
    )
    // The viewer can't be asked for these.
    this.groundShadowAlpha.setValue(1)
    // As with the shadow, this is just a starting position for the slider, and syncUI doesn't
    // touch the value later.
    this.groundReflectionAlpha.setValue(1)

    const lights = LightPresets.map(({ name }) => name)
    // The list has the order of LightPresets, so the chosen index is the number of the preset.
    this.envSelect = this.addChoice('Environment', lights, (index) => viewer.setLightPreset(index))
    this.toneMapMethod = this.addChoice('Tonemap Method', TONE_MAPS, (method) =>
      engine.setTonemapMethod(method as Lighting['toneMap']),
    )
    this.exposureBias = this.addSlider('Exposure Bias', -30, 30, 0.1, (bias) =>
      engine.setTonemapExposureBias(bias),
    )
    this.whiteScale = this.addSlider('Light Intensity', -5, 20, 0.1, (log2) => {
      if (!engine.dir_light1) return
      // The slider works in powers of two: 3 gives an intensity of 8, 0 gives 1 and -1 gives 0.5.
      // lightIntensity is the way back.
      engine.dir_light1.intensity = 2 ** log2
      engine.redraw()
    })
    // FOV is spread into the slider's minimum and maximum.
    this.fovAngle = this.addSlider('FOV-degrees', ...FOV, 1, (degrees) => viewer.setFOV(degrees))

    this.addEventListener(viewer, CAMERA_CHANGE_EVENT, () => {
      // The camera also changes when it merely moves, so the slider is set only if the angle
      // differs.
      if (this.fovAngle.value !== viewer.getFOV()) this.fovAngle.setValue(viewer.getFOV())
    })
    this.addEventListener(viewer, RENDER_OPTION_CHANGED_EVENT, () => this.syncUI())
    this.addVisibilityListener((isVisible) => {
      // The rows are brought up to date before the panel is measured.
      if (isVisible) this.syncUI()
      this.resizeToContent()
    })
    // The last step, because syncUI touches nearly every row and all of them have to exist by
    // then.
    this.syncUI()
  }

  override uninitialize(): void {
    // The base class goes first, while the viewer is still at hand.
    super.uninitialize()
    // Drops the reference to the viewer. Reflect is used because the property isn't optional, and
    // TypeScript refuses `delete` on such a one.
    Reflect.deleteProperty(this, 'viewer')
  }

  override getContentSize(): { height: number; width: number } {
    return { height: this.table.clientHeight + HEIGHT_AROUND, width: this.table.clientWidth }
  }

  /** Selects the preset with the colours of the background. "Custom" becomes what no other one is. */
  updateBgColorIndex(): void {
    const { clearColorTop, clearColorBottom } = this.viewer.engine
    // Turns parts from 0 to 1 into whole numbers up to 255, top colour first, to match the
    // presets: 0.2 becomes 51. Without rounding, small floating-point differences would prevent a
    // match.
    const colors = [...clearColorTop, ...clearColorBottom].map((part) => Math.round(part * 255))
    // Arrays are compared by identity, so both are joined into text first, like "51,51,51,0,0,0".
    const known = Object.entries(presets).find(([, preset]) => preset.join() === colors.join())
    // Each unknown background overwrites the one before. If the colours stay the same, the next
    // call finds them under "Custom".
    if (!known) presets.Custom = colors as BackgroundGradient
    this.bgSelect.setSelectedValue(known?.[0] ?? 'Custom')
  }

  /** Shows how the viewer draws now. */
  syncUI(): void {
    const { viewer } = this
    const { engine } = viewer
    const context = engine.renderer()
    const looks = looksOf(viewer)

    this.updateBgColorIndex()
    this.envSelect.setSelectedIndex(looks.lightPreset)
    this.toneMapMethod.setSelectedIndex(context.getToneMapMethod())
    this.exposureBias.setValue(context.getExposureBias())
    // Method 0 is "None" in TONE_MAPS, and the exposure slider is locked for it.
    this.exposureBias.setDisabled(context.getToneMapMethod() === 0)
    this.whiteScale.setValue(lightIntensity(engine.dir_light1?.intensity))
    this.fovAngle.setValue(viewer.getFOV())

    this.celToggle.setValue(engine.glrenderer().looks.toonShaded)
    this.saoToggle.setValue(looks.ambientShadows)
    this.saoRadius.setValue(context.getAORadius())
    this.saoIntensity.setValue(context.getAOIntensity())
    // Radius and intensity can be changed only while the ambient shadows are on.
    for (const slider of [this.saoRadius, this.saoIntensity]) slider.setDisabled(!looks.ambientShadows)

    const { ground } = engine
    for (const option of [this.groundShadowAlpha, this.groundShadowColor]) {
      // Strength and colour are locked together while the ground has no shadow. The reflection
      // below follows the same rule.
      option.setDisabled(!ground.hasShadow())
    }
    for (const option of [this.groundReflectionAlpha, this.groundReflectionColor]) {
      option.setDisabled(!ground.hasReflection())
    }
  }

  // --- Rows ---------------------------------------------------------------------------------------------------

  private addSlider(
    caption: string,
    min: number,
    max: number,
    step: number,
    apply: (value: number) => void,
  ): OptionSlider {
    const slider = new OptionSlider(caption, min, max, this.tbody)
    // The slider and the number field beside it need the same step, or one could hold values that
    // the other doesn't accept.
    slider.sliderElement.step = slider.stepperElement.step = String(step)
    return this.follow(slider, () => apply(slider.value))
  }

  private addToggle(caption: string, apply: (on: boolean) => void): OptionCheckbox {
    const toggle = new OptionCheckbox(caption, this.tbody, true)
    return this.follow(toggle, () => apply(toggle.checked))
  }

  private addColor(caption: string, apply: (color: Color) => void): OptionCheckbox {
    const picker = new OptionCheckbox(caption, this.tbody)
    // Turns the row's checkbox into a colour field, so its value is a text like "#ff0000" and
    // `checked` plays no part.
    Object.assign(picker.checkElement, { value: '#000000', type: 'color' })
    return this.follow(picker, () => apply(new Color(picker.checkElement.value)))
  }

  private addChoice(caption: string, items: string[], apply: (index: number) => void): OptionDropDown {
    const choice = new OptionDropDown(caption, this.tbody, items)
    // The index is read when the change happens, so the callback gets the new choice.
    return this.follow(choice, () => apply(choice.selectedIndex))
  }

  /**
   * Calls `apply` on each change of the row, and hands the row back so that the add methods can
   * return it in one step. The callbacks read the panel's fields only after a change, when the
   * constructor has already set them.
   */
  private follow<Row extends OptionRow>(row: Row, apply: () => void): Row {
    this.addEventListener(row, 'change', apply)
    return row
  }
}

/** As log2. */
function lightIntensity(intensity = 1): number {
  // log2 of 0 is minus infinity, which a slider can't show, so DARK takes its place. An intensity
  // of 8 gives 3, and a missing light counts as 1, which gives 0.
  return intensity === 0 ? DARK : Math.log2(intensity)
}
