/*
 * Checks a material manager by what its callers can observe: which material a name finds, which
 * ones are disposed, their cut planes and sides, and the light that the renderer is given. Each
 * test builds a manager of its own from a fixture, along with the parts around it that it
 * inspects. The environment tests replace the global fetch and answer it by hand, so that they
 * decide in which order files arrive.
 */
import { afterEach, describe, expect, it, vi } from 'vitest'
import { materialManager, packageOf, simpleMaterial } from '../../test/fixtures/materialManager'
import { writeLogLuvCube } from '../../tools/modelFiles/logLuvCube'
import { DoubleSide, FrontSide, Vector3, Vector4 } from '../foundation/three'
import { BasicMaterial } from '../render/BasicMaterial'
import { PhongMaterial } from '../render/PhongMaterial'

describe('models and their materials', () => {
  // Both packages call their material '0', so only the owner that goes with the name keeps wall
  // and door apart.
  it('two packages in one folder keep their own materials, also when one is unloaded', () => {
    const { manager } = materialManager()
    const [house, garage] = [packageOf({ 0: simpleMaterial() }), packageOf({ 0: simpleMaterial() })]
    manager.convertMaterials(house)
    const outline = new BasicMaterial()
    manager.addMaterialNonHDR('0_line_1', outline, house)
    manager.convertMaterials(garage)
    const [wall, door] = [house, garage].map((data) => manager.findMaterial(data, '0'))
    expect(wall).not.toBe(door)

    const released: string[] = []
    for (const [name, material] of Object.entries({ wall, door, outline, own: manager.defaultMaterial })) {
      material.addEventListener('dispose', () => released.push(name))
    }
    // Lit materials are released before those that only take part in cut planes, so wall comes
    // before outline.
    manager.cleanup(house)
    expect(released).toEqual(['wall', 'outline'])
    expect(manager.findMaterial(house, '0')).toBe(manager.defaultMaterial)
    expect(manager.findMaterial(garage, '0')).toBe(door)

    manager.dtor()
    // The first call has emptied the tables, so this one finds nothing to dispose and each name is
    // listed once.
    manager.dtor()
    expect(released.sort()).toEqual(['door', 'outline', 'own', 'wall'])
  })

  it('decals are drawn over their material', () => {
    const { manager } = materialManager()
    const decals = [{ uv: 1, material: simpleMaterial() }, { material: simpleMaterial() }]
    const data = packageOf({ 0: { ...simpleMaterial(), decals } })
    // The wall and its two decals are all registered, but decals are left out of the count.
    expect(manager.convertMaterials(data)).toBe(1)
    const wall = manager.findMaterial(data, '0')
    expect(wall.decals?.map(({ uv }) => uv)).toEqual([1, 0])
    expect(wall.decals?.[1].material).toBe(manager.findMaterial(data, '0|decal|1'))
    expect(wall.decals?.[1].material.isDecal).toBe(true)
  })

  it('a material is adapted once, however often it is registered or copied', () => {
    const { manager } = materialManager()
    const material = new PhongMaterial({ shininess: 80 })
    manager.addMaterial('a', material)
    manager.addMaterial('b', material)
    // The copy is a new object, yet cloneMaterial marks it as adapted because its original was.
    // Registering it therefore leaves the shininess at 20, which 80 became when 'a' was added.
    manager.addMaterial('c', manager.cloneMaterial(material))
    expect(manager.findMaterial(null, 'c')).toMatchObject({ shininess: 20, takesLighting: true })
    // The constructor sets this to 0 before it registers the material. The comparison allows a
    // difference below 0.005, so a 0 left as it was would fail.
    expect(manager.defaultMaterial.reflectivity).toBeCloseTo(0.022)
  })
})

describe('cut planes', () => {
  const plane = (d: number) => new Vector4(1, 0, 0, d)

  it('reach every material, and open both sides of lit ones', () => {
    const { manager, context } = materialManager()
    const [early, late, unlit] = [new PhongMaterial(), new PhongMaterial(), new BasicMaterial()]
    manager.addMaterial('early', early)
    manager.addMaterialNonHDR('unlit', unlit)
    // Never registered, the copy gets the planes only through the manager's one list, which is
    // changed in place. Nothing opens its sides, so the check of sides leaves it out.
    const copy = manager.cloneMaterial(early)
    expect(context.toggleTwoSided).not.toHaveBeenCalled()
    manager.setCutPlanes([plane(1), plane(2)])
    manager.addMaterial('late', late)
    for (const material of [early, late, unlit, copy])
      expect(material.cutplanes).toEqual([plane(1), plane(2)])
    expect([early, late, unlit].map(({ side }) => side)).toEqual([DoubleSide, DoubleSide, FrontSide])
    expect(context.toggleTwoSided).toHaveBeenCalledWith(true)

    const { version } = early
    // Two planes replace two: the list gets new values, but the model stays cut, so no side
    // changes and needsUpdate does not raise the version.
    manager.setCutPlanes([plane(3), plane(4)])
    expect(early.version).toBe(version)
    manager.getCutPlanes().pop()
    expect(early.cutplanes).toEqual([plane(3), plane(4)])
    manager.setCutPlanes(null)
    expect(early.cutplanes).toEqual([])
    expect([early, late].map(({ side }) => side)).toEqual([FrontSide, FrontSide])
    expect(context.toggleTwoSided).toHaveBeenLastCalledWith(false)
  })
})

describe('the environment', () => {
  afterEach(() => vi.unstubAllGlobals())

  /** Files are answered when the test says so. */
  function network() {
    const waiting = new Map<string, (response: Response) => void>()
    vi.stubGlobal('fetch', (path: string) => new Promise((resolve) => waiting.set(path, resolve)))
    const level = { size: 1, faces: Array(6).fill([1, 1, 1]) }
    return {
      asked: () => [...waiting.keys()],
      // Only undefined brings in the default body; a null from a test stays null.
      async answer(path: string, body: BodyInit | null = writeLogLuvCube([level]), status = 200) {
        waiting.get(path)?.(new Response(body, { status }))
        // A turn of the timer lets the promises that wait for the response run before the test
        // goes on.
        await new Promise((resolve) => setTimeout(resolve))
      },
    }
  }

  it('is the one that was asked for last, whatever arrives first', async () => {
    const { answer } = network()
    const { manager, lighting } = materialManager()
    const colors = manager.setCubeMapFromColors(new Vector3(1, 1, 1), new Vector3())
    const dispose = vi.spyOn(colors, 'dispose')
    const first = manager.setCubeMap('a.logluv.dds', 0)
    const last = manager.setCubeMap('b.logluv.dds', 0)
    // Until one comes, an even light stands in that takes the same programs.
    expect(lighting.environment).toMatchObject({ RGBM: true })
    expect(manager.setCubeMap('b.logluv.dds', 0)).toBe(last)

    await answer('b.logluv.dds')
    expect([lighting.environment, last.RGBM]).toEqual([last, true])
    expect(dispose).toHaveBeenCalled()
    // The older request is answered last and must not displace the newer one.
    await answer('a.logluv.dds')
    expect(lighting.environment).toBe(last)
    expect(first).not.toBe(last)

    expect(manager.setCubeMap('b.logluv.dds', 0)).toBe(last)
    expect(manager.setCubeMap('b.logluv.dds', -1)).not.toBe(last)
  })

  it.each<[string, BodyInit | null, number]>([
    ['is missing', null, 404],
    ['is no environment', '<html>', 200],
  ])('a file that %s is reported once', async (_, body, status) => {
    vi.spyOn(console, 'warn').mockReturnValue()
    vi.spyOn(console, 'error').mockReturnValue()
    const { answer } = network()
    const { manager, host, lighting } = materialManager()
    // Gives up both maps at the first failure. The irradiance file that fails next is no longer
    // wanted, so it goes unreported.
    host.environmentFailed.mockImplementation(() => {
      manager.setIrradianceMap(null)
      manager.setCubeMap(null)
    })
    manager.setIrradianceMap('a_irr.logluv.dds')
    manager.setCubeMap('a.logluv.dds')
    await answer('a.logluv.dds', body, status)
    await answer('a_irr.logluv.dds', body, status)
    expect(host.environmentFailed).toHaveBeenCalledTimes(1)
    expect(lighting.irradiance).toBe(null)
    expect(lighting.environment).toMatchObject({ isBgColor: true })
  })

  it('changes no material when it is exposed, turned or mapped to another tone', () => {
    const { manager, lighting } = materialManager()
    const material = new PhongMaterial()
    manager.addMaterial('a', material)
    const { version } = material
    manager.setEnvExposure(9)
    manager.setEnvRotation(1)
    manager.setTonemapExposureBias(-9)
    manager.setTonemapMethod(1)
    // These settings go to the shared lighting state alone, so no material is marked for an
    // update.
    expect(material.version).toBe(version)
    expect(lighting).toMatchObject({
      environmentExposure: 9,
      environmentRotation: 1,
      exposureBias: -9,
      toneMap: 1,
    })
  })
})
