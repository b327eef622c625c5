import { Vector2, Vector4 } from '../../foundation/three'
import type { Sampled, Uniform } from '../ShaderRecord'
import { defineShader } from './defineShader'
import lineFragment from './line.frag.glsl?raw'
import lineVertex from './line.vert.glsl?raw'

const sampled = (): Uniform<Sampled> => ({ value: null })

/** Drawings, and the outlines of cuts. Places and ids come with the vertices. */
export const LineShader = defineShader({
  uniforms: {
    /** Device pixels in one unit of the drawing, and half a pixel in these units. */
    pixelsPerUnit: { value: 1 },
    aaRange: { value: 0.5 },
    /** Of the picture, in pixels. Lines in space find their scale by its height; those of a sheet its pixels by both. */
    deviceWidth: { value: 0 },
    deviceHeight: { value: 1 },
    opacity: { value: 1 },
    /** Other viewports of the sheet are dimmed; 0 dims none. */
    viewportId: { value: 0 },
    tLayerMask: sampled(),
    tRaster: sampled(),
    tSelectionTexture: sampled(),
    vSelTexSize: { value: new Vector2(4096, 1) },
    selectionColor: { value: new Vector4(0, 0, 1, 1) },
  },
  vertexShader: lineVertex,
  fragmentShader: lineFragment,
  outputs: ['color', 'id'],
})
