/*
 * Has a real browser compile the shaders of the materials and checks the outcome from outside,
 * through spies on the console and on WebGL. The first test goes through kinds, textures, lights
 * and targets and expects no reported failure. The second pretends that the GPU has few texture
 * units and counts the samplers in the program that was linked. Spies are set before the calls
 * they watch and restored at the end.
 */
import { expect, test, vi } from 'vitest'
import { batchOf } from '../../../test/fixtures/packedBoxes'
import { CONTEXTS, makeRenderer } from '../../../test/fixtures/renderer'
import {
  BoxGeometry,
  CubeTexture,
  DirectionalLight,
  Matrix4,
  Mesh,
  OrthographicCamera,
  PointLight,
  Scene,
  SpotLight,
  Texture,
} from '../../foundation/three'
import { RenderTarget } from '../RenderTarget'
import { OmbrelMaterial } from './OmbrelMaterial'
import { OMBREL_TYPES, type OmbrelType } from './ombrelProperties'

/** The browser's compiler judges: the renderer tells of each program that doesn't work. */
test.each(CONTEXTS)('%s takes all kinds of physical materials, with any of their textures', (kind) => {
  const failures = vi.spyOn(console, 'error')
  const renderer = makeRenderer(kind, 8)
  const color = new RenderTarget(8, 8, { texels: 'rgb' })
  const depths = new RenderTarget(8, 8, { texels: 'float', holds: 'normalDepth' })
  const ids = new RenderTarget(8, 8, { texels: 'rgb', holds: 'id' })
  // The browser judges a call by its programs and textures also when it draws nothing.
  const geometry = new BoxGeometry()
  geometry.setDrawRange(0, 0)
  // Shows that draw calls were really issued. If the renderer skipped the empty geometry, no
  // program would be judged and the test would pass for nothing.
  const calls = vi.spyOn(renderer.context, 'drawElements')
  const environment = Object.assign(new CubeTexture(), { GammaEncoded: true })

  // Draws one combination. A rich one adds a light of each of three sorts, an environment, tone
  // mapping and the outputs for normals and ids; a plain one has none of these and writes to the
  // colour target alone.
  const draw = (type: OmbrelType, maps: readonly string[], isRich: boolean) => {
    const material = new OmbrelMaterial(type)
    for (const name of maps) Object.assign(material, { [name]: new Texture() })
    Object.assign(material, { takesLighting: true, mrtNormals: isRich, mrtIdBuffer: isRich })
    renderer.lighting.change({
      lights: isRich ? [new DirectionalLight(), new PointLight(), new SpotLight()] : [],
      environment: isRich ? environment : null,
      toneMap: isRich ? 1 : 0,
    })
    // Only WebGL 2 gets the float target for normals and depth; the other contexts draw colour and
    // ids.
    const all = kind === 'webgl2' ? [color, depths, ids] : [color, ids]
    const camera = new OrthographicCamera(-1, 1, 1, -1, -5, 5)
    renderer.render(new Scene().add(new Mesh(geometry, material)), camera, isRich ? all : color)
  }
  for (const type of OMBREL_TYPES) {
    const { mapNames } = new OmbrelMaterial(type)
    // Four draws for each kind: without textures and with all of them, each plain and rich.
    for (const maps of [[], mapNames]) for (const isRich of [false, true]) draw(type, maps, isRich)
    // The `surface` rows are the same for all kinds, so their textures are tried one at a time
    // only with the opaque kind. The other kinds try just their own textures singly.
    const own = type === 'OmbrelOpaque' ? mapNames : mapNames.filter((name) => !name.startsWith('surface'))
    for (const name of own) draw(type, [name], true)
  }
  expect(calls).toHaveBeenCalled()
  expect(failures.mock.calls).toEqual([])
  expect(renderer.context.getError()).toBe(0)
  renderer.dispose()
  vi.restoreAllMocks()
})

test.each([16, 8])('a GPU that reads %i textures at once does without the last maps', (most) => {
  const { getParameter } = WebGL2RenderingContext.prototype
  vi.spyOn(WebGL2RenderingContext.prototype, 'getParameter').mockImplementation(function (
    this: WebGL2RenderingContext,
    name,
  ) {
    return name === this.MAX_TEXTURE_IMAGE_UNITS ? most : getParameter.call(this, name)
  })
  const renderer = makeRenderer('webgl2', 8)
  const { context: gl } = renderer
  const linked = vi.spyOn(gl, 'linkProgram')
  const cube = Object.assign(new CubeTexture(), { GammaEncoded: true })
  renderer.lighting.change({ lights: [new DirectionalLight()], environment: cube, irradiance: cube })
  const material = Object.assign(new OmbrelMaterial('OmbrelLayered'), {
    takesLighting: true,
    mrtIdBuffer: true,
  })
  // The table has 14 rows for this kind that take a texture, 6 of the surface and 8 of its own.
  // With the two cube maps on top, 8 units can't hold them all.
  for (const name of material.mapNames) Object.assign(material, { [name]: new Texture() })
  const targets = [new RenderTarget(8, 8), new RenderTarget(8, 8, { texels: 'rgb', holds: 'id' })]
  renderer.render(batchOf([{ matrix: new Matrix4(), material }]), new OrthographicCamera(), targets)

  const [program] = linked.mock.lastCall as [WebGLProgram]
  // Active uniforms are those the linked program really uses, so a sampler that the compiler has
  // dropped isn't counted.
  const count = gl.getProgramParameter(program, gl.ACTIVE_UNIFORMS)
  const uniforms = Array.from({ length: count }, (_, i) => gl.getActiveUniform(program, i) as WebGLActiveInfo)
  const samplers = uniforms.filter(({ type }) => type === gl.SAMPLER_2D || type === gl.SAMPLER_CUBE)
  // That of the places belongs to the vertices.
  expect(samplers.filter(({ name }) => name !== 'places').length).toBe(most)
  // Among the rows that take a texture this one is fifth, early enough to survive even with 8
  // units.
  expect(samplers.map(({ name }) => name)).toContain('layered_diffuse_map')
  renderer.dispose()
  vi.restoreAllMocks()
})
