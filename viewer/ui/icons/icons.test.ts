/*
 * Compares the icon classes in the stylesheet with the SVG files beside it; both lists are sorted,
 * so only a missing or surplus name fails.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'

test('each icon has the class that its name promises', () => {
  const styles = readFileSync('viewer/ui/icons/icons.css', 'utf8')
  const classes = Array.from(styles.matchAll(/\.kelv-icon-([a-z-]+)::before/g), ([, name]) => `${name}.svg`)
  expect(classes.sort()).toEqual(
    readdirSync('viewer/ui/icons')
      .filter((file) => file.endsWith('.svg'))
      .sort(),
  )
})
