/*
 * Checks how line materials get their colour, and that a finished load moves surfaces back for a
 * model with lines.
 */
import { expect, test, vi } from 'vitest'
import { engineWithModel } from '../../test/fixtures/drawnFrames'
import { Color } from '../foundation/three'
import { LineMaterial } from '../render/LineMaterial'
import { JovBufferGeometry } from '../scene/JovBufferGeometry'

test('lines have the colour of their material, or one for each point, and surfaces make way for them', () => {
  const { engine } = engineWithModel()
  const paint = { color: new Color('red') }
  vi.spyOn(engine.matman(), 'findMaterial').mockReturnValue(paint as never)
  const materialOf = (attributes: object) => {
    // Empty objects will do as attributes, since only the presence of the color key decides.
    const lines = Object.assign(new JovBufferGeometry(), { isLines: true, attributes })
    return engine.setupMesh(engine.model!, lines, '1').material as LineMaterial
  }
  expect(materialOf({})).toMatchObject({ vertexColors: false, color: paint.color })
  expect(materialOf({ color: {} })).toMatchObject({ vertexColors: true, color: new LineMaterial().color })

  // Those that lie on a surface would vanish in it here and there.
  const togglePolygonOffset = vi.fn()
  // The lines set up above count here: without a line material for this model, the offset wouldn't
  // be asked for.
  Object.assign(engine.matman(), { togglePolygonOffset })
  engine.onLoadComplete(engine.model!)
  expect(togglePolygonOffset).toHaveBeenCalledWith(true)
})
