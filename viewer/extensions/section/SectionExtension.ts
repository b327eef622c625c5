import { Extension } from '../../core/Extension'
import { GEOMETRY_LOADED_EVENT, RESET_EVENT, TOOL_CHANGE_EVENT } from '../../shared/eventNames'
import { KeyCode } from '../../shared/keyCodes'
import { addToolButton, type ToolButton } from '../../ui/gui/toolButton'
import { ROOM_FOR_ANALYSIS } from '../../ui/gui/toolbar'
import { Button } from '../../ui/toolbar/Button'
import { AXES } from './Section'
import { SECTION, SectionTool } from './SectionTool'

export type SectionStyle = 'X' | 'Y' | 'Z' | 'BOX'

const CHOICES: { style: SectionStyle; id: string; tip: string; icon: string }[] = [
  { style: 'X', id: 'x', tip: 'Add X plane', icon: 'kelv-icon-plane-x' },
  { style: 'Y', id: 'y', tip: 'Add Y plane', icon: 'kelv-icon-plane-y' },
  { style: 'Z', id: 'z', tip: 'Add Z plane', icon: 'kelv-icon-plane-z' },
  { style: 'BOX', id: 'box', tip: 'Add box', icon: 'kelv-icon-box' },
]

/** Squared distance below which two directions are the same. */
const SAME = 1e-4

/** Cuts the model open with a plane or a box, for users and by script. */
export class SectionExtension extends Extension {
  readonly HOTKEYS_ID = 'Kelvoran.Section.Hotkeys'
  readonly supportedStyles = CHOICES.map(({ style }) => style)
  tool: SectionTool | null = null
  /** The latest choice. */
  sectionStyle: SectionStyle | null = null
  private readonly choices = new Map<SectionStyle, Button>()

  override load(): boolean {
    const { own, viewer } = this
    if (!viewer.toolController) return false
    this.tool = new SectionTool(viewer)
    this.sectionStyle = null
    own.tool(this.tool)
    own.add(addToolButton(viewer, this.button()))
    own.listen(GEOMETRY_LOADED_EVENT, () => this.setPictures())
    own.listen(RESET_EVENT, () => this.onReset())
    own.hotkeys(this.HOTKEYS_ID, [{ keycodes: [KeyCode.ESCAPE], onRelease: () => this.escape() }])
    return true
  }

  override unload(): boolean {
    super.unload()
    this.tool = null
    return true
  }

  isActive(): boolean {
    return this.tool?.isActive() ?? false
  }

  /** Brings the latest section back, or takes it away. Answers whether the model is now cut. */
  toggle(): boolean {
    if (this.isActive()) this.enableSectionTool(false)
    else this.setSectionStyle(this.sectionStyle ?? 'X', true)
    return this.isActive()
  }

  getSectionStyle(): SectionStyle | null {
    return this.sectionStyle
  }

  /** A new section, unless there is one of that style to be preserved. False when it can't be made now. */
  setSectionStyle(style: SectionStyle, preserveSection = false): boolean {
    const { tool } = this
    if (!tool || !this.supportedStyles.includes(style)) return false
    const wasActive = tool.isActive()
    if (!wasActive && !this.enableSectionTool(true)) return false
    const isKept = preserveSection && style === this.sectionStyle && tool.hasSection()
    if (!isKept) tool.setSection(style)
    else if (!wasActive) tool.attachControl(true)
    this.sectionStyle = style
    this.choices.get(style)?.setState(Button.State.ACTIVE)
    return true
  }

  /** Answers whether that is a change. Refused during a drag, and while there is nothing to cut. */
  enableSectionTool(enable: boolean): boolean {
    const { toolController, engine } = this.viewer
    const wasActive = this.isActive()
    if (enable && !wasActive && !engine.getVisibleBounds().isEmpty()) toolController.activateTool(SECTION)
    if (!enable && wasActive) toolController.deactivateTool(SECTION)
    return this.isActive() !== wasActive
  }

  onReset(): void {
    if (this.isActive()) this.tool?.resetSection()
  }

  /** Also true when a drag holds the tool: the key then closes nothing else. */
  private escape(): boolean {
    const wasActive = this.isActive()
    this.enableSectionTool(false)
    return wasActive
  }

  // --- Toolbar ------------------------------------------------------------------------------------------------

  private button(): ToolButton {
    return {
      id: 'toolbar-sectionTool',
      tip: 'Section analysis',
      icon: 'kelv-icon-section-analysis',
      before: 'toolbar-resetTool',
      isFirst: true,
      widerThan: ROOM_FOR_ANALYSIS,
      beside: [],
      onMade: (button) => this.prepareWhenPointedAt(button, 'X'),
      choices: CHOICES.map(({ style, id, tip, icon }) => ({
        id: `toolbar-sectionTool-${id}`,
        tip,
        icon,
        switches: {
          isOn: () => this.isActive() && this.sectionStyle === style,
          turn: (on, isAgain) => (on ? this.setSectionStyle(style, isAgain) : this.enableSectionTool(false)),
          follow: (show, own) => own.listen(TOOL_CHANGE_EVENT, show),
        },
        onMade: (button) => {
          this.choices.set(style, button)
          this.prepareWhenPointedAt(button, style)
        },
      })),
    }
  }

  private prepareWhenPointedAt({ container }: Button, style: SectionStyle): void {
    container.addEventListener('pointerenter', () => this.tool?.prepare(style))
  }

  /** The pictures show the axes as the user sees them: right, up and front. */
  private setPictures(): void {
    const { gyrel } = this.viewer
    const seen = {
      X: gyrel.getWorldRightVector(),
      Y: gyrel.getWorldUpVector(),
      Z: gyrel.getWorldFrontVector(),
    }
    for (const style of ['X', 'Y', 'Z'] as const) {
      const isSeen = (axis: 'X' | 'Y' | 'Z') => seen[style].distanceToSquared(AXES[axis]) < SAME
      const axis = (['X', 'Y', 'Z'] as const).find(isSeen) ?? style
      this.choices.get(style)?.setIcon(`kelv-icon-plane-${axis.toLowerCase()}`)
    }
  }
}
