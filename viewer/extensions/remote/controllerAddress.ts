import { runtime } from '../../foundation/runtime'

/** The page that steers a viewer. It lies beside the viewer's own files, and finds the viewer in the given channel. */
export function controllerAddress(channelId: string): URL {
  const address = new URL(`${runtime.JOV_RESOURCE_ROOT || '/'}rc.html`, document.baseURI)
  address.searchParams.set('sessionId', channelId)
  address.searchParams.set('env', runtime.env ?? '')
  return address
}
