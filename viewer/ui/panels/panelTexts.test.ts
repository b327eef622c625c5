/*
 * Checks how panel texts are cut into links, and where a searched text stands in another, each by
 * a table of examples.
 */
import { expect, test } from 'vitest'
import { placesOf } from './markText'
import { findLinks } from './webLinks'

/** Links in brackets; those without a scheme get one. */
test.each([
  [
    'see https://a.example/x?y=1, or ftp://b.example.',
    'see [https://a.example/x?y=1], or [ftp://b.example].',
  ],
  ['见www.a.example，或 WWW.b.example/x.', '见[www.a.example]，或 [WWW.b.example/x.]'],
  ['http://www.a.example', '[http://www.a.example]'],
  ['x/www.a.example, javascript://www.a.example', 'x/www.a.example, javascript://www.a.example'],
  ['http:// and www.', 'http:// and www.'],
])('%s', (text, expected) => {
  const pieces = findLinks(text)
  // Joining all pieces again also proves that no character is lost between links.
  expect(pieces.map(({ text, href }) => (href ? `[${text}]` : text)).join('')).toBe(expected)
  for (const { text, href } of pieces) expect([undefined, text, `http://${text}`]).toContain(href)
})

// In "aaa aa" the places 0 and 1 fail because another "a" touches them; the search moves on by one
// character and finds 4.
test.each([
  ['wall', 'Wall, wall-3 and walls, drywall', [0, 6]],
  ['墙', '内墙 [墙1]', [1, 4]],
  ['墙1', '外墙1 墙12', [1]],
  ['(a+b).', 'x(A+B).y', [1]],
  ['aa', 'aaa aa', [4]],
])('"%s" in "%s"', (searched, text, places) => expect(placesOf(searched, text)).toEqual(places))
