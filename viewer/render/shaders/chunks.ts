import { ombrelValues } from '../ombrel/ombrelValues'
import { includeChunks } from '../ShaderRecord'

const files = import.meta.glob<string>('./chunks/*.glsl', { query: '?raw', import: 'default', eager: true })

const chunks: Record<string, string> = {
  ...Object.fromEntries(
    Object.entries(files).map(([path, text]) => [path.slice('./chunks/'.length, -'.glsl'.length), text]),
  ),
  ombrelValues,
}

/** The text with `chunks/NAME.glsl` in the place of every line `#include <NAME>`. */
export function withChunks(source: string): string {
  return includeChunks(source, chunks)
}
