import { runtime } from '../../foundation/runtime'
import type { RowState } from '../CubeMenu'
import type { Gyrel } from '../Gyrel'

/** A command of the cube's menu. */
interface Command {
  /** Its text's key. */
  key: string
  /** How the usage log calls it. */
  action?: string
  isChecked?(gyrel: Gyrel): boolean
  run(gyrel: Gyrel): void
}

/** The rows of the menu; null stands for a separator. */
const MENU: readonly (Command | null)[] = [
  { key: 'Go Home', action: 'home', run: (gyrel) => gyrel.goHome() },
  null,
  {
    key: 'Orthographic',
    action: 'setortho',
    isChecked: ({ orthographicFaces, camera }) => !orthographicFaces && !camera.isPerspective,
    run: (gyrel) => {
      gyrel.setOrthographicFaces(false)
      gyrel.toOrthographic()
    },
  },
  {
    key: 'Perspective',
    action: 'setpersp',
    isChecked: ({ orthographicFaces, camera }) => !orthographicFaces && camera.isPerspective,
    run: (gyrel) => {
      gyrel.setOrthographicFaces(false)
      gyrel.toPerspective()
    },
  },
  {
    key: 'Perspective with Ortho Faces',
    isChecked: ({ orthographicFaces }) => orthographicFaces,
    run: (gyrel) => {
      gyrel.setOrthographicFaces(true)
      if (gyrel.isFaceView()) gyrel.toOrthographic()
      else gyrel.toPerspective()
    },
  },
  null,
  {
    key: 'Set current view as Home',
    action: 'sethome',
    run: (gyrel) => gyrel.setCurrentViewAsHome(false),
  },
  { key: 'Focus and set as Home', action: 'focushome', run: (gyrel) => gyrel.setCurrentViewAsHome(true) },
  { key: 'Reset Home', action: 'resethome', run: (gyrel) => gyrel.resetHome() },
  null,
  { key: 'Set current view as Front', action: 'setfront', run: (gyrel) => gyrel.setCurrentViewAsFront() },
  { key: 'Set current view as Top', action: 'settop', run: (gyrel) => gyrel.setCurrentViewAsTop() },
  { key: 'Reset orientation', run: (gyrel) => gyrel.resetOrientation() },
]

/** What the engine draws the menu from: texts, whether they can be chosen, and whether they are checked. */
export function menuRows(gyrel: Gyrel): [texts: (string | null)[], enabled: boolean[], states: RowState[]] {
  const states = MENU.map((command) => {
    const isChecked = command?.isChecked
    return isChecked ? () => isChecked(gyrel) : null
  })
  return [MENU.map((command) => command?.key ?? null), MENU.map((command) => command !== null), states]
}

/** Runs nothing beside the rows and on a separator. */
export function runMenuRow(index: number, gyrel: Gyrel): void {
  const command = MENU[index]
  if (!command) return
  if (command.action) runtime.logger?.log({ name: `navigation/${command.action}`, aggregate: 'count' })
  command.run(gyrel)
}
