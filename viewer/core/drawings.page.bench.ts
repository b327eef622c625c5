/*
 * Measures what small changes to a loaded drawing cost the graphics card. Spies on the WebGL
 * context count linked programs and uploaded bytes while each change runs and settles, and both
 * sums go to figure beside the values wanted.
 */
import { test, vi } from 'vitest'
import { figure } from '../../test/figure'
import { loadSample, openViewer, settled } from '../../test/fixtures/pageViewer'

const LAYER_MASK = 65_536
const MASK_ROW = 4096

test('changes in a drawing', async () => {
  localStorage.clear()
  const viewer = openViewer()
  await loadSample(viewer, 'officePlan/floor')
  // Selected before the spies exist, so that the later selection only adds a second object to a
  // first.
  viewer.select([1])
  await settled(viewer)
  const gl = viewer.impl.glrenderer().context
  const links = vi.spyOn(gl, 'linkProgram')
  const uploads = (['texImage2D', 'texSubImage2D', 'bufferData'] as const).map((name) => vi.spyOn(gl, name))

  const changes: [name: string, change: () => void, bytes: number][] = [
    ['a layer switched', () => viewer.activateLayerState('仅结构'), LAYER_MASK],
    ['other viewports dimmed', () => viewer.impl.updateViewportId(1), 0],
    ['one more object selected', () => viewer.select([1, 2]), MASK_ROW],
  ]
  for (const [name, change, bytes] of changes) {
    change()
    await settled(viewer)
    // Only arguments that are views of a buffer have bytes to count; sizes, formats and nulls drop
    // out.
    const sent = uploads.flatMap(({ mock }) => mock.calls.flat() as unknown[]).filter(ArrayBuffer.isView)
    figure(`${name}: programs linked`, links.mock.calls.length, 0)
    figure(
      `${name}: bytes sent to the GPU`,
      sent.reduce((sum, { byteLength }) => sum + byteLength, 0),
      bytes,
    )
    for (const upload of uploads) upload.mockClear()
  }
  viewer.finish()
})
