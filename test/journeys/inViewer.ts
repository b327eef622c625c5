/*
 * Lets a test act on the viewer inside an open page, and wait that way until its model has loaded.
 */
import type { Page } from 'playwright'
import { expect } from 'vitest'
import type { Viewer3D } from '../../viewer/core/Viewer3D'

/** Runs in the page, with its viewer. */
export function inViewer<Result>(page: Page, act: (viewer: Viewer3D) => Result): Promise<Awaited<Result>> {
  // The function travels as source text, so it cannot use variables of the test around it.
  return page.evaluate(
    `(${act})(document.querySelector('.canvas-wrap canvas').viewer)`,
  ) as unknown as Promise<Awaited<Result>>
}

export const whenLoaded = (page: Page) =>
  expect.poll(() => inViewer(page, (viewer) => viewer.model?.isLoadDone())).toBe(true)
