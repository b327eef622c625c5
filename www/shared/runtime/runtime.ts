import { browserRuntime } from './browserRuntime'
import type { Runtime } from './phone'

/** The only door to the phone. */
export const runtime: Runtime = window.phoneRuntime ?? browserRuntime()
