const LETTERS = 'abcdefghijklmnopqrstuvwxyz'
const FUNCTION_KEYS = 12

type Characters<Text extends string> = Text extends `${infer First}${infer Rest}`
  ? First | Characters<Rest>
  : never
type Letter = Characters<typeof LETTERS>
type FunctionKey = `F${1 | 2 | 3 | 4 | 5 | 6 | 7 | 8 | 9 | 10 | 11 | 12}`

/**
 * Key names to `keyCode` values. Names with MOZ are the codes that some browsers report for the same key.
 */
export const KeyCode = {
  BACKSPACE: 8,
  TAB: 9,
  ENTER: 13,
  SHIFT: 16,
  CONTROL: 17,
  ALT: 18,
  ESCAPE: 27,
  SPACE: 32,
  PAGEUP: 33,
  PAGEDOWN: 34,
  END: 35,
  HOME: 36,
  LEFT: 37,
  UP: 38,
  RIGHT: 39,
  DOWN: 40,
  INSERT: 45,
  DELETE: 46,
  ZERO: 48,
  SEMICOLONMOZ: 59,
  EQUALSMOZ: 61,
  LCOMMAND: 91,
  RCOMMAND: 93,
  DASHMOZ: 109,
  DASHMOZNEW: 173,
  SEMICOLON: 186,
  EQUALS: 187,
  COMMA: 188,
  DASH: 189,
  PERIOD: 190,
  SLASH: 191,
  LBRACKET: 219,
  RBRACKET: 221,
  SINGLEQUOTE: 222,
  COMMANDMOZ: 224,
  ...(Object.fromEntries([...LETTERS].map((letter, i) => [letter, 65 + i])) as Record<Letter, number>),
  ...(Object.fromEntries(Array.from({ length: FUNCTION_KEYS }, (_, i) => [`F${i + 1}`, 112 + i])) as Record<
    FunctionKey,
    number
  >),
}
