/*
 * Writes a package, loads it over HTTP, renders one complete frame and compares single pixels with
 * expected colours and object names, once for each kind of context. `description` holds the scene,
 * `keep` stores its files where the loader can fetch them, and `load` turns the loader's callbacks
 * into a promise. Light, textures and the object tree arrive later than the model, so the test
 * waits for each before it draws. `drawGround` adds to the colour target and therefore runs
 * between the scene and the final composition.
 */
import { expect, test } from 'vitest'
import { commands } from 'vitest/browser'
import { type ModelDescription, writeModel } from '../tools/modelFiles/model'
import { Matrix4, Scene, Vector3 } from '../viewer/foundation/three'
import { VktLoader } from '../viewer/loading/VktLoader'
import { LightPresets } from '../viewer/materials/lightPresets'
import { MaterialManager } from '../viewer/materials/MaterialManager'
import { UnifiedCamera } from '../viewer/navigation/UnifiedCamera'
import type { GlimmetWebGLRenderer } from '../viewer/render/GlimmetWebGLRenderer'
import { LineMaterial } from '../viewer/render/LineMaterial'
import { GroundReflection } from '../viewer/render/passes/GroundReflection'
import { GroundShadow } from '../viewer/render/passes/GroundShadow'
import { RenderContext } from '../viewer/render/RenderContext'
import type { RenderModel } from '../viewer/scene/RenderModel'
import { RenderScene } from '../viewer/scene/RenderScene'
import { recordingHost } from './fixtures/recordingHost'
import { CONTEXTS, makeRenderer } from './fixtures/renderer'
import { box } from './fixtures/tinyPackage'

/**
 * A small group of objects on its whole way from a package to the screen, under the light that users see first.
 * The pictures stay in `data/pictures/`, to be looked at.
 */

Object.assign(globalThis, { ENABLE_INLINE_WORKER: true, ENABLE_TRACE: false })

/**
 * Serves both as the path for writing and, with a slash before it, as the address for loading.
 */
const FOLDER = 'data/pictures'
const [WIDTH, HEIGHT] = [480, 360]
const UP = new Vector3(0, 0, 1)

/**
 * Objects count from 1, so `parent: 1` is the group, while meshes and materials count from 0. `at`
 * places a box by its lowest corner: the floor, 6 wide and put at -3, reaches from -3 to 3.
 */
function description(tiles: Uint8Array): ModelDescription {
  // Four corners of an upright rectangle, 2.4 by 2 like the pane. The polyline returns to corner 0
  // to close it.
  const frame = [0, 0, 0, 2.4, 0, 0, 2.4, 0, 2, 0, 0, 2]
  return {
    meshes: [
      box([6, 6, 0.2]),
      box([4, 0.2, 2.5]),
      box([1, 1, 1]),
      box([2.4, 0.05, 2]),
      box([0.6, 0.6, 2]),
      { positions: frame, colors: Array(4).fill([1, 0.5, 0, 1]).flat(), polylines: [[0, 1, 2, 3, 0]] },
    ],
    materials: [
      { color: [1, 1, 1], texture: { id: 'tiles.png', size: [2, 2] } },
      { color: [1, 1, 1] },
      { color: [0.8, 0.1, 0.1] },
      { color: [0.6, 0.8, 0.9], opacity: 0.3, reflectivity: 0.2 },
      { color: [0.1, 0.2, 0.8] },
    ],
    textures: new Map([['tiles.png', tiles]]),
    objects: [
      { name: 'Group' },
      { name: 'Floor', parent: 1, parts: [{ mesh: 0, material: 0, place: { at: [-3, -3, 0] } }] },
      { name: 'Wall', parent: 1, parts: [{ mesh: 1, material: 1, place: { at: [-2, 1.5, 0.2] } }] },
      { name: 'Crate', parent: 1, parts: [{ mesh: 2, material: 2, place: { at: [-1.6, -0.6, 0.2] } }] },
      { name: 'Pane', parent: 1, parts: [{ mesh: 3, material: 3, place: { at: [-2, -1.6, 0.2] } }] },
      { name: 'Frame', parent: 1, parts: [{ mesh: 5, material: 2, place: { at: [-2, -1.65, 0.2] } }] },
      { name: 'Post', parent: 1, parts: [{ mesh: 4, material: 4, place: { at: [2.2, -3, 0.2] } }] },
    ],
  }
}

/** Four tiles, grey and yellow. */
async function drawTiles(): Promise<Uint8Array> {
  const canvas = document.createElement('canvas')
  canvas.width = canvas.height = 64
  const pen = canvas.getContext('2d') as CanvasRenderingContext2D
  for (const [color, x, y] of [
    ['#888', 0, 0],
    ['#dc6', 32, 0],
    ['#dc6', 0, 32],
    ['#888', 32, 32],
  ] as const) {
    pen.fillStyle = color
    pen.fillRect(x, y, 32, 32)
  }
  const blob = await new Promise<Blob | null>((done) => canvas.toBlob(done))
  return new Uint8Array(await (blob as Blob).arrayBuffer())
}

function keep(path: string, bytes: Uint8Array): Promise<void> {
  // `btoa` wants a string with one character per byte. Each byte is passed as an argument of its
  // own, which suits small files only.
  return commands.writeFile(`${FOLDER}/${path}`, btoa(String.fromCharCode(...bytes)), 'base64')
}

/** Loads a package as the viewer does, with its materials in the renderer's light. */
async function load(url: string, materials: MaterialManager): Promise<RenderModel> {
  const host = recordingHost()
  host.matman = () => materials
  // Lines take their colours from their corners, so the material number that the frame names in
  // `description` has no effect here.
  host.setupMesh = (model, geometry, id, matrix) => {
    const { isLines } = geometry
    const material = isLines
      ? new LineMaterial({ vertexColors: true })
      : materials.findMaterial(model.getData(), id)
    return { geometry, material, matrix, isLine: isLines }
  }
  return new Promise((resolve, reject) => {
    // Set before loading starts, so that completion cannot be missed. A failure rejects with the
    // loader's message.
    host.onLoadComplete = resolve
    new VktLoader(host).loadFile(url, {}, undefined, (_, message) => reject(new Error(message)))
  })
}

/** Shadow and mirror image below the model, at once instead of over many frames. */
function drawGround(
  renderer: GlimmetWebGLRenderer,
  context: RenderContext,
  queue: RenderScene,
  camera: UnifiedCamera,
  background: Vector3,
): void {
  const center = queue.getVisibleBounds().getCenter(new Vector3())
  const size = queue.getVisibleBounds().getSize(new Vector3())
  const shadow = new GroundShadow(renderer)
  // A quarter wider than the model, to leave room for the shadow around it: 6 by 6 gives 7.5.
  const side = 1.25 * Math.max(size.x, size.y)
  shadow.setTransform(center, new Vector3(side, 1.01 * size.z, side), UP, new Vector3(1, 0, 0))
  const reflection = new GroundReflection(renderer, WIDTH, HEIGHT)
  reflection.setClearColors(background, background)
  // 0.505 is half of the 1.01 above, which puts the mirror just under the model: at a height of
  // 2.7 it lies 0.0135 below the floor.
  reflection.setTransform(center.clone().addScaledVector(UP, -0.505 * size.z), UP)
  shadow.clear()
  reflection.clear()
  reflection.updateCamera(camera)
  for (const batch of queue.getGeomScenes()) {
    if (!batch) continue
    // Holds for these two passes only and is taken back right after them.
    batch.forceVisible = true
    shadow.renderIntoShadow(batch)
    reflection.renderIntoReflection(batch)
    batch.forceVisible = false
  }
  shadow.postprocess()
  reflection.postprocess(camera)
  // The shadow goes into the reflection's target first, and the next call brings both into the
  // picture. The other way round the shadow would be missing.
  shadow.renderShadow(camera, reflection.outTarget)
  reflection.renderReflection(camera, context.getColorTarget())
}

test.each(CONTEXTS)('a group of objects under the default light, %s', async (kind) => {
  // A folder for each kind keeps the files beside one package from overwriting those of the other.
  const { vkt, beside } = writeModel(description(await drawTiles()), { folder: `${kind}/` })
  await keep(`${kind}.vkt`, vkt)
  for (const [path, bytes] of beside) await keep(path, bytes)

  const renderer = makeRenderer(kind, 1, { premultipliedAlpha: false })
  const context = new RenderContext()
  context.settings.sao = true
  context.init(renderer, WIDTH, HEIGHT)
  const preset = LightPresets[1]
  // The preset's first colour, from 0 to 255, brought to the range from 0 to 1.
  const background = new Vector3(...preset.bgColorGradient.slice(0, 3)).divideScalar(255)
  const materials = new MaterialManager({
    glrenderer: () => renderer,
    renderer: () => context,
    clearColorTop: background,
    clearColorBottom: background,
    // The test draws its one frame itself, so requests to draw again can be ignored.
    redraw() {},
    redrawOverlays() {},
    environmentFailed() {},
  })
  materials.setIrradianceMap(`/res/environments/${preset.path}_irr.logluv.dds`, preset.E_bias)
  materials.setCubeMap(`/res/environments/${preset.path}_mipdrop.logluv.dds`, preset.E_bias)
  // The same bias enters with opposite signs here and in the tone mapping below, so a change to
  // one concerns the other.
  materials.setEnvExposure(-preset.E_bias)
  context.setTonemapExposureBias(preset.E_bias)
  context.setTonemapMethod(preset.tonemap)
  context.setClearColors(background)
  context.setAOOptions(0.6, 0.1)

  const model = await load(`/${FOLDER}/${kind}.vkt`, materials)
  const { lighting } = renderer
  // Both maps load in the background. A frame drawn earlier would have other light, and so other
  // colours.
  await expect.poll(() => lighting.environment && lighting.irradiance === materials.irradianceMap).toBe(true)
  // Each try updates the materials first, then looks at material 0, the floor's, until its tiles
  // have become a texture.
  await expect
    .poll(() => materials.updateMaterials() ?? materials.findMaterial(model.getData(), '0'))
    .toHaveProperty('map.isTexture')
  // The object names compared at the end come from this tree.
  await expect.poll(() => model.isObjectTreeCreated()).toBe(true)

  const camera = new UnifiedCamera(WIDTH, HEIGHT)
  camera.up.copy(UP)
  // Turns the model's up, (0, 0, 1), into (0, 1, 0).
  camera.worldUpTransform = new Matrix4().makeRotationX(-Math.PI / 2)
  const center = model.getVisibleBounds().getCenter(new Vector3())
  camera.position.copy(center).add(new Vector3(2, -10, 3))
  camera.lookAt(center.x, center.y, center.z - 0.5)
  // The camera stands about 10.6 from the centre, and the model reaches about 4.5 from there, so 4
  // to 16 encloses it.
  camera.near = 4
  camera.far = 16
  camera.updateProjectionMatrix()

  const queue = new RenderScene()
  queue.addModel(model)
  context.beginScene(new Scene(), camera, [], true)
  queue.reset(camera, 0, true)
  // One call may draw just a part of the queue, so this goes on until the whole scene is in the
  // frame.
  while (!queue.isDone()) queue.renderSome((batch) => context.renderScenePart(batch, true, true, true), 1000)

  drawGround(renderer, context, queue, camera, background)
  context.composeFinalFrame()
  // Only what follows the comma of a data URL is base64.
  await commands.writeFile(`${FOLDER}/${kind}.png`, renderer.domElement.toDataURL().split(',')[1], 'base64')

  /** Colour and object at a point of the package. */
  const { globalOffset, instanceTree } = model.getData()
  // Takes the offset off the point, as the loaded model lies shifted by it, and projects to the
  // range from -1 to 1. The middle, (0, 0), becomes pixel (240, 180). `readPixels` counts rows
  // from the bottom, so y needs no flip.
  const at = (...point: [number, number, number]) => {
    const { x, y } = new Vector3(...point).sub(globalOffset as Vector3).project(camera)
    const pixel = new Uint8Array(4)
    const { context: gl } = renderer
    gl.readPixels(((x + 1) / 2) * WIDTH, ((y + 1) / 2) * HEIGHT, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, pixel)
    return [...pixel.subarray(0, 3), instanceTree?.getNodeName(context.idAtPixel(x, y))]
  }
  for (const [point, color, object] of [
    // White paint comes out nearly white.
    [[1, 1.5, 2], [245, 244, 245], 'Wall'],
    [[0.5, -1.5, 0.2], [240, 222, 127], 'Floor'],
    [[2.5, -3, 1], [35, 65, 230], 'Post'],
    // The red crate behind the pane.
    [[-1.1, -0.6, 0.7], [233, 97, 104], 'Pane'],
    // Lines have no objects of their own; this one runs over the background.
    [[-1, -1.65, 2.2], [250, 137, 23], undefined],
    [[-2.8, 1.5, 3.5], [237, 237, 237], undefined],
    // On the ground: the shadow of the floor, and the post's mirror image.
    [[0, -3.2, 0], [153, 151, 139], undefined],
    [[2.5, -3, -0.8], [176, 185, 234], undefined],
  ] as [[number, number, number], number[], string | undefined][]) {
    const [r, g, b, name] = at(...point)
    // The largest difference of a channel decides: 240 for an expected 245 is 5 off and passes,
    // while 20 off fails.
    const distance = Math.max(...[r, g, b].map((channel, i) => Math.abs(Number(channel) - color[i])))
    // A colour that is near enough is replaced by the expected one, so that a failure shows the
    // real colour only where it matters. The name has to match exactly.
    expect([distance < 20 ? color : [r, g, b], name], `${point}`).toEqual([color, object])
  }
  // 0 means that WebGL has recorded no error.
  expect(renderer.context.getError()).toBe(0)
  renderer.dispose()
})
