import type { CubeOrientation } from '../cubeViews'

/** What stands around the cube: arrows to the neighbouring faces, and icons. */

/** An arrow is called by the edge of the cube that it stands at. */
export type ControlName = CubeOrientation | 'home' | 'rollLeft' | 'rollRight' | 'roll' | 'menu'

/** Which controls a host page wants. */
export interface WantedControls {
  wantHomeButton: boolean
  wantRollArrows: boolean
  wantContextMenu: boolean
}

/** A rectangle in the plane that the controls stand in, whose origin is the cube's middle. y counts up. */
export interface Control {
  name: ControlName
  x: number
  y: number
  width: number
  height: number
  /** The normal picture, and those that show a control as highlighted. */
  picture?: string
  highlights?: Partial<Record<ControlName, string>>
  wanted?: keyof WantedControls
}

/** The first one that holds a point is meant. The roll arrows are one picture for two controls. */
export const CONTROLS: readonly Control[] = [
  { name: 'up', x: 0, y: 180, width: 100, height: 60 },
  { name: 'down', x: 0, y: -180, width: 100, height: 60 },
  { name: 'right', x: 180, y: 0, width: 60, height: 100 },
  { name: 'left', x: -180, y: 0, width: 60, height: 100 },
  {
    name: 'home',
    x: -200,
    y: 200,
    width: 200 / 3,
    height: 200 / 3,
    picture: 'CXhome',
    highlights: { home: 'CXhomeS' },
    wanted: 'wantHomeButton',
  },
  { name: 'rollLeft', x: 120, y: 220, width: 120, height: 90, wanted: 'wantRollArrows' },
  { name: 'rollRight', x: 220, y: 120, width: 90, height: 120, wanted: 'wantRollArrows' },
  {
    name: 'roll',
    x: 120,
    y: 120,
    width: 300,
    height: 300,
    picture: 'CXarrows',
    highlights: { rollLeft: 'CXarrowsS0', rollRight: 'CXarrowsS1' },
    wanted: 'wantRollArrows',
  },
  {
    name: 'menu',
    x: 200,
    y: -200,
    width: 200 / 2.3,
    height: 200 / 2.3,
    picture: 'CXcontext',
    highlights: { menu: 'CXcontextS' },
    wanted: 'wantContextMenu',
  },
]

export function controlAt(x: number, y: number, wanted: WantedControls): ControlName | null {
  const control = CONTROLS.find(
    (one) =>
      (!one.wanted || wanted[one.wanted]) &&
      Math.abs(x - one.x) <= one.width / 2 &&
      Math.abs(y - one.y) <= one.height / 2,
  )
  return control?.name ?? null
}

export function isArrow(name: ControlName | null): name is CubeOrientation {
  return name === 'up' || name === 'down' || name === 'right' || name === 'left'
}
