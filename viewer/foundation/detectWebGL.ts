/**
 * Whether the page can draw with the GPU: 1 when it can, 0 when the interface is there but gives no context,
 * -1 when there is none.
 */
export function detectWebGL(): -1 | 0 | 1 {
  if (!('WebGLRenderingContext' in globalThis)) return -1
  const canvas = document.createElement('canvas')
  for (const name of ['webgl2', 'webgl', 'experimental-webgl']) {
    try {
      const gl = canvas.getContext(name) as WebGLRenderingContext | null
      if (!gl?.getParameter) continue
      // A browser keeps about 16 contexts and ends the oldest: this one must not cost a running viewer its own.
      gl.getExtension('WEBGL_lose_context')?.loseContext()
      return 1
    } catch {
      // The next name may work.
    }
  }
  return 0
}
