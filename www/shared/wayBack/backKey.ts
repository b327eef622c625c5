import { runtime } from '../runtime/runtime'
import { closeTopmost } from './layers'

/** The phone's back key closes what lies over the page first, and leaves the page after that. */
export function onBackKey(leave: () => void): void {
  runtime.onBackKey(() => closeTopmost() || leave())
}
