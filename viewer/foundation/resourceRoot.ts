import { runtime } from './runtime'

/** The folder that was found last, without the page's help. */
let found = ''
/** The folder of the library's own script, where that could tell. */
let home = ''

/** For the library's entries: only while it is read does a script know its address. */
export function noteOwnScript(address: string | undefined): void {
  home = address ? new URL('.', address).href : ''
}

/** Settles where the viewer's own files lie: in `folder`, or beside the library. What the page has set wins. */
export function settleResourceRoot(folder = home): void {
  // A classic page may have a variable of that name, which the library can't follow.
  const { JOV_RESOURCE_ROOT: declared } = globalThis as { JOV_RESOURCE_ROOT?: unknown }
  const set = (typeof declared === 'string' && declared) || runtime.JOV_RESOURCE_ROOT
  const isOurs = set === found
  if (isOurs) found = folder
  runtime.JOV_RESOURCE_ROOT = isOurs ? found : set
}
