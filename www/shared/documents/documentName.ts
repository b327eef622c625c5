export interface DocumentName {
  /** Without folders and extension. */
  name: string
  /** With its dot; empty when there is none. */
  extension: string
}

export function documentName(file: string): DocumentName {
  const whole = file.slice(file.lastIndexOf('/') + 1)
  const dot = whole.lastIndexOf('.')
  return dot < 0 ? { name: whole, extension: '' } : { name: whole.slice(0, dot), extension: whole.slice(dot) }
}
