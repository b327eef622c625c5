import { beforeEach, expect, test } from 'vitest'
import { page } from 'vitest/browser'
import type { Viewer3D } from '../../core/Viewer3D'
import { EventDispatcher } from '../../foundation/EventDispatcher'
import type { InstanceTree } from '../../scene/InstanceTree'
import { AGGREGATE_SELECTION_CHANGED_EVENT } from '../../shared/eventNames'
import type { ObjectProperties, PropertyValue } from '../../shared/properties'
import { ContextMenu } from '../widgets/ContextMenu'
import { ModelStructurePanel } from './ModelStructurePanel'
import { PropertyPanel } from './PropertyPanel'
import { ViewerPropertyPanel } from './ViewerPropertyPanel'

beforeEach(async () => {
  // A fixed window keeps the measured heights from depending on the browser's own size, and the
  // emptied body keeps panels of one test out of the next one's queries.
  await page.viewport(800, 600)
  document.body.replaceChildren()
})

function property(
  displayName: string,
  displayValue: PropertyValue['displayValue'],
  more = {},
): PropertyValue {
  // `more` is spread last, so that a test can replace the defaults, such as the category, type or
  // hidden flag.
  return { displayName, displayValue, displayCategory: null, type: 20, units: null, hidden: false, ...more }
}

/** Rows and groups in their order, as they are read. */
const rowsOf = ({ tree }: PropertyPanel) =>
  Array.from(tree.getRootContainer().querySelectorAll('.categoryName, .property'), (row) => row.textContent)

test('properties stand in their categories, and read as people write them', () => {
  const panel = new PropertyPanel(document.body, 'panel', 'Properties')
  // Spread into the properties below, so that the two categories can be mixed in the input and
  // their grouping shows in the result.
  const [size, fire] = [{ displayCategory: '尺寸' }, { displayCategory: '防火' }]
  panel.setProperties([
    property('Note', null),
    property('Area', 12, { ...size, type: 3, units: 'm^2' }),
    property('Rated', 1, { ...fire, type: 1 }),
    property('Secret', 'x', { hidden: true }),
    property('Height', null, { ...size, type: 3, units: 'm' }),
    property('Height', null, { ...size, type: 3, units: 'm' }),
  ])
  // Categories come in the order of their first property, and "Note", which has none, goes last
  // under "Other". The second "Height" equals the first in name, value and category and is
  // dropped; "Secret" is hidden. The 1 of type 1 reads "Yes", and the null heights have no text.
  expect(rowsOf(panel)).toEqual(['尺寸', 'Area12.000 m²', 'Height', '防火', 'RatedYes', 'Other', 'Note'])

  // The value has to be given as it is shown, "12.000 m²" and not 12, because it is part of the
  // row's id. The property added next goes to the end of its category, behind "Height".
  expect(panel.removeProperty('Area', '12.000 m²', '尺寸')).toBe(true)
  expect(panel.addProperty('Area', 'unknown', '尺寸')).toBe(true)
  expect(rowsOf(panel).slice(0, 3)).toEqual(['尺寸', 'Height', 'Areaunknown'])
  panel.setProperties([])
  expect(panel.tree.getRootContainer().textContent).toBe('No properties to display')
})

test('panels are as high as what comes into them', async () => {
  const properties = new PropertyPanel(document.body, 'properties', 'Properties')
  const structure = new ModelStructurePanel(document.body, 'structure', 'Browser')
  for (const panel of [properties, structure]) panel.setVisible(true)
  properties.container.style.top = '0'
  // Ten rows without a category, so no heading is added to them.
  properties.setProperties(Array.from({ length: 10 }, (_, i) => property(`Size ${i}`, i)))
  properties.resizeToContent()
  // A small model: root 1 with the children 2 to 9, which makes eight rows below the root. The
  // panel is already visible, so setModel builds and measures at once.
  structure.setModel({
    getRootId: () => 1,
    getNodeName: (dbId: number) => `Storey ${dbId}`,
    getChildCount: (dbId: number) => (dbId === 1 ? 8 : 0),
    enumNodeChildren: (dbId: number, tell: (child: number) => void) => {
      for (let child = 2; dbId === 1 && child < 10; child++) tell(child)
    },
    getNodeParentId: () => 1,
    isNodeHidden: () => false,
  } as unknown as InstanceTree)
  // Rows may be measured only when they are drawn.
  for (let frame = 0; frame < 2; frame++) await new Promise(requestAnimationFrame)
  for (const { scrollContainer } of [properties, structure]) {
    // Equal heights mean that nothing is left to scroll to, so the panel has grown to fit its
    // rows.
    expect(scrollContainer.scrollHeight).toBe(scrollContainer.clientHeight)
  }
})

test('a searched text is marked in names, values and links, and the marks go again', () => {
  const panel = new PropertyPanel(document.body, 'panel', 'Properties')
  // The searched words stand in the name, in plain text of the value and inside a link, which are
  // the three places to be marked.
  panel.addProperty('内墙 wall', '墙 at http://a.example/wall?x')
  const before = panel.container.innerHTML
  const marks = () => Array.from(panel.container.querySelectorAll('highlight'), (mark) => mark.textContent)
  panel.highlight('墙')
  panel.highlight('WALL')
  // The second search replaces the first, so no "墙" is marked any more. Case is ignored, and the
  // two hits are the name and the link.
  expect(marks()).toEqual(['wall', 'wall'])
  expect(panel.container.querySelector('a highlight')).not.toBeNull()
  panel.highlight()
  // The markup must be the same as before the search, so text split up by the marks may leave no
  // trace.
  expect(panel.container.innerHTML).toBe(before)
})

// Each string has characters with a meaning in markup, in message patterns or as an object key,
// and must come out unchanged.
test.each(['<img src=x onerror=alert(1)>', '&lt;b&gt;', '{0}</div><script>', '__proto__', '"\'`\\'])(
  '%s is only text in titles, rows, properties and menus',
  (hostile) => {
    // A root without children, whose own row carries the name.
    const tree = {
      getRootId: () => 1,
      getNodeName: () => hostile,
      getChildCount: () => 0,
      enumNodeChildren() {},
      isNodeHidden: () => false,
    } as unknown as InstanceTree
    const structure = new ModelStructurePanel(document.body, 'structure', '')
    structure.setModel(tree, hostile)
    structure.setVisible(true)
    const properties = new PropertyPanel(document.body, 'properties', hostile)
    properties.addProperty(hostile, hostile, hostile)
    properties.highlight(hostile)
    const menu = new ContextMenu({ container: document.body } as unknown as Viewer3D)
    menu.show(new MouseEvent('mouseup'), [{ title: hostile, target() {} }])
    const shown = '.dockingPanelTitle, label, .categoryName, .propertyName, .propertyValue, .menuItem'
    // Seven places: two panel titles, one tree label, the category, the property's name and value,
    // and the menu item.
    expect(Array.from(document.querySelectorAll(shown), (each) => each.textContent)).toEqual(
      Array(7).fill(hostile),
    )
    // The text comparison alone wouldn't notice elements made from the string, so their absence is
    // checked too.
    expect(document.body.querySelector('img, b, script')).toBeNull()
    menu.hide()
  },
)

test('the panel tells of the last selection, whatever comes of the questions before it', () => {
  // Holds the callbacks of each question by object id, so that the test decides when and in which
  // order they are answered.
  const answers = new Map<number, { tell(found: ObjectProperties): void; fail(): void }>()
  const model = {
    getRoot: (): number | null => null,
    getProperties: (dbId: number, tell: (found: ObjectProperties) => void, fail: () => void) =>
      answers.set(dbId, { tell, fail }),
  }
  const viewer = Object.assign(new EventDispatcher(), {
    container: document.body,
    engine: { model, visibilityManager: { getIsolatedNodes: () => [] } },
    toolController: { lastClickX: -1, lastClickY: -1 },
    getAggregateSelection: () => [],
  }) as unknown as Viewer3D
  const panel = new ViewerPropertyPanel(viewer)
  const select = (dbId: number) =>
    viewer.fireEvent({
      type: AGGREGATE_SELECTION_CHANGED_EVENT as string,
      selections: [{ model, dbIdArray: [dbId] }],
    })
  // Does nothing for an id that was never asked about.
  const answer = (dbId: number) => answers.get(dbId)?.tell({ dbId, name: `Wall ${dbId}`, properties: [] })

  panel.setVisible(true)
  expect(panel.title.textContent).toBe('Model Properties')
  for (const dbId of [1, 2, 3]) select(dbId)
  answer(1)
  answer(3)
  answer(1)
  // Of three quick selections, 2 is passed over and never asked about. The repeated answer for 1
  // comes after the one for 3 and must not take the title back.
  expect([...answers.keys()]).toEqual([1, 3])
  expect(panel.title.textContent).toBe('Wall 3')

  select(4)
  // A failed question leaves a general title in place of the name of the object before it.
  answers.get(4)?.fail()
  expect(panel.title.textContent).toBe('Object Properties')

  // Somebody wants to know of the building, while a part is selected.
  panel.setVisible(false)
  select(6)
  // From here on the model has a root, so the default properties are about object 1.
  model.getRoot = () => 1
  panel.showDefaultProperties()
  panel.setVisible(true)
  answer(1)
  // Object 6 was selected while the panel was hidden. It isn't asked about even after the panel
  // opens, because the request for the defaults came later.
  expect([panel.title.textContent, answers.has(6)]).toEqual(['Wall 1', false])

  select(5)
  panel.uninitialize()
  // An answer that arrives after the panel is gone must not put anything back into the page.
  answer(5)
  expect(document.body.childElementCount).toBe(0)
})
