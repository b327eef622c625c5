import type { ViewerMaterial } from '../ViewerMaterial'

/** What an object is drawn with when all are drawn with one material. The surfaces that close a cut stay whole. */
export function chooseMaterial(
  own: ViewerMaterial | null,
  override: ViewerMaterial | null,
): ViewerMaterial | null {
  if (!override) return own
  return (!own?.cutplanes?.length && override._noCutplanesMaterial) || override
}
