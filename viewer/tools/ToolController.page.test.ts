/*
 * Plays real and made-up mouse, wheel and key input into a viewer on the page and checks which
 * calls reach a tool, in what order and with what numbers. A recording tool, registered under two
 * names and put on the stack as "one", writes each call down as a short line; a test acts, then
 * empties that list and compares. Other tests call the controller directly, to check the order of
 * the stack, locks, registration, the time for which movement is held, and the cursor. Viewer and
 * tool are shared variables that are set anew before each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { BoxViewer } from '../../test/boxes/BoxViewer'
import { mouse } from '../../test/hands'
import type { ViewerEvent } from '../foundation/EventDispatcher'
import { TOOL_CHANGE_EVENT } from '../shared/eventNames'
import { type InputOperation, ToolInterface } from './ToolInterface'

/** Writes down what it hears, and takes the operations it is told to take. */
class Recorder extends ToolInterface {
  heard: string[] = []
  /**
   * While an operation is missing here, the recorder notes it and answers false, so the controller
   * goes on to the tools below and the default tool.
   */
  takes: InputOperation[] = []
  moving = false
  cursor?: string

  constructor(...names: string[]) {
    super()
    this.names = names
  }

  override register = () => this.note('register')
  override deregister = () => this.note('deregister')
  override activate = (name: string) => this.note(`activate ${name}`)
  override deactivate = (name: string) => this.note(`deactivate ${name}`)
  override update = () => this.moving
  getCursor = () => this.cursor
  override handleSingleClick = (_event: MouseEvent, button: number) => this.hear('handleSingleClick', button)
  override handleDoubleClick = (_event: MouseEvent, button: number) => this.hear('handleDoubleClick', button)
  override handleButtonDown = (_event: MouseEvent, button: number) => this.hear('handleButtonDown', button)
  override handleButtonUp = (_event: MouseEvent, button: number) => this.hear('handleButtonUp', button)
  override handleWheelInput = (delta: number) => this.hear('handleWheelInput', delta)
  override handleKeyDown = (_event: KeyboardEvent, keyCode: number) => this.hear('handleKeyDown', keyCode)
  override handleKeyUp = (_event: KeyboardEvent, keyCode: number) => this.hear('handleKeyUp', keyCode)

  private note(what: string): void {
    this.heard.push(what)
  }

  private hear(operation: InputOperation, what: number): boolean {
    // The prefix is cut off, so `handleButtonDown` with button 0 becomes "ButtonDown 0".
    this.note(`${operation.replace('handle', '')} ${what}`)
    return this.takes.includes(operation)
  }

  /** What was heard since the last call. */
  take(): string[] {
    // Cutting out the whole array also empties it, so no expectation sees what an earlier one has
    // checked.
    return this.heard.splice(0)
  }
}

interface ToolChange extends ViewerEvent {
  toolName: string
  active: boolean
}

let viewer: BoxViewer
let tool: Recorder

beforeEach(() => {
  // Without a margin the drawing area begins at the corner of the page, so the positions given to
  // the mouse are canvas positions too.
  document.body.style.cssText = 'margin:0;height:100vh'
  openViewer(document.body)
})

function openViewer(parent: HTMLElement): void {
  viewer = new BoxViewer(parent, { draws: false })
  tool = new Recorder('one', 'two')
  viewer.controller.registerTool(tool)
  viewer.controller.activateTool('one')
  // Drops the notes of registering and activating, so that each test starts with an empty list.
  tool.take()
}

afterEach(() => {
  // Gives back the real `performance.now` too, which one test holds still.
  vi.restoreAllMocks()
  viewer.dispose()
  document.body.replaceChildren()
})

/**
 * The release is told before the click. The first two entries alone therefore mean a press that
 * ended as no click.
 */
const CLICK = ['ButtonDown 0', 'ButtonUp 0', 'SingleClick 0']

test('a press that strays by more than 2 pixels is no click', async () => {
  // 2 pixels along both axes still make a click, although the straight distance is about 2.8.
  await mouse.drag([100, 100], [102, 102])
  expect(tool.take()).toEqual(CLICK)
  await mouse.drag([100, 100], [103, 100])
  expect(tool.take()).toEqual(CLICK.slice(0, 2))
  await mouse.press(100, 100)
  // Straying 20 pixels forgets the press for good, so a release back at the starting point doesn't
  // bring the click back.
  await mouse.move(120, 100, { button: 'left' })
  await mouse.release(100, 100)
  expect(tool.take()).toEqual(CLICK.slice(0, 2))
})

test('a double click comes after its clicks, also with the right hand’s other button', async () => {
  await userEvent.dblClick(viewer.canvas)
  expect(tool.take()).toEqual([...CLICK, ...CLICK, 'DoubleClick 0'])
  viewer.navigation.setUseLeftHandedInput(true)
  // Browsers send no `dblclick` for the right button. Mapped to 0 for the left hand, it gets its
  // double click from the counted presses instead, after the second single click.
  await userEvent.dblClick(viewer.canvas, { button: 'right' })
  expect(tool.take()).toEqual([...CLICK, ...CLICK, 'DoubleClick 0'])
  await userEvent.click(viewer.canvas)
  expect(tool.take()).toEqual(['ButtonDown 2', 'ButtonUp 2', 'SingleClick 2'])
})

test('a drag is followed beyond the drawing area, up to its end there', async () => {
  viewer.container.style.height = '200px'
  const moved = vi.spyOn(tool, 'handleMouseMove')
  await mouse.drag([100, 100], [100, 400])
  expect(tool.take()).toEqual(CLICK.slice(0, 2))
  // While a button is held, the window's listener follows the pointer. In an area 200 pixels high,
  // y = 400 lies two heights down: 1 - 2 * 400 / 200 = -3.
  expect(moved.mock.lastCall?.[0]).toMatchObject({ canvasX: 100, canvasY: 400, normalizedY: -3 })
  moved.mockClear()
  // With no button held, moves are heard over the drawing area alone, and this one is below it.
  await mouse.move(100, 300)
  expect(moved).not.toHaveBeenCalled()
})

test('the wheel: 3 for a notch away from the user, and nothing once it is switched off', async () => {
  tool.takes = ['handleWheelInput']
  const onPage = vi.fn()
  document.body.addEventListener('wheel', onPage)
  await mouse.wheel(100, 100, -100)
  expect(tool.take()).toEqual(['WheelInput 3'])
  // The tool took the step, so the controller stopped the event before it could bubble up to the
  // body.
  expect(onPage).not.toHaveBeenCalled()
  const inLines = new WheelEvent('wheel', { deltaY: 2, deltaMode: WheelEvent.DOM_DELTA_LINE })
  // An own property hides the browser's getter. Without wheel units, lines count one to one with
  // the sign turned: 2 becomes -2.
  viewer.canvasWrap.dispatchEvent(Object.defineProperty(inLines, 'wheelDelta', { value: undefined }))
  expect(tool.take()).toEqual(['WheelInput -2'])
  const pinch = new WheelEvent('wheel', { deltaY: -50, ctrlKey: true })
  // The control key marks a pinch, so the 120 is passed over: 50 pixels * 0.03 = 1.5, where a
  // notch would give 3.
  viewer.canvasWrap.dispatchEvent(Object.defineProperty(pinch, 'wheelDelta', { value: 120 }))
  expect(tool.take()).toEqual(['WheelInput 1.5'])

  viewer.controller.setMouseWheelInputEnabled(false)
  await mouse.wheel(100, 100, -100)
  expect(tool.take()).toEqual([])
  expect(onPage).toHaveBeenCalledOnce()
  document.body.removeEventListener('wheel', onPage)
})

test('keys are the viewer’s once the pointer was over it or something in it has the focus, and while nobody types', async () => {
  viewer.dispose()
  // The pointer must rest outside the new viewer's room before that opens, or the viewer would
  // count as pointed at from the start.
  await mouse.move(100, 600)
  const field = document.createElement('input')
  const room = document.createElement('div')
  room.style.height = '400px'
  document.body.append(field, room)
  openViewer(room)
  await userEvent.keyboard('a')
  // A release is passed on without asking whose keys they are, so a tool may hear a KeyUp that had
  // no KeyDown.
  expect(tool.take()).toEqual(['KeyUp 65'])
  const button = document.createElement('button')
  viewer.container.append(button)
  viewer.canvas.tabIndex = 0
  for (const focused of [button, viewer.canvas]) {
    focused.focus()
    await userEvent.keyboard('a')
    expect(tool.take()).toEqual(['KeyDown 65', 'KeyUp 65'])
    focused.blur()
    await userEvent.keyboard('a')
    expect(tool.take()).toEqual(['KeyUp 65'])
  }
  // Entering the container with no button down is enough; from here on the keys are the viewer's
  // without any focus.
  await mouse.move(100, 300)
  await userEvent.keyboard('a')
  expect(tool.take()).toEqual(['KeyDown 65', 'KeyUp 65'])
  field.focus()
  await userEvent.keyboard('a')
  expect(tool.take()).toEqual(['KeyUp 65'])
  expect(field.value).toBe('a')
  await mouse.drag([100, 300], [110, 300])
  // A press in the drawing area takes the focus from the field, which would otherwise go on
  // swallowing the keys.
  expect(document.activeElement).toBe(document.body)
})

test('each entry of the stack keeps its name', () => {
  const { controller } = viewer
  const events: string[] = []
  viewer.addEventListener(TOOL_CHANGE_EVENT, ({ toolName, active }: ToolChange) => {
    events.push(`${active ? '+' : '-'}${toolName}`)
  })
  controller.activateTool('two')
  expect([tool.activeName, controller.getActiveToolName()]).toEqual(['two', 'two'])
  controller.deactivateTool('two')
  expect(controller.getActiveToolName()).toBe('one')
  // The entry is gone already, so the answer is false and no event is fired.
  expect(controller.deactivateTool('two')).toBe(false)
  expect(controller.deactivateTool('one')).toBe(true)
  expect(events).toEqual(['+two', '-two', '-one'])
  expect(tool.take()).toEqual(['activate two', 'deactivate two', 'deactivate one'])
})

test('who measures keeps picking while other tools come and go', () => {
  const { controller } = viewer
  for (const name of ['measure', 'snapper', 'intercept']) controller.registerTool(new Recorder(name))
  for (const name of ['intercept', 'measure', 'snapper', 'one']) controller.activateTool(name)
  const fromTop = ['intercept', 'snapper', 'measure', 'one'].map((name) => {
    // Read before the entry is taken off, so the list shows the stack from the top down. "one" was
    // activated last and yet comes out below "measure".
    const top = controller.getActiveToolName()
    controller.deactivateTool(name)
    return top
  })
  expect(fromTop).toEqual(['intercept', 'snapper', 'measure', 'one'])
})

test('the interceptor stays on top, and a lock holds the stack as it is', () => {
  const { controller } = viewer
  controller.registerTool(new Recorder('intercept'))
  controller.activateTool('intercept')
  controller.activateTool('two')
  expect(controller.getActiveToolName()).toBe('intercept')
  expect(controller.setIsLocked(true)).toBe(false)
  expect([controller.activateTool('one'), controller.deactivateTool('intercept')]).toEqual([false, false])
  expect(controller.setIsLocked(false)).toBe(true)
  // Two drags at once: the end of one leaves the other its tool.
  controller.setIsLocked(true, tool)
  // Each locker is kept by itself in a set; a mere flag would be cleared by the first drag to end.
  controller.setIsLocked(true, viewer.orbitTool)
  controller.setIsLocked(false, viewer.orbitTool)
  expect(controller.getIsLocked()).toBe(true)
  controller.setIsLocked(false, tool)
  controller.deactivateTool('intercept')
  expect(controller.getActiveToolName()).toBe('two')
})

test('a tool that goes leaves neither names nor entries; one without a name never comes', () => {
  const { controller } = viewer
  controller.activateTool('two')
  tool.take()
  expect(controller.deregisterTool(tool)).toBe(true)
  // The tool leaves the stack under both names before `deregister`, while it still has its
  // controller and utilities.
  expect(tool.take()).toEqual(['deactivate one', 'deactivate two', 'deregister'])
  expect(tool).toMatchObject({ controller: null, utilities: null })
  expect(controller.getToolNames()).toEqual([
    'default',
    'hotkeys',
    'orbit',
    'freeorbit',
    'dolly',
    'pan',
    'gestures',
  ])
  expect(controller.getActiveToolName()).toBe('orbit')
  expect(controller.registerTool(new Recorder())).toBe(false)
  expect(controller.activateTool('one')).toBe(false)
})

test('the view counts as moving for 150 ms after its last change', () => {
  const now = vi.spyOn(performance, 'now').mockReturnValue(1000)
  const { controller } = viewer
  tool.moving = true
  expect(controller.update(0)).toBe(true)
  tool.moving = false
  // The update at 1000 holds the movement until 1150, so 1149 still counts and 1151 no longer
  // does.
  now.mockReturnValue(1149)
  expect(controller.update(0)).toBe(true)
  now.mockReturnValue(1151)
  expect(controller.update(0)).toBe(false)
  // Setting the position it already has still marks the camera as changed. The update after that
  // finds no change but answers true, as the hold has begun anew.
  viewer.navigation.setPosition(viewer.navigation.getPosition())
  expect([controller.update(0), controller.cameraUpdated]).toEqual([true, true])
  expect([controller.update(0), controller.cameraUpdated]).toEqual([true, false])
})

test('the cursor is the one that the topmost tool with a wish names', () => {
  viewer.controller.update(0)
  // The recorder names no cursor yet, so the wish of a tool below it wins.
  expect(viewer.canvas.style.cursor).toContain('image/png')
  tool.cursor = 'help'
  viewer.controller.update(0)
  expect(viewer.canvas.style.cursor).toBe('help')
})

test('a closed controller hears nothing and has released its tools, though not those of another viewer', async () => {
  const other = new BoxViewer(document.body, { draws: false })
  viewer.controller.uninitialize()
  // Closing clears the stack without deactivating, so `deregister` is all that the tool hears.
  expect(tool.take()).toEqual(['deregister'])
  expect(other.hotkeys.controller).toBe(other.controller)
  await mouse.drag([100, 100], [100, 100])
  expect(tool.take()).toEqual([])
  other.dispose()
  expect(other.hotkeys.controller).toBe(null)
})
