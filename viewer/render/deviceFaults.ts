import type { GlimmetWebGLRenderer } from './GlimmetWebGLRenderer'
import { RenderTarget } from './RenderTarget'

/** What some devices promise, they can't do. */
export function canDrawDepths(renderer: GlimmetWebGLRenderer): boolean {
  const probe = new RenderTarget(1, 1, { texels: 'float' })
  const works = renderer.verifyTargetWorks(probe)
  probe.dispose()
  return works
}

/** Firefox under Mac OS says that it can draw into several targets, and doesn't. */
export function isMRTBroken(): boolean {
  const userAgent = globalThis.navigator?.userAgent ?? ''
  return /Firefox/.test(userAgent) && /Mac OS/.test(userAgent)
}
