/** For pages that load the viewer by a script tag: name this file in a `/// <reference path="…" />`. */
import * as viewer from './kelvoran-viewer.mjs'

declare global {
  namespace Kelvoran {
    export import Viewing = viewer
  }
}
