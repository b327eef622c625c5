/*
 * Runs labels and dashed lines in a real page, from first showing through resizing and turning
 * away to stop, replay and destroy. The animator is stepped by hand, while `settled` is awaited
 * before anything that depends on a drawn frame is read.
 */
import { expect, test } from 'vitest'
import { loadBlockHouse } from '../../../test/fixtures/blockHouse'
import { COARSE, openViewer, setPixelRatio, settled } from '../../../test/fixtures/pageViewer'
import { KeyFrameAnimator } from './KeyFrameAnimator'

/**
 * Parsed as HTML, this would make an image whose error handler changes the page's title. It must
 * show up as plain text.
 */
const HOSTILE = '<img src=x onerror="document.title=1">'

/** One key that holds for the whole second. */
const track = (type: string, key: object, rest: object = {}) => ({
  type,
  hierarchy: [{ keys: [0, 0.5, 1].map((time) => ({ time, ...key })) }],
  ...rest,
})

test('labels and lines over the model come, go and come back; a file writes nothing into the page', async () => {
  const viewer = openViewer()
  // An element of the page whose id equals the `name` of the first label. Its text must survive.
  const own = document.createElement('div')
  own.id = 'own'
  own.textContent = 'untouched'
  document.body.append(own)
  setPixelRatio(viewer, COARSE)
  await loadBlockHouse(viewer)
  await settled(viewer)
  const { min, max } = viewer.impl.getVisibleBounds()
  const animator = new KeyFrameAnimator(viewer.impl, viewer.model!, {
    duration: 1,
    animations: [
      track('annotation', { pos: max.toArray(), text: HOSTILE, vis: 1 }, { name: 'own' }),
      track('annotation', { pos: max.toArray(), vis: 1 }),
      track('polyline', { points: [min.toArray(), max.toArray()], vis: 1 }),
      track('polyline', { points: [max.toArray(), min.toArray()], vis: 1 }),
    ],
  })
  const shown = () => {
    const label = viewer.container.querySelector<HTMLElement>('.kelv-annotation')
    const lines = viewer.impl.overlayScenes.get('polyline')?.scene.children.length ?? 0
    return [label?.style.visibility, label?.textContent, lines]
  }
  animator.play()
  animator.update(0.4)
  expect(shown()).toEqual(['visible', HOSTILE, 2])
  expect([own.textContent, viewer.container.querySelector('[src=x]')]).toEqual(['untouched', null])
  await settled(viewer)
  // Zero is WebGL's code for no error.
  expect(viewer.impl.glrenderer().context.getError()).toBe(0)

  const labels = Array.from(viewer.container.querySelectorAll<HTMLElement>('.kelv-annotation'))
  const places = () => labels.map((label) => label.querySelector('img')?.style.translate)
  const [place, placeWithoutText] = places()
  // Both labels hang on the same corner, so missing text may not shift the place.
  expect(placeWithoutText).toBe(place)
  const page = viewer.container.parentElement as HTMLElement
  page.style.width = '300px'
  viewer.resize()
  await settled(viewer)
  const { x, y } = viewer.worldToClient(max)
  // The image's translate must follow the corner after resizing, 24 pixels above it. A precision
  // of -0.5 allows about 1.6 pixels of difference.
  expect(
    places()[0]
      ?.match(/[\d.]+/g)
      ?.map(Number),
  ).toEqual([expect.closeTo(x, -0.5), expect.closeTo(y - 24, -0.5)])
  const { position, target } = viewer.getCamera()
  // The new target is the old one mirrored through the camera's position. The camera looks the
  // opposite way, and the corner is behind it.
  viewer.navigation.setView(position.clone(), position.clone().multiplyScalar(2).sub(target))
  await settled(viewer)
  expect(labels.map(({ hidden }) => hidden)).toEqual([true, true])

  animator.stop()
  expect(shown()).toEqual([undefined, undefined, 0])
  // After `stop` the tracks start afresh, but time goes on from 0.4, so this step ends at 0.8,
  // before the end.
  animator.play()
  animator.update(0.4)
  expect(shown()).toEqual(['visible', HOSTILE, 2])
  animator.destroy()
  expect(shown()).toEqual([undefined, undefined, 0])
  viewer.finish()
})
