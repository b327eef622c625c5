/*
 * Binds buttons to viewer calls that work on lists of object ids. For typed ids, `withTypedIds`
 * reads the field at the moment of the click and `single` narrows a command to one id; both wrap a
 * plain function into the shape that `bindCommands` takes. Answers appear in alerts and on the
 * console. No state is kept here between clicks: the selection is asked of the viewer anew.
 */
import type { Viewer3D } from '../../../viewer'
import { bindCommands, type CommandPage } from './commandPage'

/** Commands for the selected objects, for those whose ids are typed into a field, and for those that a search finds. */
export function bindComponentCommands(page: CommandPage): void {
  bindCommands(page, {
    bn_showAll: (viewer) => viewer.showAll(),
    bn_getSelection: (viewer) => console.log('Selection: %O', viewer.getSelection()),
    bn_getSelectionVisibility: (viewer) =>
      console.log('Selection Visibility: %O', viewer.getSelectionVisibility()),
    bn_getSelectionCount: (viewer) => console.log('Selection Count: %d', viewer.getSelectionCount()),
    bn_deselect: (viewer) => deselect(viewer, viewer.getSelection()),
    bn_clearSelection: (viewer) => viewer.clearSelection(),
    bn_hideIt: (viewer) => viewer.hide(viewer.getSelection()),
    bn_show: (viewer) => viewer.show(viewer.getSelection()),
    bn_fitIt: (viewer) => viewer.fitToView(viewer.getSelection()),
    bn_isolateIt: (viewer) => viewer.isolate(viewer.getSelection()),
    bn_properties(viewer) {
      // With nothing selected, `dbId` is undefined and `others` is empty, so the second case
      // answers. Comparing with undefined lets an id of 0 through.
      const [dbId, ...others] = viewer.getSelection()
      if (others.length > 0) alert('每次只能查询一个构件的属性')
      else if (dbId === undefined) alert('No Object ID specified.')
      else showProperties(viewer, dbId)
    },

    bn_manSelect: withTypedIds((viewer, ids) => viewer.select(ids)),
    bn_manToggleSelect: withTypedIds(single((viewer, dbId) => viewer.toggleSelect(dbId))),
    bn_manDeselect: withTypedIds(deselect),
    bn_manHide: withTypedIds((viewer, ids) => viewer.hide(ids)),
    bn_manShow: withTypedIds((viewer, ids) => viewer.show(ids)),
    bn_manToggleVis: withTypedIds(single((viewer, dbId) => viewer.toggleVisibility(dbId))),
    bn_manIsolate: withTypedIds((viewer, ids) => viewer.isolate(ids)),
    bn_manFitToView: withTypedIds((viewer, ids) => viewer.fitToView(ids)),
    bn_manProperties: withTypedIds(
      single(showProperties, 'Can only get properties when a single item is selected'),
      'No Object ID specified.',
    ),

    button_searchComponent: search,
  })
}

type IdsCommand = (viewer: Viewer3D, dbIds: number[]) => void

/**
 * Makes a click command of one that needs ids. `run` can count on at least one id, since an empty
 * list ends in the alert.
 */
function withTypedIds(run: IdsCommand, nothingTyped = 'No Object IDs specified.') {
  return (viewer: Viewer3D) => {
    const dbIds = readIds(textOf('txt_manSelSet'))
    if (dbIds.length > 0) run(viewer, dbIds)
    else alert(nothingTyped)
  }
}

function single(
  run: (viewer: Viewer3D, dbId: number) => void,
  refusal = 'Only one item can be specified.',
): IdsCommand {
  // The cast holds because `withTypedIds` never passes on an empty list. Used without it,
  // `dbIds[0]` could be undefined.
  return (viewer, dbIds) => (dbIds.length > 1 ? alert(refusal) : run(viewer, dbIds[0] as number))
}

/** "[1, 2, 3]" or "'4'". */
function readIds(text: string): number[] {
  // "[1, x, 3]" loses its brackets and splits into three pieces; "x" becomes NaN and is dropped,
  // which leaves 1 and 3. An empty field gives one empty piece and so an empty list. `parseInt`
  // stops at the first odd character: "7a" counts as 7.
  const pieces = text.replace(/[[\]']/g, '').split(',')
  return pieces.map((piece) => Number.parseInt(piece, 10)).filter(Number.isFinite)
}

function deselect(viewer: Viewer3D, dbIds: number[]): void {
  // Selects what is left over: with 3, 5 and 8 selected, the ids 5 and 9 leave 3 and 8. Ids that
  // were not selected change nothing.
  viewer.select(viewer.getSelection().filter((dbId) => !dbIds.includes(dbId)))
}

function showProperties(viewer: Viewer3D, dbId: number): void {
  viewer.getProperties(
    dbId,
    (found) => {
      const properties = found?.properties ?? []
      // No properties make an empty string, which is falsy, so the other text is shown. The lists
      // for the console follow once the alert is closed.
      alert(describeProperties(properties) || '该对象没有属性！')
      if (properties.length === 0) return
      console.log(
        'Hidden Properties:  %O',
        properties.filter(({ hidden }) => hidden),
      )
      console.log(
        'Visible Properties: %O',
        properties.filter(({ hidden }) => !hidden),
      )
    },
    () => alert('获取属性失败！'),
  )
}

/** One line each. */
export function describeProperties(properties: { displayName: string; displayValue: unknown }[]): string {
  // An empty list must give an empty string, as callers put their own message after `||`.
  return properties.map(({ displayName, displayValue }) => `${displayName}:     ${displayValue}\n`).join('')
}

function search(viewer: Viewer3D): void {
  const text = textOf('txt_search')
  if (!text) {
    alert('请输入查询')
    return
  }
  viewer.search(
    text,
    (found) => {
      // The database also names types, which stand nowhere in the building.
      const tree = viewer.model?.getData().instanceTree
      viewer.isolate(found.filter((dbId) => tree?.getNodeName(dbId) !== undefined))
      viewer.fitToView(viewer.getSelection())
    },
    () => alert('Error executing search'),
  )
}

function textOf(id: string): string {
  // A page without the field is treated like one whose field is empty.
  return (document.getElementById(id) as HTMLInputElement | null)?.value ?? ''
}
