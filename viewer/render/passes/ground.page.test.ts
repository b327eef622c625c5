/*
 * Draws small scenes with the ground shadow and the ground reflection, reads single pixels back
 * and compares them with values worked out by hand, in both parts for the context kinds of
 * `CONTEXTS`. The helpers `shadowOf` and `setUp` put a new renderer into the shared `renderer`,
 * which `afterEach` checks for WebGL errors and disposes of. A test that calls a helper twice
 * therefore has to dispose of the first renderer itself, in between.
 */
import { afterEach, describe, expect, test } from 'vitest'
import { CONTEXTS, type ContextKind, makeRenderer, pixelAt } from '../../../test/fixtures/renderer'
import {
  BoxGeometry,
  Mesh,
  OrthographicCamera,
  PlaneGeometry,
  Scene,
  Vector3,
  Vector4,
} from '../../foundation/three'
import { UnifiedCamera } from '../../navigation/UnifiedCamera'
import type { GlimmetWebGLRenderer } from '../GlimmetWebGLRenderer'
import { PhongMaterial } from '../PhongMaterial'
import { RenderTarget } from '../RenderTarget'
import { GroundReflection } from './GroundReflection'
import { GroundShadow } from './GroundShadow'

const SIZE = 64

let renderer: GlimmetWebGLRenderer

afterEach(() => {
  expect(renderer.context.getError()).toBe(0)
  renderer.dispose()
})

function whiteTarget(): RenderTarget {
  const target = new RenderTarget(SIZE, SIZE, { hasDepth: true })
  // On white, a black shadow can be read from the red channel alone, and a layer that was never
  // drawn shows as untouched white.
  renderer.setClearColor(0xffffff)
  renderer.clearTarget(target)
  return target
}

function glow(color: number): PhongMaterial {
  // Without diffuse and specular colour only the emissive part is left, so the pixel has exactly
  // this colour whatever the lights do.
  return new PhongMaterial({ color: 0, specular: 0, emissive: color })
}

describe.each(CONTEXTS)('%s', (kind: ContextKind) => {
  /** The shadow under a large plate, 1 high in a box 2 high, as a share of black. */
  function shadowOf(height: number, change: (shadow: GroundShadow) => void = () => {}): number {
    renderer = makeRenderer(kind, SIZE, { premultipliedAlpha: false })
    const shadow = new GroundShadow(renderer)
    // The box reaches from y = 0 to y = 2, which become the near and far planes of the shadow's
    // camera. Its up is along x, since the default up would be parallel to the view.
    shadow.setTransform(
      new Vector3(5, 1, 0),
      new Vector3(4, 2, 4),
      new Vector3(0, 1, 0),
      new Vector3(1, 0, 0),
    )
    // Covers x from 0 to 10 and z from -5 to 5, more than the box, so the blur finds the same
    // depth all around the middle.
    const plate = new Mesh(new BoxGeometry(10, 0.001, 10), new PhongMaterial())
    plate.position.set(5, height, 0)
    shadow.clear()
    // Runs after the clearing, so that a test can draw casters of its own into the same shadow.
    change(shadow)
    shadow.renderIntoShadow(new Scene().add(plate))
    shadow.postprocess()

    const above = new OrthographicCamera(-1, 1, 1, -1, 0, 10)
    above.position.set(5, 5, 0)
    above.lookAt(5, 0, 0)
    const target = whiteTarget()
    shadow.renderShadow(above, target)
    return 1 - pixelAt(renderer, target, SIZE / 2, SIZE / 2)[0] / 255
  }

  // Darkness is 1 - height / 2. The outer heights stay just inside the box, as the plate is 0.001
  // thick: at 0.001 its underside is at 0.0005, still beyond the near plane.
  test.each([
    [0.001, 1],
    [1, 0.5],
    [1.999, 0],
  ])('a plate at height %f of 2 leaves a shadow of %f', (height, darkness) => {
    expect(shadowOf(height)).toBeCloseTo(darkness, 2)
  })

  test('neither ghosts nor what is cut away cast shadows; the alpha counts', () => {
    const ghost = new PhongMaterial({ transparent: true })
    const cut = shadowOf(1, (shadow) => {
      // The plate at y = 1 is on the positive side, 1 - 0.9 = 0.1, and is cut away.
      shadow.getDepthMaterial().cutplanes = [new Vector4(0, 1, 0, -0.9)]
      // Lies around y = 0, where the plane cuts nothing, so only the transparent override material
      // keeps it out of the shadow.
      const ghosts = new Scene().add(new Mesh(new BoxGeometry(10, 0.1, 10), new PhongMaterial()))
      ghosts.overrideMaterial = ghost
      shadow.renderIntoShadow(ghosts)
    })
    expect(cut).toBe(0)
    renderer.dispose()
    expect(shadowOf(1, (shadow) => shadow.setAlpha(0.5))).toBeCloseTo(0.25, 2)
  })

  test('an old shadow is cut like the model', () => {
    // The pixel that is read shows x = 5: a plane at 4 has it on its positive side and hides the
    // shadow, a plane at 6 doesn't.
    const cutAt = (x: number) => shadowOf(1, (shadow) => shadow.setCutPlanes([new Vector4(1, 0, 0, -x)]))
    expect(cutAt(4)).toBe(0)
    renderer.dispose()
    expect(cutAt(6)).toBeCloseTo(0.5, 2)
  })

  describe('reflection', () => {
    function setUp(position: Vector3) {
      renderer = makeRenderer(kind, SIZE, { premultipliedAlpha: false })
      const camera = new UnifiedCamera(SIZE, SIZE)
      camera.position.copy(position)
      camera.near = 1
      camera.far = 50
      camera.lookAt(0, 0, 0)
      camera.updateProjectionMatrix()
      camera.updateMatrixWorld()
      // Has only a front: turned round by the mirror it would be gone.
      const board = new Scene().add(new Mesh(new PlaneGeometry(2, 2).translate(0, 1.5, 1), glow(0xff0000)))
      // With the default `texScale` of 0.5 the reflection's targets get the same size as the
      // picture, 64.
      const reflection = new GroundReflection(renderer, SIZE * 2, SIZE * 2)
      reflection.setClearColors(new Vector3(0, 0, 1), new Vector3(0, 0, 1))
      const target = whiteTarget()
      /** The picture of the board and its reflection, read at a point of the world. */
      const draw = () => {
        // The order counts: the mirrored camera must exist before the board is drawn with it, and
        // the board's depth must be in the target before the layer is drawn behind it.
        reflection.clear()
        reflection.updateCamera(camera)
        reflection.renderIntoReflection(board)
        renderer.render(board, camera, target)
        reflection.postprocess(camera)
        reflection.renderReflection(camera, target)
        return (x: number, y: number, z: number) => {
          // `project` answers from -1 to 1; 0 becomes pixel 32.
          const { x: h, y: v } = new Vector3(x, y, z).project(camera)
          return pixelAt(renderer, target, ((h + 1) / 2) * SIZE, ((v + 1) / 2) * SIZE).slice(0, 3)
        }
      }
      return { reflection, draw }
    }

    test('a board is mirrored below the ground, behind all that is drawn', () => {
      const { reflection, draw } = setUp(new Vector3(0, 3, 10))
      const at = draw()
      expect(reflection.isGroundCulled()).toBe(false)
      expect(at(0, 1.5, 1)).toEqual([255, 0, 0])
      // 30 % of the board's colour over the background.
      const [r, g, b] = at(0, -1.5, 1)
      expect([r / 255, g, b / 255].map((c) => Math.round(c * 50) / 50)).toEqual([0.3, 0, 0.7])
      expect(at(4, -1.5, 0)).toEqual([0, 0, 255])
    })

    test('it fades out as the camera comes down, and is gone below the ground', () => {
      // 5 degrees, half of the default fade angle, so the alpha of 0.3 drops to 0.15.
      const angle = Math.PI / 36
      const { draw } = setUp(new Vector3(0, 10 * Math.sin(angle), 10 * Math.cos(angle)))
      expect(draw()(0, -1.5, 1)[0] / 255).toBeCloseTo(0.15, 1)
      renderer.dispose()
      const below = setUp(new Vector3(0, -1, 10))
      expect(below.draw()(0, -1.5, 1)).toEqual([255, 255, 255])
      expect(below.reflection.isGroundCulled()).toBe(true)
    })
  })
})
