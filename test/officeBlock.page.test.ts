/*
 * Draws the lobby of an office building in a real browser, once with `renderOmbrel` and once
 * without, and saves pictures of it whole and cut open. One viewer serves both rounds, so the
 * section tool and the model are cleared after each. The checks concern the materials on the cut
 * faces and errors of WebGL; how the pictures look is left to the eye.
 */
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import { page } from 'vitest/browser'
import type { SectionExtension } from '../viewer/extensions/section/SectionExtension'
import { SECTION } from '../viewer/extensions/section/SectionTool'
import { type Mesh, Vector3 } from '../viewer/foundation/three'
import { GuiViewer3D } from '../viewer/full'
import type { OmbrelMaterial } from '../viewer/render/ombrel/OmbrelMaterial'
import { OMBREL_TYPES } from '../viewer/render/ombrel/ombrelProperties'
import { COARSE, loadSample, setPixelRatio, settled } from './fixtures/pageViewer'

/** The office block by both descriptions of its materials. The pictures stay in `data/pictures/`, to be looked at. */

let viewer: GuiViewer3D

beforeAll(async () => {
  localStorage.clear()
  await page.viewport(480, 360)
  const host = document.createElement('div')
  host.style.cssText = 'width:480px;height:360px'
  document.body.append(host)
  viewer = new GuiViewer3D(host)
  expect(viewer.start()).toBe(0)
})

afterEach(() => {
  viewer.toolController.deactivateTool(SECTION)
  viewer.impl.unloadCurrentModel()
})

afterAll(async () => {
  viewer.finish()
  await page.viewport(375, 700)
})

test.each([true, false])('its lobby, whole and cut, with renderOmbrel %s', async (renderOmbrel) => {
  viewer.setRenderOmbrel(renderOmbrel)
  // Only the pictures that are kept need all their pixels.
  setPixelRatio(viewer, COARSE)
  await loadSample(viewer, 'office')
  // A vector of its own, as `keep` needs it for both pictures.
  const offset = new Vector3().copy(viewer.model?.getData().globalOffset as Vector3)
  const keep = async (name: string, eye: Vector3, target: Vector3) => {
    // The views are given in the building's coordinates, while the viewer's lack the offset. `sub`
    // changes its vector, so callers must pass new ones.
    viewer.navigation.setView(eye.sub(offset), target.sub(offset))
    viewer.navigation.setCameraUpVector(new Vector3(0, 0, 1))
    setPixelRatio(viewer, 1)
    await settled(viewer)
    await page.screenshot({ path: `../data/pictures/${name}${renderOmbrel ? 'Ombrel' : 'Simple'}.png` })
    setPixelRatio(viewer, COARSE)
  }
  await keep('lobby', new Vector3(24.8, 0.3, 1.9), new Vector3(20, 7, 0.4))

  const section = viewer.getExtension('Kelvoran.Section') as SectionExtension
  section.setSectionStyle('X')
  const caps = () => (viewer.impl.sceneAfter.getObjectByName('section')?.children[0].children ?? []) as Mesh[]
  const found = () =>
    new Set(caps().map(({ material }) => (material as unknown as OmbrelMaterial).ombrelType))
  await expect.poll(() => caps().length).toBeGreaterThan(0)
  // Caps without a type are left out. With `renderOmbrel`, each type must be on some cap; without
  // it, on none.
  await expect
    .poll(() => [...found()].filter(Boolean).sort())
    .toEqual(renderOmbrel ? [...OMBREL_TYPES].sort() : [])
  await keep('lobbyCut', new Vector3(32, -4, 5), new Vector3(21.6, 6, 2))
  // 0 is WebGL's NO_ERROR.
  expect(viewer.impl.glrenderer().getContext().getError()).toBe(0)
})
