/*
 * Checks how the pictures of a package reach its materials, from resizing and sharing to unloading
 * and failure. Each test converts the materials of a small package first and loads their textures
 * second, because loading hands its maps to materials that must already exist. Pictures arrive
 * after loadTextures has returned, so the tests poll for a map before they compare anything. Most
 * go through one manager of their own, and the pictures are made on the spot, so no image files
 * are needed.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { materialManager, packageOf, simpleMaterial } from '../../test/fixtures/materialManager'
import type { PhongMaterial } from '../render/PhongMaterial'
import type { MaterialMap } from '../render/ViewerMaterial'
import { JovBufferGeometry } from '../scene/JovBufferGeometry'
import type { PackageData } from '../scene/PackageData'
import type { MaterialDefinition } from '../shared/modelPackage'
import type { PackageOmbrelMaterial } from './PackageMaterial'

// Gives console.warn back after the tests that silence it.
afterEach(() => {
  vi.restoreAllMocks()
})

/** A picture that lies at an address of its own, which takes the place of one beside the package. */
function picture(width: number, height: number): Promise<string> {
  const canvas = new OffscreenCanvas(width, height)
  // The context is asked for only for its effect: a browser may refuse to encode a canvas that has
  // none. Nothing is drawn, as only the size matters here.
  canvas.getContext('2d')
  return canvas.convertToBlob().then((blob) => URL.createObjectURL(blob))
}

/** Both materials show the picture; the first one as relief, too. */
async function load(width: number, height: number) {
  // One address serves three slots, two diffuse and one bump. The function returns without waiting
  // for the maps, so callers can look at the materials before the pictures arrive.
  const uri = await picture(width, height)
  const { manager, host } = materialManager()
  const wall = simpleMaterial({}, { generic_diffuse: uri, generic_bump: uri })
  const data = packageOf({ wall, roof: simpleMaterial({}, { generic_diffuse: uri }) }, { basePath: '' })
  manager.convertMaterials(data)
  manager.loadTextures(data)
  const [first, second] = ['wall', 'roof'].map((id) => manager.findMaterial(data, id) as PhongMaterial)
  return { manager, host, data, first, second }
}

// Both sides end as powers of two, and none grows. A side that already is one can still shrink:
// 256 x 300 becomes 128 x 256. A side of 1 stays 1.
it.each([
  [300, 200, 256, 128],
  [256, 300, 128, 256],
  [64, 32, 64, 32],
  [1, 3, 1, 2],
])('a picture of %i x %i becomes one of %i x %i', async (width, height, newWidth, newHeight) => {
  const { first } = await load(width, height)
  await expect.poll(() => first.map).toBeTruthy()
  expect(first.map?.image).toMatchObject({ width: newWidth, height: newHeight })
})

it('materials share a picture, and are drawn with it from the next frame', async () => {
  const { manager, host, first, second } = await load(64, 64)
  // Arriving maps must leave the versions alone; updateMaterials is what raises them.
  const versions = [first.version, second.version]
  await expect.poll(() => first.map && first.bumpMap).toBeTruthy()
  expect(second.map).toBe(first.map)
  // The same picture needs two texture objects here, since colour and relief differ in anisotropy,
  // 8 against 1.
  expect(first.bumpMap).not.toBe(first.map)
  expect([first.map?.anisotropy, first.bumpMap?.anisotropy]).toEqual([8, 1])
  expect([first.version, second.version]).toEqual(versions)

  manager.updateMaterials()
  expect(first.version).toBeGreaterThan(versions[0])
  expect(second.version).toBeGreaterThan(versions[1])
  expect(host.redraw).toHaveBeenCalled()
  // Forgets the first redraw, so that the second update is judged alone: with nothing new to show
  // it must ask for none.
  host.redraw.mockClear()
  manager.updateMaterials()
  expect(host.redraw).not.toHaveBeenCalled()
})

// No bump picture is given, so a relief can only come from the colour map. It does for a pattern
// with a depth other than 0, whether the geometry is known before the picture or after it.
it.each([
  ['before', 0.5, true],
  ['after', 0.5, true],
  ['before', 0, false],
])('bricks whose geometry comes %s their picture, with a depth of %d', async (order, depth, isRelief) => {
  const { manager } = materialManager()
  const scalars = { generic_bump_amount: { values: [depth] } }
  const wall = simpleMaterial({ properties: { scalars } }, { generic_diffuse: await picture(8, 8) })
  const data = packageOf({ wall }, { basePath: '' })
  manager.convertMaterials(data)
  const material = manager.findMaterial(data, 'wall') as PhongMaterial
  const takeGeometry = () => {
    const geometry = new JovBufferGeometry()
    // The isPattern flag on the uv attribute is what marks the geometry as bricks for the
    // material.
    geometry.attributes.uv = { itemSize: 2, bytesPerItem: 4, normalize: false, isPattern: true }
    manager.applyGeometryFlagsToMaterial(material, geometry)
  }
  if (order === 'before') takeGeometry()
  manager.loadTextures(data)
  await expect.poll(() => material.map).toBeTruthy()
  if (order === 'after') takeGeometry()
  expect(material.bumpMap).toBe(isRelief ? material.map : null)
})

it('a model that is unloaded while its textures load gets none', async () => {
  const { manager, data, first } = await load(64, 64)
  manager.cleanup(data)
  // Serves as a clock: once a picture that was asked for later has arrived, the earlier one has
  // had its time, too.
  const late = await load(64, 64)
  await expect.poll(() => late.first.map).toBeTruthy()
  expect(first.map).toBe(null)
})

it('one bad picture stops no other', async () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  const { manager } = materialManager()
  // The data address cannot be decoded, while the bump picture beside it in the same material is
  // sound.
  const pictures = { generic_diffuse: 'data:image/png,broken', generic_bump: await picture(8, 8) }
  const data: PackageData = packageOf({ 0: simpleMaterial({}, pictures) }, { basePath: '' })
  manager.convertMaterials(data)
  manager.loadTextures(data)
  const material = manager.findMaterial(data, '0') as PhongMaterial
  await expect.poll(() => material.bumpMap).toBeTruthy()
  // The failure and the good picture may come in either order, so each is polled for. Exactly one
  // warning is expected.
  await expect.poll(() => warn.mock.calls.length).toBe(1)
  expect(material.map).toBe(null)
})

it('a physical material keeps its plain colour until its own picture is there', async () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  const { manager } = materialManager()
  // The colour is yellow and also connected to a bitmap. With an angle of 0 the first element of
  // the map's matrix is the plain horizontal scale.
  const tiled = (uri: string, scale: number): MaterialDefinition => ({
    userassets: ['main'],
    materials: {
      main: {
        definition: 'OmbrelOpaque',
        properties: {
          colors: { opaque_albedo: { values: [{ r: 1, g: 1, b: 0 }], connections: ['tiles'] } },
        },
      },
      tiles: {
        definition: 'UnifiedBitmap',
        properties: {
          uris: { unifiedbitmap_Bitmap: { values: [uri] } },
          scalars: { texture_UScale: { values: [scale] }, texture_WAngle: { values: [0] } },
        },
      },
    },
  })
  const uri = await picture(8, 8)
  const materials = { large: tiled(uri, 1), small: tiled(uri, 5), lost: tiled('data:image/png,broken', 1) }
  const simple = { large: simpleMaterial(), small: simpleMaterial(), lost: simpleMaterial() }
  const data = packageOf(simple, { basePath: '', nuvexMaterials: { materials } })
  // Set before the conversion, which is to make physical materials instead of the simple ones
  // under the same ids.
  manager.setRenderOmbrel(true)
  manager.convertMaterials(data)
  manager.loadTextures(data)
  const [large, small, lost] = Object.keys(materials).map(
    (id) => manager.findMaterial(data, id) as PackageOmbrelMaterial & { opaque_albedo_map?: MaterialMap },
  )
  // Looked at before any wait, so the connected pictures are still on their way and the plain
  // colour stands.
  expect(large).toMatchObject({ opaque_albedo: { r: 1, g: 1, b: 0 }, opaque_albedo_map: null })
  await expect.poll(() => large.opaque_albedo_map && small.opaque_albedo_map).toBeTruthy()
  await expect.poll(() => warn.mock.calls.length).toBe(1)
  // Both use one address, yet each keeps its own scale, 1 and 5.
  const scales = [large, small].map((material) => material.opaque_albedo_map?.matrix.elements[0])
  expect(scales).toEqual([1, 5])
  expect(lost).toMatchObject({ opaque_albedo: { r: 1, g: 1, b: 0 }, opaque_albedo_map: null })
})
