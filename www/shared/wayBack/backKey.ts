import { runtime } from '../runtime/runtime'
import { closeTopmost } from './layers'

/**
 * The phone's back key closes what lies over the page first, and leaves the page after that. Without a way to leave, it ends
 * the app; in a browser there is no such key, and nothing to end.
 */
export function onBackKey(leave = () => window.phoneRuntime?.exit()): void {
  runtime.onBackKey(() => closeTopmost() || leave())
}
