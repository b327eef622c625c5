const files = import.meta.glob<string>('./chunks/*.glsl', { query: '?raw', import: 'default', eager: true })

const INCLUDE = /^[ \t]*#include <(\w+)>/gm

/** Puts the text of `chunks/NAME.glsl` in the place of each line `#include <NAME>`. Chunks may include others. */
export function includeChunks(source: string): string {
  return source.replace(INCLUDE, (_, name: string) => {
    const text = files[`./chunks/${name}.glsl`]
    if (text === undefined) throw new Error(`No shader chunk "${name}"`)
    return includeChunks(text)
  })
}
