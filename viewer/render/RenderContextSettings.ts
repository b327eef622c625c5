/** What decides which targets and passes a render context has. Owners may set fields before `init`. */
export interface RenderContextSettings {
  /** What the context draws of the looks that are asked for. The first context of a renderer begins with its own. */
  antialias: boolean
  sao: boolean
  toonShaded: boolean
  idbuffer: boolean
  /** It draws none of these four, whatever is asked for. */
  isPlain: boolean
  /** Colours in floats. */
  useHdrTarget: boolean
  /** Four pixels for one. */
  useSSAA: boolean
  /** The owner hands a last pass of its own to `presentBuffer`. */
  customPresentPass: boolean
  /** CSS pixels of the last `setSize`. */
  logicalWidth?: number
  logicalHeight?: number
  deviceWidth?: number
  deviceHeight?: number
}

export function defaultSettings(): RenderContextSettings {
  return {
    antialias: true,
    sao: false,
    toonShaded: false,
    idbuffer: true,
    isPlain: false,
    useHdrTarget: false,
    useSSAA: false,
    customPresentPass: false,
  }
}
