import { callPage } from '../foundation/callPage'
import { stderr } from '../foundation/stderr'
import type { Vector3 } from '../foundation/three'
import type { Gyrel } from '../navigation/Gyrel'
import { isMac } from '../shared/device'
import { TOOL_CHANGE_EVENT } from '../shared/eventNames'
import { ButtonMapping } from './buttons'
import { DEFAULT_TOOL } from './DefaultHandler'
import type { ToolEngine, ToolViewer } from './host'
import { keyCodeOf } from './keys'
import { PageInput } from './PageInput'
import type { InputOperation, Tool, ToolGestureEvent, ToolMouseEvent } from './ToolInterface'
import { offer, ToolStack } from './ToolStack'
import type { ViewingUtilities } from './ViewingUtilities'

/** Milliseconds for which the view still counts as moving after its last change. */
const MOVING_HOLD = 150

/**
 * Knows all tools by name, keeps the active ones on a stack, and offers them each input from the top down. What none
 * of them takes goes to the default tool.
 */
export class ToolController {
  readonly domElement: HTMLElement
  readonly selector: ToolEngine['selector']
  /** Whether the last update found the camera changed. */
  cameraUpdated = false
  /** Nothing moved in the last update, and the view still counts as moving. */
  isHeld = false
  /** Latest click or tap, in client pixels of the page. */
  lastClickX = -1
  lastClickY = -1
  scrollInputEnabled = true

  private readonly tools = new Map<string, Tool>()
  private readonly stack = new ToolStack()
  /** Whose drags last. Whoever doesn't say who he is counts as the controller itself. */
  private readonly lockers = new Set<object>()
  private cursor = ''
  private movingUntil = 0
  private readonly buttons = new ButtonMapping()
  private readonly onMac = isMac()
  private readonly input: PageInput

  constructor(
    private readonly engine: ToolEngine,
    private readonly viewer: ToolViewer,
    readonly gyrel: Gyrel,
    private readonly utilities: ViewingUtilities,
    defaultTool: Tool,
  ) {
    this.domElement = viewer.canvasWrap
    this.selector = engine.selector
    this.setDefaultTool(defaultTool)
    this.input = new PageInput(viewer, this)
  }

  /** Lets go of page and tools. Nothing calls the controller after it. */
  uninitialize(): void {
    this.input.dispose()
    const own = new Set([...this.tools.values()].filter(({ controller }) => controller === this))
    for (const tool of own) release(tool)
    this.tools.clear()
    this.stack.clear()
  }

  // --- Registry ---------------------------------------------------------------------------------------------

  /** False for a tool without a name of its own. A name that is taken passes to the new tool. */
  registerTool(tool: Tool): boolean {
    const names = tool.getNames()
    if (!names?.length) {
      console.log('Cannot register tool with no name.')
      return false
    }
    const own = names.filter((name) => name !== DEFAULT_TOOL)
    for (const name of own) this.tools.set(name, tool)
    tool.utilities = this.utilities
    tool.controller = this
    tool.register?.()
    return own.length > 0
  }

  deregisterTool(tool: Tool): boolean {
    const names = tool.getNames()
    if (!names?.length) return false
    // Some may have passed to another tool.
    const own = names.filter((name) => name !== DEFAULT_TOOL && this.tools.get(name) === tool)
    this.setIsLocked(false, tool)
    if (own.includes(tool.getName())) this.deactivateTool(tool.getName())
    for (const name of own) this.tools.delete(name)
    this.stack.removeTool(tool)
    release(tool)
    return true
  }

  getTool(name: string): Tool | undefined {
    return this.tools.get(name)
  }

  getToolNames(): string[] {
    return [...this.tools.keys()]
  }

  setDefaultTool(tool: Tool): boolean {
    const before = this.getDefaultTool()
    if (!tool || tool === before) return false
    this.tools.set(DEFAULT_TOOL, tool)
    before?.deactivate(DEFAULT_TOOL)
    tool.activate(DEFAULT_TOOL)
    return true
  }

  getDefaultTool(): Tool | undefined {
    return this.tools.get(DEFAULT_TOOL)
  }

  // --- Stack ------------------------------------------------------------------------------------------------

  /** Refused while locked. */
  activateTool(name: string): boolean {
    if (this.getIsLocked()) return false
    const tool = this.tools.get(name)
    if (!tool) {
      stderr(`activateTool not found: ${name}`)
      return false
    }
    this.stack.push(tool, name, this.viewer)
    this.viewer.fireEvent({ type: TOOL_CHANGE_EVENT, toolName: name, tool, active: true })
    this.engine.log({ category: 'tool_changed', name })
    return true
  }

  /** Takes the topmost entry of that name off. Refused while locked. */
  deactivateTool(name: string): boolean {
    if (this.getIsLocked()) return false
    const tool = this.stack.remove(name)
    if (!tool) {
      stderr(`deactivateTool not found: ${name}`)
      return false
    }
    this.viewer.fireEvent({ type: TOOL_CHANGE_EVENT, toolName: name, tool, active: false })
    return true
  }

  /** Whether it is on the stack, at whatever height. */
  isToolActive(name: string): boolean {
    return this.stack.has(name)
  }

  getActiveToolName(): string {
    return this.stack.top?.name ?? DEFAULT_TOOL
  }

  getActiveTool(): Tool | undefined {
    return this.stack.top?.tool ?? this.getDefaultTool()
  }

  /** Locked while anybody's drag lasts, so that his tool stays. Without a tool, false ends all. Answers the state before. */
  setIsLocked(state: boolean, tool?: object): boolean {
    const before = this.getIsLocked()
    if (state) this.lockers.add(tool ?? this)
    else if (tool) this.lockers.delete(tool)
    else this.lockers.clear()
    return before
  }

  getIsLocked(): boolean {
    return this.lockers.size > 0
  }

  // --- Frame ------------------------------------------------------------------------------------------------

  /** Once a frame. True while the view moves, and shortly after. */
  update(time: number): boolean {
    this.applyCursor()
    let moving = this.utilities.update()
    this.stack.forEach((tool) => {
      callPage(() => {
        if (tool.update?.(time)) moving = true
      })
    })
    const { navigation } = this.viewer
    this.cameraUpdated = Boolean(navigation.getCamera()?.dirty)
    const now = performance.now()
    this.isHeld = !this.cameraUpdated && !moving && now < this.movingUntil
    if (!this.cameraUpdated && !moving) return this.isHeld
    navigation.updateCamera()
    this.movingUntil = now + MOVING_HOLD
    return true
  }

  handleResize(): void {
    this.viewer.navigation.setScreenViewport(this.viewer.container.getBoundingClientRect())
    this.stack.forEach((tool) => {
      tool.handleResize?.()
    })
  }

  /** "Home" returns to the view on the screen. */
  recordHomeView(): void {
    const camera = this.viewer.navigation.getCamera()
    if (!camera) return
    this.gyrel.sync(camera)
    this.gyrel.setHomeViewFrom(camera)
  }

  /** What was recorded is now seen from elsewhere. */
  moveHomeView(position: Vector3, target: Vector3): void {
    this.gyrel.moveHomeView(position, target)
  }

  /** The camera has been put somewhere at once: it is on its way to no other view any more. */
  endTransition(): void {
    this.viewer.navigation.setRequestTransition(false)
    if (this.viewer.navigation.getTransitionActive()) this.gyrel.endTransition()
  }

  private applyCursor(): void {
    let wish: string | null | undefined
    this.stack.some((tool) => {
      wish = tool.getCursor?.()
      return Boolean(wish)
    })
    const cursor = wish || 'auto'
    if (cursor === this.cursor) return
    this.cursor = cursor
    this.viewer.canvas.style.cursor = cursor
  }

  /** These three stay for callers of an older interface. */
  set2DMode(_state: boolean): void {}
  setGyrel(_gyrel: Gyrel): void {}
  syncCamera(): void {}

  // --- Input ------------------------------------------------------------------------------------------------

  /** Offers one call to the tools. True when one of them took it. */
  distributeEvent<Name extends InputOperation>(
    operation: Name,
    ...given: Parameters<Required<Tool>[Name]>
  ): boolean {
    const ask = (tool: Tool | undefined) => offer(tool, operation, given)
    return this.stack.some(ask) || ask(this.getDefaultTool())
  }

  handleSingleClick(event: ToolMouseEvent): void {
    this.noteClick(event.clientX, event.clientY)
    consume(event, this.distributeEvent('handleSingleClick', event, this.applyButtonMappings(event)))
  }

  handleDoubleClick(event: ToolMouseEvent): void {
    consume(event, this.distributeEvent('handleDoubleClick', event, this.applyButtonMappings(event)))
  }

  handleSingleTap(event: ToolGestureEvent): void {
    this.noteClick(event.center.x, event.center.y)
    if (this.distributeEvent('handleSingleTap', event)) event.preventDefault()
  }

  handleDoubleTap(event: ToolGestureEvent): void {
    this.noteClick(event.center.x, event.center.y)
    if (this.distributeEvent('handleDoubleTap', event)) event.preventDefault()
  }

  handleWheelInput(delta: number, event: WheelEvent): void {
    consume(event, this.distributeEvent('handleWheelInput', delta, event))
  }

  handleKeyDown(event: KeyboardEvent): void {
    const code = this.applyKeyMappings(event)
    if (code) consume(event, this.distributeEvent('handleKeyDown', event, code))
  }

  handleKeyUp(event: KeyboardEvent): void {
    const code = this.applyKeyMappings(event)
    if (code) consume(event, this.distributeEvent('handleKeyUp', event, code))
  }

  handleButtonDown(event: ToolMouseEvent, button: number): void {
    consume(event, this.distributeEvent('handleButtonDown', event, button))
  }

  handleButtonUp(event: ToolMouseEvent, button: number): void {
    consume(event, this.distributeEvent('handleButtonUp', event, button))
  }

  handleMouseMove(event: ToolMouseEvent): void {
    consume(event, this.distributeEvent('handleMouseMove', event))
  }

  handleBlur(event: Event): void {
    consume(event, this.distributeEvent('handleBlur', event))
  }

  applyButtonMappings(event: MouseEvent): number {
    return this.buttons.buttonOf(event, this.viewer.navigation.getUseLeftHandedInput())
  }

  applyKeyMappings(event: KeyboardEvent, skipShift = true): number | null {
    return keyCodeOf(event, this.onMac, skipShift)
  }

  /** Whether mouse buttons and moves are heard; wheel and keys always are. Answers the state before. */
  enableMouseButtons(state: boolean): boolean {
    return this.input.enableMouse(state)
  }

  setMouseWheelInputEnabled(state: boolean): void {
    this.scrollInputEnabled = state
  }

  private noteClick(x: number, y: number): void {
    this.lastClickX = x
    this.lastClickY = y
  }
}

function consume(event: Event, consumed: boolean): void {
  if (!consumed) return
  event.preventDefault()
  event.stopPropagation()
}

function release(tool: Tool): void {
  tool.deregister?.()
  tool.utilities = null
  tool.controller = null
}
