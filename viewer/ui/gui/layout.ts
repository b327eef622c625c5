import { ScreenMode, type ScreenModeValue } from '../../foundation/ScreenModeDelegate'
import type { ViewPart } from '../../navigation/fitBox'
import type { Button } from '../toolbar/Button'
import type { DockingPanel } from '../widgets/DockingPanel'
import type { GuiViewer3D } from './GuiViewer3D'
import type { PlacedButton } from './toolButton'

/** Hides the buttons that have no room, or whose action is locked. What is on can be switched off in any viewer. */
export function showButtonsThatFit(gui: GuiViewer3D, width: number): void {
  const usualTool = gui.getDefaultNavigationToolName()
  const isOn = ({ record, state }: PlacedButton) => record.tool !== usualTool && state?.isOn()
  for (const placed of gui.toolButtons.keys()) {
    const all = [placed, ...placed.choices]
    const mustShow = all.some(isOn)
    for (const { record, button } of all) {
      const { widerThan = 0, action } = record
      const isFree = !action || gui.navigation.isActionEnabled(action)
      button.container.classList.toggle('kelv-no-room', !isFree || (width <= widerThan && !mustShow))
    }
  }
}

/** By its left side: a transform would catch the layer that closes the fly-outs. What hangs above it comes along. */
export function centreToolbar({ toolbar, popUps, container }: GuiViewer3D): void {
  if (!toolbar) return
  const { width, height } = toolbar.getDimensions()
  toolbar.container.style.left = `calc(50% - ${width / 2}px)`
  if (height > 0) container.style.setProperty('--kelv-toolbar-height', `${height}px`)
  for (const [popUp, button] of popUps) placeAbove(popUp, button, container)
}

/** Of the viewer's width and height, for a model to be seen. */
const LEAST_SHARE = 0.2

/** Pixels that stay free between a menu and the viewer's edge. */
const MARGIN = 10

/** In the middle above the button, as far as the viewer has room there. */
export function placeAbove(popUp: HTMLElement, { container }: Button, viewer: HTMLElement): void {
  const area = viewer.getBoundingClientRect()
  const button = container.getBoundingClientRect()
  const { width, bottom } = popUp.getBoundingClientRect()
  const middle = button.left + button.width / 2
  const left = Math.max(area.left + MARGIN, Math.min(middle - width / 2, area.right - MARGIN - width))
  popUp.style.left = `${left - (popUp.offsetParent?.getBoundingClientRect().left ?? 0)}px`
  popUp.style.maxHeight = `${bottom - area.top - MARGIN}px`
}

export interface PanelArea {
  width: number
  height: number
}

/** Keeps the panels inside the viewer and above the toolbar. Hidden ones wait until they are shown. */
export function keepPanelsInside(gui: GuiViewer3D, panels: DockingPanel[], area: PanelArea): void {
  const { left, top, bottom } = gui.container.getBoundingClientRect()
  const toolbar = gui.toolbar?.container.getBoundingClientRect()
  const width = Math.round(area.width)
  const height = Math.round(area.height - (toolbar?.height ? bottom - toolbar.top : 0))
  for (const { container } of panels) {
    const rect = container.getBoundingClientRect()
    if (!rect.width || !rect.height) continue
    const own = {
      width: Math.min(Math.round(rect.width), width),
      height: Math.min(Math.round(rect.height), height),
    }
    const { style, dockRight, dockBottom, isAside } = container
    if (own.width < Math.round(rect.width)) style.width = `${own.width}px`
    if (own.height < Math.round(rect.height)) style.height = `${own.height}px`
    const isAtEdge = dockRight && !isAside
    if (isAtEdge || Math.round(rect.left - left) + own.width > width) style.left = `${width - own.width}px`
    if (dockBottom || Math.round(rect.top - top) + own.height > height) {
      style.top = `${Math.max(0, height - own.height)}px`
    }
    style.maxWidth = `${width}px`
    style.maxHeight = `${height}px`
  }
}

/** What the toolbar leaves of the view, and panels where they take much of it. None while that is too little. */
export function freePart({ container, dockingPanels, toolbar }: GuiViewer3D): ViewPart | null {
  const area = container.getBoundingClientRect()
  const bar = toolbar?.container.getBoundingClientRect()
  const free = { left: 0, right: 1, top: 0, bottom: bar?.height ? (bar.top - area.top) / area.height : 1 }
  for (const panel of dockingPanels) {
    if (!panel.isVisible()) continue
    const { left, right, top, bottom } = panel.container.getBoundingClientRect()
    const [before, behind] = [left - area.left, area.right - right]
    if (panel.isColumn()) {
      if (before > behind) free.right = Math.min(free.right, before / area.width)
      else free.left = Math.max(free.left, 1 - behind / area.width)
    } else if (panel.isSheet()) {
      if (top > area.top) free.bottom = Math.min(free.bottom, (top - area.top) / area.height)
      else free.top = (bottom - area.top) / area.height
    }
  }
  const [width, height] = [free.right - free.left, free.bottom - free.top]
  return Math.min(width, height) > LEAST_SHARE ? free : null
}

/** What the next click on the full-screen button does. */
export function fullscreenIcon(gui: GuiViewer3D, mode: ScreenModeValue): string {
  const leaves =
    mode === ScreenMode.kFullScreen ||
    (mode === ScreenMode.kFullBrowser && !gui.isScreenModeSupported(ScreenMode.kFullScreen))
  return leaves ? 'kelv-icon-fullscreen-exit' : 'kelv-icon-fullscreen'
}
