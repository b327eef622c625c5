import { type Effects, firstEffects } from './effects'

/**
 * What decides which targets and passes a render context has. Owners may set fields before `init`. The effects are those
 * that the context draws of the looks that are asked for. The first context of a renderer begins with its own.
 */
export interface RenderContextSettings extends Effects {
  /** Object ids are drawn. */
  idbuffer: boolean
  /** It draws neither effects nor ids, whatever is asked for. */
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
    ...firstEffects,
    idbuffer: true,
    isPlain: false,
    useHdrTarget: false,
    useSSAA: false,
    customPresentPass: false,
  }
}
