/** Texts and links in reading order. */
export type Hint = (string | { text: string; href: string })[]

export interface ShownError {
  title: string
  message: string
  hints: Hint[]
}

/** Shows errors in front of the viewer. */
export interface ErrorView {
  /** A list gives one box for all of `reportErrors`. */
  show(container: HTMLElement, imageClass: string, error: ShownError | ShownError[]): void
  /** Closes the newest box; false when none is open. */
  dismiss(): boolean
}
