/*
 * Runs real toolbar controls in a page and checks what their events tell as well as what state
 * they end in. Most checks follow one pattern: listen to a control, change something, then take
 * the log and compare it as a whole, so that an extra, missing or reordered event fails the test.
 * The cases go from a plain group through nested groups and radio buttons to a combo with its
 * fly-out.
 */
import { expect, test, vi } from 'vitest'
import { Button } from './Button'
import { ComboButton } from './ComboButton'
import { Control } from './Control'
import { ControlGroup } from './ControlGroup'
import { RadioButtonGroup } from './RadioButtonGroup'
import { ToolBar } from './ToolBar'

const { ACTIVE, INACTIVE, DISABLED } = Button.State

/** What a control tells from now on, by the last word of each event's name. */
function heard(control: Control, events: Record<string, string>) {
  // A row holds the last word of the event's type and then its other fields in their own order,
  // such as ['ControlAdded', b, 0].
  const log: [name?: string, ...unknown[]][] = []
  for (const type of Object.values(events)) {
    control.addEventListener(type, ({ target, type, ...fields }) =>
      log.push([type.split('.').pop(), ...Object.values(fields)]),
    )
  }
  // Taking empties the log, so each check sees only what has happened since the one before. A bare
  // take() drops events that don't matter to the next check.
  return { take: () => log.splice(0) }
}

test('a group keeps its order, and every change is told once', () => {
  const group = new ControlGroup('group')
  const { take } = heard(group, ControlGroup.Event)
  // The fourth control has the id "d" and can't be collapsed. It stays out of the group until the
  // collapsing is tested.
  const [a, b, c, fixed] = ['a', 'b', 'c', 'd'].map(
    (id) => new Control(id, id === 'd' ? { collapsible: false } : undefined),
  )
  const ids = () => Array.from(group.container.children, ({ id }) => id).join('')

  // Index 9 is beyond the end: c simply goes last, at place 2, while its event still carries the 9
  // that was asked for.
  expect([group.addControl(b), group.addControl(a, { index: 0 }), group.addControl(c, { index: 9 })]).toEqual(
    [true, true, true],
  )
  expect(take()).toEqual([
    ['ControlAdded', b, 0],
    ['SizeChanged'],
    ['ControlAdded', a, 0],
    ['SizeChanged'],
    ['ControlAdded', c, 9],
    ['SizeChanged'],
  ])
  expect([ids(), group.indexOf('c'), group.indexOf(a), group.getControl('b')]).toEqual(['abc', 2, 0, b])
  // Three refusals: an id that is already there, an id that nobody has, and a control that was
  // never added. None of them may fire an event.
  expect([group.addControl(new Control('a')), group.removeControl('x'), group.removeControl(fixed)]).toEqual([
    false,
    false,
    false,
  ])
  expect(take()).toEqual([])

  expect(group.removeControl('a')).toBe(true)
  expect(take()).toEqual([['ControlRemoved', a, 0], ['SizeChanged']])
  // Once removed, a is no longer heard by the group, so hiding it causes no change of size.
  a.setVisible(false)
  expect(take()).toEqual([])

  group.addControl(fixed)
  take()
  expect([group.setCollapsed(true), group.setCollapsed(true)]).toEqual([true, false])
  expect([b, c, fixed, group].map((control) => control.isCollapsed())).toEqual([true, true, false, true])
  // The two changes of size match b and c, the controls that do collapse. The group's own event
  // comes after them, and the second, idle call adds nothing.
  expect(take().map(([name]) => name)).toEqual(['SizeChanged', 'SizeChanged', 'CollapsedChanged'])
})

test('a toolbar learns what has changed deep inside', () => {
  const [toolbar, group, button] = [new ToolBar('bar'), new RadioButtonGroup('group'), new Button('button')]
  group.addControl(button)
  toolbar.addControl(group)
  const onSize = vi.fn()
  toolbar.addEventListener(ToolBar.Event.SIZE_CHANGED, onSize)
  // The second call finds the button hidden already and answers false, which is why the toolbar
  // hears of one change only.
  expect([button.setVisible(false), button.setVisible(false)]).toEqual([true, false])
  expect(onSize).toHaveBeenCalledOnce()
  // Each level wraps the event of the level below: the toolbar's holds the group's, and that one
  // holds the button's change of visibility.
  expect(onSize.mock.calls[0][0]).toMatchObject({
    target: toolbar,
    childEvent: {
      target: group,
      childEvent: { type: 'Control.VisibilityChanged', controlId: 'button', isVisible: false },
    },
  })
})

test('one button of a radio group is active at most', () => {
  const group = new RadioButtonGroup('group')
  const buttons = ['a', 'b', 'c', 'd'].map((id) => new Button(id))
  const [a, b, c, d] = buttons
  for (const button of buttons) group.addControl(button)
  expect(group.addControl(new Control('no button'))).toBe(false)
  d.setState(DISABLED)
  a.setState(ACTIVE)
  // Listening starts when a is already active. Its later fall to inactive has no row of its own,
  // because the group reports only b.
  const { take } = heard(group, RadioButtonGroup.Event)
  b.setState(ACTIVE)
  expect(buttons.map((button) => button.getState())).toEqual([INACTIVE, ACTIVE, INACTIVE, DISABLED])
  expect([take(), group.getActiveButton()]).toEqual([[['ActiveButtonChanged', b, true]], b])
  b.setState(INACTIVE)
  expect([take(), group.getActiveButton()]).toEqual([[['ActiveButtonChanged', b, false]], null])
  group.removeControl('c')
  take()
  // A removed button may become active without the group hearing of it.
  c.setState(ACTIVE)
  expect(take()).toEqual([])
})

test('a combo takes over what was chosen in its fly-out, and gives it back', () => {
  const combo = new ComboButton('combo')
  combo.setIcon('kelv-icon-camera')
  combo.setToolTip('Camera interactions')
  // Stores the camera's look as the one that restoreDefault() brings back further down.
  combo.saveAsDefault()
  const item = new Button('item')
  item.setIcon('kelv-icon-home')
  item.setToolTip('Home')
  // A plain function, because the test records what "this" is. The result also tells whether the
  // fly-out was still open when the handler ran.
  const clicked = vi.fn(function (this: Button) {
    item.setState(ACTIVE)
    return [this, combo.subMenu.isVisible()]
  })
  item.onClick = clicked
  combo.addControl(item)
  document.body.append(combo.container)
  const looks = () => [combo.iconClass, combo.getToolTip(), combo.getState(), combo.subMenu.isVisible()]

  // Others click with events that don't bubble.
  combo.container.dispatchEvent(new MouseEvent('click'))
  expect(looks()).toEqual(['kelv-icon-camera', 'Camera interactions', INACTIVE, true])
  item.container.click()
  expect(looks()).toEqual(['kelv-icon-home', 'Home', ACTIVE, false])
  // The combo now acts for the chosen item: the click runs the item's handler with the combo as
  // "this", and the fly-out stays closed.
  combo.container.click()
  expect(clicked.mock.results.map(({ value }) => value)).toEqual([
    [item, false],
    [combo, false],
  ])

  combo.restoreDefault()
  expect([...looks(), item.getState()]).toEqual([
    'kelv-icon-camera',
    'Camera interactions',
    INACTIVE,
    false,
    INACTIVE,
  ])
  combo.arrowButton.container.click()
  expect(combo.subMenu.isVisible()).toBe(true)
  // A click on this element, beside the fly-out, closes it.
  document.querySelector<HTMLElement>('.clickoff')?.click()
  expect(combo.subMenu.isVisible()).toBe(false)
  combo.container.remove()
})
