import { Q2DLoader } from './Q2DLoader'
import { VktLoader } from './VktLoader'

/** What classic host pages find of this floor, by the path of the namespace. */
export const published = {
  'Kelvoran.Viewing.Private': {
    Q2DLoader,
    VktLoader,
  },
}
