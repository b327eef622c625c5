import type * as built from './full'
import type * as declared from './host/kelvoran-viewer.mjs'

/** What pages hand to a function is what they know of it, which is less than the function is made for. */
type Taken<Library> = {
  [Name in keyof Library]: Library[Name] extends (...given: infer Given) => infer Answer
    ? { call(...given: Given): Answer }['call']
    : Library[Name]
}

type Keeps<Promised, _Built extends Promised> = true

/** Doesn't compile once the library no longer does what `host/kelvoran-viewer.d.mts` tells pages. */
export type HostPromise = Keeps<Taken<typeof declared>, Taken<typeof built>>

/** Says which error code pages aren't told of: the message of the other one would only name the viewer. */
export type ErrorPromise = Keeps<
  never,
  Exclude<keyof typeof built.ErrorCodes, keyof typeof declared.ErrorCodes>
>
