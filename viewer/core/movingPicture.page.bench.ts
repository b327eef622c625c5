/*
 * Measures how long the viewer takes for a picture while the camera turns, as a ratio to a bare
 * three.js page that draws the same model. The viewer loads a sample, its fragments are copied
 * into one batched mesh, and both then draw in turn from the same camera. The camera moves before
 * each pair, and the plain page reads the viewer's live camera as it draws, so the two times
 * belong to the same view. The copy is taken only once the viewer has loaded and settled, because
 * it reads the model's finished fragment list.
 */
import * as three from 'three'
import { test, vi } from 'vitest'
import { figure, median } from '../../test/figure'
import { loadSample, openViewer, settled } from '../../test/fixtures/pageViewer'
import type { JovBufferGeometry } from '../scene/JovBufferGeometry'
import type { Viewer3D } from './Viewer3D'

/** What the first pictures of a building may show on a slow device. */
const TRIANGLES = 750_000

/**
 * The same building in a plain page of the library: all parts in one mesh of many, each in its colour, lit by a sky that
 * they mirror and by nothing else.
 */
function plainPage(viewer: Viewer3D, antialias: boolean) {
  const { camera, canvas } = viewer.impl
  const renderer = new three.WebGLRenderer({ antialias })
  renderer.setSize(canvas.clientWidth, canvas.clientHeight)
  renderer.toneMapping = three.ACESFilmicToneMapping
  document.body.append(renderer.domElement)

  const scene = new three.Scene()
  const sky = new three.Scene().add(new three.HemisphereLight(0xffffff, 0x808080, 3))
  sky.background = new three.Color(0xdde6ee)
  const cube = new three.WebGLCubeRenderTarget(256, { generateMipmaps: true })
  new three.CubeCamera(0.1, 10, cube).update(renderer, sky)
  scene.add(new three.HemisphereLight(0xffffff, 0x808080, 3))

  const frags = viewer.model!.getFragmentList()
  const shown = frags.geomids
    .map((_, fragId) => fragId)
    .filter((fragId) => !isLines(frags.getGeometry(fragId)))
  // Keyed by geometry id, so a mesh that several fragments share is stored once. Fragments 0, 1
  // and 2 with geometry ids 7, 7 and 9 give two meshes but three instances.
  const meshes = new Map([...shown].map((fragId) => [frags.geomids[fragId], frags.getGeometry(fragId)!]))
  const sizes = [...meshes.values()].map(({ vb, vbstride, ib }) => [vb.length / vbstride, ib.length])
  // BatchedMesh reserves its buffers when it is made, so the vertices and indices of the distinct
  // meshes are added up first.
  const [vertices, indices] = [0, 1].map((k) => sizes.reduce((sum, size) => sum + size[k], 0))
  const paint = new three.MeshPhongMaterial({ envMap: cube.texture, reflectivity: 0.1 })
  const building = new three.BatchedMesh(shown.length, vertices, indices, paint)
  const numbers = new Map([...meshes].map(([id, mesh]) => [id, building.addGeometry(unpacked(mesh))]))
  for (const fragId of shown) {
    const part = building.addInstance(numbers.get(frags.geomids[fragId])!)
    const matrix = new three.Matrix4()
    frags.getWorldMatrix(fragId, matrix)
    building.setMatrixAt(part, matrix)
    const { color } = frags.getMaterial(fragId) as unknown as { color?: three.Color }
    building.setColorAt(part, color ?? new three.Color(1, 1, 1))
  }
  scene.add(building)

  const eye = new three.PerspectiveCamera(camera.fov, camera.aspect)
  return {
    renderer,
    draw() {
      // Only position, up, near, far and target are taken afresh for each picture; field of view
      // and aspect were read once, so the canvas must keep its shape during the run. `lookAt`
      // comes last because it uses the position and up vector set before it.
      eye.position.copy(camera.position)
      eye.up.copy(camera.up)
      eye.near = camera.near
      eye.far = camera.far
      eye.updateProjectionMatrix()
      eye.lookAt(camera.target)
      renderer.render(scene, eye)
    },
  }
}

const isLines = (geometry: JovBufferGeometry | null) => !geometry || geometry.isLines

function unpacked({ vb, vbstride, ib, attributes }: JovBufferGeometry): three.BufferGeometry {
  const count = vb.length / vbstride
  const at = attributes.position.itemOffset ?? 0
  // Picks three floats per vertex out of the interleaved buffer. With a stride of 8 and an offset
  // of 0, i = 7 reads vb[2 * 8 + 0 + 1], which is y of vertex 2.
  const places = Float32Array.from(
    { length: 3 * count },
    (_, i) => vb[Math.floor(i / 3) * vbstride + at + (i % 3)],
  )
  const geometry = new three.BufferGeometry().setAttribute('position', new three.BufferAttribute(places, 3))
  geometry.setIndex(new three.BufferAttribute(Uint32Array.from(ib), 1))
  geometry.computeVertexNormals()
  return geometry
}

/** Until everything is drawn. */
function timeOf(context: WebGLRenderingContext | WebGL2RenderingContext, draw: () => void): number {
  const start = performance.now()
  draw()
  // Draw calls only queue work for the graphics card. Reading back one pixel makes the script wait
  // until that work is done, so the clock covers it too.
  context.readPixels(0, 0, 1, 1, context.RGBA, context.UNSIGNED_BYTE, new Uint8Array(4))
  return performance.now() - start
}

test.each([
  ['house', 'a desktop, with smooth edges', true, 1],
  ['house', 'a phone', false, 1.2],
  ['tower', 'a phone', false, 0.3],
] as const)(
  'a picture of the %s while it is turned on %s, beside that of a plain page',
  async (name, device, smooth, most) => {
    if (device === 'a phone') vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue('Android')
    const viewer = openViewer()
    viewer.setQualityLevel(true, smooth)
    viewer.setOptimizeNavigation(true)
    await loadSample(viewer, name)
    await settled(viewer)
    const { impl } = viewer
    const { budget } = impl.loop
    // Pins the triangle budget to the same number whenever a frame begins, so that the amount of
    // work does not follow the speed of the machine.
    vi.spyOn(budget, 'begin').mockImplementation(() => {
      budget.triangles = TRIANGLES
    })
    const theirs = plainPage(viewer, smooth)
    const turn = () => {
      const { position, target, worldup } = impl.camera
      // Turns the eye about the target by 0.03 radians and keeps its distance. The 100 pictures of
      // the house make 3 radians in all, a little less than half a turn.
      const arm = position.clone().sub(target).applyAxisAngle(worldup, 0.03)
      viewer.navigation.setPosition(arm.add(target))
      impl.syncCamera()
    }
    // Other programs share the machine: what counts is how two neighbours compare.
    const ratios = Array.from({ length: name === 'house' ? 100 : 6 }, () => {
      turn()
      const ours = timeOf(impl.glrenderer().context, () => impl.loop.tick(performance.now()))
      return ours / timeOf(theirs.renderer.getContext(), theirs.draw)
    })
    // The first two pairs are left out as a warm-up, which leaves 98 ratios for the house and 4
    // for the tower. The median keeps a single disturbed picture from deciding the result.
    figure(`moving picture of the ${name} on ${device}, ours ÷ theirs`, median(ratios.slice(2)), most)
    theirs.renderer.dispose()
    theirs.renderer.domElement.remove()
    viewer.finish()
    vi.restoreAllMocks()
  },
)
