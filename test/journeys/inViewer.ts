import type { Page } from 'playwright'
import { expect } from 'vitest'
import type { Viewer3D } from '../../viewer/core/Viewer3D'

/** Runs in the page, with its viewer. */
export function inViewer<Result>(page: Page, act: (viewer: Viewer3D) => Result): Promise<Result> {
  return page.evaluate(
    `(${act})(document.querySelector('.canvas-wrap canvas').viewer)`,
  ) as unknown as Promise<Result>
}

export const whenLoaded = (page: Page) =>
  expect.poll(() => inViewer(page, (viewer) => viewer.model?.isLoadDone()), { timeout: 40_000 }).toBe(true)
