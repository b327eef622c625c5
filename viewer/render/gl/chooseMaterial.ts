import { DoubleSide } from '../../foundation/three'
import type { ViewerMaterial } from '../ViewerMaterial'

/**
 * What an object is drawn with when all are drawn with one material. The surfaces that close a cut stay whole, and what
 * is seen from both sides is drawn so.
 */
export function chooseMaterial(
  own: ViewerMaterial | null,
  override: ViewerMaterial | null,
): ViewerMaterial | null {
  if (!override) return own
  const stand = (!own?.cutplanes?.length && override._noCutplanesMaterial) || override
  return (own?.side === DoubleSide && stand.twoSided) || stand
}
