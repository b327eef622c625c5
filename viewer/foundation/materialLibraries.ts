/*
 * Asks one service for two base addresses, independently of each other, and puts the answers into
 * `runtime`. Until an answer comes, and after a failed or empty one, the root that was there
 * before stays in use.
 */
import { buildFlags } from './buildFlags'
import { deployment } from './deployment'
import { runtime } from './runtime'
import { stderr } from './stderr'

/** Asks where the textures of the two shared material libraries lie. Nobody waits for the answers. */
export function initializeNuvex(): void {
  const isUnderDevelopment = buildFlags.ENABLE_DEBUG && runtime.env === 'Local' && runtime.auth !== true
  if (isUnderDevelopment || runtime.offline || !deployment.materialLibrary) return
  void findRoot('nuvex').then((root) => {
    runtime.NUVEX_ROOT = root ?? runtime.NUVEX_ROOT
  })
  void findRoot('ombrel').then((root) => {
    runtime.OMBREL_ROOT = root ?? runtime.OMBREL_ROOT
  })
}

async function findRoot(family: 'nuvex' | 'ombrel'): Promise<string | undefined> {
  try {
    const response = await fetch(`${deployment.materialLibrary}/StaticContent/BaseAddress?family=${family}`)
    const { url } = await response.json()
    if (!url) return undefined
    const root = `${url.replace('http://', 'https://')}/`
    stderr(`${family === 'nuvex' ? 'Nuvex' : 'Ombrel'} root is: ${root}`)
    return root
  } catch (error) {
    // Ends every failure here, be it the network or an answer that is no JSON, as the callers
    // don't catch any.
    stderr(error)
    return undefined
  }
}
