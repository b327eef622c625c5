import { forgetPhotos } from '../photos/unsentPhotos'
import { stored } from './session'

/** Also what was typed and taken for forms, and not sent. */
export function endSession(): void {
  localStorage.clear()
  sessionStorage.clear()
  forgetPhotos()
  // The user wants it so: nothing of this page is kept for them.
  stored.myData = undefined
}
