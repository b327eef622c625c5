/** What decides which targets and passes a render context has. Owners may set fields before `init`. */
export interface RenderContextSettings {
  /** Smooth edges as the last step. */
  antialias: boolean
  /** Ambient occlusion; never together with `toonShaded`. */
  sao: boolean
  /** Colours in floats. */
  useHdrTarget: boolean
  /** Some material shows its back, so normals and depths need both sides too. */
  haveTwoSided: boolean
  /** Four pixels for one. */
  useSSAA: boolean
  /** Object ids are drawn. */
  idbuffer: boolean
  /** The owner hands a last pass of its own to `presentBuffer`. */
  customPresentPass: boolean
  toonShaded: boolean
  /** The environment map instead of the gradient. */
  envMapBg: boolean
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
    useHdrTarget: false,
    haveTwoSided: false,
    useSSAA: false,
    idbuffer: true,
    customPresentPass: false,
    toonShaded: false,
    envMapBg: false,
  }
}
