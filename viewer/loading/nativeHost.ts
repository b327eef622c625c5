import { runtime } from '../foundation/runtime'

interface NativeHost {
  webkit?: { messageHandlers?: { callbackHandler?: { postMessage(message: unknown): void } } }
}

/**
 * Gives a native shell the list of fetched files, once in the life of the page. The list holds access tokens and
 * goes nowhere else.
 */
export function handOverAssets(): void {
  const handler = (globalThis as NativeHost).webkit?.messageHandlers?.callbackHandler
  if (!handler || !runtime.assets) return
  handler.postMessage({ command: 'assets', data: runtime.assets })
  runtime.assets = null
}
