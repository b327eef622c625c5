import { ScreenMode, type ScreenModeValue } from '../../foundation/ScreenModeDelegate'
import type { NavigationAction } from '../../navigation/NavigationSettings'
import type { ControlGroup } from '../toolbar/ControlGroup'
import type { DockingPanel } from '../widgets/DockingPanel'
import type { GuiViewer3D } from './GuiViewer3D'

type Group = 'modelTools' | 'navTools'

/** The least width of the viewer, in pixels, that shows a button; and the action that must be enabled for it. */
const ROOM_FOR: [id: string, group: Group, moreThan: number, action?: NavigationAction][] = [
  ['toolbar-explodeTool', 'modelTools', 310],
  ['toolbar-collaborateTool', 'modelTools', 380],
  ['toolbar-cameraSubmenuTool', 'navTools', 515],
  ['toolbar-measureTool', 'modelTools', 700],
  ['toolbar-sectionTool', 'modelTools', 700],
  ['toolbar-tarvikTool', 'navTools', 740, 'walk'],
  ['toolbar-firstPersonTool', 'navTools', 740, 'walk'],
  ['toolbar-zoomTool', 'navTools', 740, 'zoom'],
  ['toolbar-panTool', 'navTools', 740, 'pan'],
  ['toolbar-orbitTools', 'navTools', 740, 'orbit'],
]

/** In the fly-out of the camera button, at any width. */
const CAMERA_ACTIONS = [
  ['toolbar-homeTool', 'gotoview'],
  ['toolbar-fitToViewTool', 'gotoview'],
  ['toolbar-focalLengthTool', 'fov'],
  ['toolbar-rollTool', 'roll'],
] as const

/** Hides the buttons that have no room, or whose action is locked. */
export function showButtonsThatFit(gui: GuiViewer3D, width: number): void {
  if (!gui.toolbar) return
  const isEnabled = (action?: NavigationAction) => !action || gui.navigation.isActionEnabled(action)
  const show = (group: ControlGroup, id: string, isShown: boolean) =>
    group.getControl(id)?.setDisplay(isShown ? 'block' : 'none')
  for (const [id, group, moreThan, action] of ROOM_FOR) {
    show(gui[group], id, width > moreThan && isEnabled(action))
  }
  const camera = gui.navTools.getControl('toolbar-cameraSubmenuTool')
  if (!camera || !('subMenu' in camera)) return
  for (const [id, action] of CAMERA_ACTIONS) show(camera.subMenu as ControlGroup, id, isEnabled(action))
}

/** By its left side: a transform would catch the layer that closes the fly-outs. */
export function centreToolbar({ toolbar }: GuiViewer3D): void {
  if (toolbar) toolbar.container.style.left = `calc(50% - ${toolbar.getDimensions().width / 2}px)`
}

export interface PanelArea {
  width: number
  height: number
}

/** Keeps the panels inside the viewer and above the toolbar. Hidden ones wait until they are shown. */
export function keepPanelsInside(gui: GuiViewer3D, panels: DockingPanel[], area: PanelArea): void {
  const { left, top } = gui.container.getBoundingClientRect()
  const width = Math.round(area.width)
  const height = Math.round(area.height - (gui.toolbar?.getDimensions().height ?? 0))
  for (const { container } of panels) {
    const rect = container.getBoundingClientRect()
    if (!rect.width || !rect.height) continue
    const own = {
      width: Math.min(Math.round(rect.width), width),
      height: Math.min(Math.round(rect.height), height),
    }
    const { style, dockRight, dockBottom } = container
    if (own.width < Math.round(rect.width)) style.width = `${own.width}px`
    if (own.height < Math.round(rect.height)) style.height = `${own.height}px`
    if (dockRight || Math.round(rect.left - left) + own.width > width) style.left = `${width - own.width}px`
    if (dockBottom || Math.round(rect.top - top) + own.height > height) {
      style.top = `${Math.max(0, height - own.height)}px`
    }
    style.maxWidth = `${width}px`
    style.maxHeight = `${height}px`
  }
}

/** What the next click on the full-screen button does. */
export function fullscreenIcon(gui: GuiViewer3D, mode: ScreenModeValue): string {
  const leaves =
    mode === ScreenMode.kFullScreen ||
    (mode === ScreenMode.kFullBrowser && !gui.isScreenModeSupported(ScreenMode.kFullScreen))
  return leaves ? 'kelv-icon-fullscreen-exit' : 'kelv-icon-fullscreen'
}
