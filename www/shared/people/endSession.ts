import { forgetPhotos } from '../photos/unsentPhotos'
import { stored } from './session'

/** Also what was typed and taken for forms, and not sent. */
export function endSession(): void {
  localStorage.clear()
  sessionStorage.clear()
  forgetPhotos()
  // The user wants it so: nobody is led back to this page.
  stored.myData = undefined
}
