import type { EventListener } from '../foundation/EventDispatcher'
import type { Camera } from '../foundation/three'
import type { ViewerMaterial } from '../render/ViewerMaterial'
import { type Hotkey, type HotkeyOptions, theHotkeyManager } from '../tools/HotkeyManager'
import type { Tool } from '../tools/ToolInterface'
import type { Viewer3D } from './Viewer3D'

/**
 * All that somebody has put into a viewer: an extension, a panel, an interface. One call takes it out again, the
 * latest first, and it may run twice. Afterwards more can be put in.
 */
export class Belongings {
  #end = new AbortController()
  #releases: (() => void)[] = []

  constructor(private readonly viewer: Viewer3D) {}

  /** Ends with the next `release`. For listeners of the page, and whoever waits for something. */
  get signal(): AbortSignal {
    return this.#end.signal
  }

  listen<Type extends string>(type: Type, listener: EventListener<Type>): void {
    this.viewer.addEventListener(type, listener, { signal: this.signal })
  }

  /** A scene over the model. What was drawn in it still has to be disposed of by its maker. */
  overlay(name: string, materialPre?: ViewerMaterial, materialPost?: ViewerMaterial, camera?: Camera): void {
    const { impl } = this.viewer
    impl.createOverlayScene(name, materialPre, materialPost, camera)
    this.add(() => impl.removeOverlayScene(name))
  }

  tool(tool: Tool): void {
    const { toolController } = this.viewer
    if (toolController.registerTool(tool)) this.add(() => toolController.deregisterTool(tool))
  }

  /** Answers false when the page has a set of that id already, which then stays with its owner. */
  hotkeys(id: string, keys: Hotkey[], options?: HotkeyOptions): boolean {
    const isNew = theHotkeyManager.pushHotkeys(id, keys, { ...options, viewer: this.viewer })
    if (isNew) this.add(() => theHotkeyManager.popHotkeys(id, this.viewer))
    return isNew
  }

  /** Runs with the next `release`. */
  add(release: () => void): void {
    this.#releases.push(release)
  }

  release(): void {
    this.#end.abort()
    this.#end = new AbortController()
    for (const release of this.#releases.splice(0).reverse()) release()
  }
}
