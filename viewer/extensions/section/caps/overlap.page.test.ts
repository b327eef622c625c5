/*
 * Cuts two overlapping boxes and reads back from a screenshot which paint is seen where. The boxes
 * are equally high and stand at the same height, so their cuts lie in one plane and neither is
 * nearer to the camera.
 */
import { expect, test } from 'vitest'
import { openGuiViewer } from '../../../../test/fixtures/guiViewer'
import { settled } from '../../../../test/fixtures/pageViewer'
import { box } from '../../../../test/fixtures/tinyPackage'
import { Vector3 } from '../../../foundation/three'
import type { SectionExtension } from '../SectionExtension'

test('a cut shows one of two objects that overlap, and not patches of both', async () => {
  const { viewer, close } = await openGuiViewer('overlap', {
    meshes: [box([26, 24, 2]), box([11, 9, 2])],
    materials: [{ color: [1, 1, 1] }, { color: [0.3, 0.3, 0.3] }],
    objects: [
      { name: 'Site', parts: [] },
      { name: 'Ground', parent: 1, parts: [{ mesh: 0, material: 0 }] },
      { name: 'Foundation', parent: 1, parts: [{ mesh: 1, material: 1, place: { at: [7, 8, 0] } }] },
    ],
  })
  const { impl, navigation } = viewer
  navigation.setView(new Vector3(-20, -29, 16), new Vector3())
  ;(viewer.getExtension('Kelvoran.Section') as SectionExtension).setSectionStyle('Z')
  // The cut is not there at once, and a picture taken too early would lack it.
  await expect.poll(() => impl.sceneAfter.children.length).toBe(1)
  await settled(viewer)

  const picture = await createImageBitmap(await (await fetch(viewer.getScreenShot() as string)).blob())
  const context = new OffscreenCanvas(picture.width, picture.height).getContext('2d')
  context?.drawImage(picture, 0, 0)
  /** Between two lines of the hatch. */
  const lightest = (x: number, y: number) => {
    // Twelve pixels in a row, of which only the red is compared. The lightest tells the white
    // ground from the dark foundation even if a hatch line runs through.
    const { data = [] } = context?.getImageData(x, y, 12, 1) ?? {}
    return Math.max(...data.filter((_, i) => i % 4 === 0))
  }
  const paints = new Set<string>()
  // 19 by 7 places, half a unit apart.
  for (let x = -4.5; x <= 4.5; x += 0.5) {
    for (let y = -3.5; y < 0; y += 0.5) {
      const place = impl.worldToClient(new Vector3(x, y, 0))
      paints.add(lightest(place.x, place.y) > 220 ? 'ground' : 'foundation')
    }
  }
  // Either object may win, but it has to be the same one at all places.
  expect(paints.size).toBe(1)
  await close()
})
