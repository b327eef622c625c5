import { Color, DoubleSide, FrontSide, type Material, NoBlending, type Scene } from '../foundation/three'
import type { RenderBatch } from '../scene/RenderBatch'
import type { GlimmetWebGLRenderer } from './GlimmetWebGLRenderer'
import { BackgroundPass } from './passes/BackgroundPass'
import type { RenderCamera } from './RenderCamera'
import type { RenderContextSettings } from './RenderContextSettings'
import type { ScenePicture } from './RenderTargets'
import { ShaderMaterial } from './ShaderMaterial'
import { type SceneDrawing, type SceneTarget, sceneDraws } from './sceneDraws'
import { NormalsShader } from './shaders/sceneShaders'

const WHITE = new Color(1, 1, 1)
const BLACK = new Color(0, 0, 0)

/** Fills the targets that hold the scene: colours, normals and depths, ids. */
export class SceneDrawer {
  readonly depthMaterial = normalsMaterial()
  private readonly background = new BackgroundPass()

  toggleTwoSided(isTwoSided: boolean): void {
    const side = isTwoSided ? DoubleSide : FrontSide
    if (side === this.depthMaterial.side) return
    for (const material of [this.depthMaterial, this.depthMaterial._noCutplanesMaterial]) {
      material.side = side
      material.needsUpdate = true
    }
  }

  /** Ids go in any case: objects are drawn anew in every frame. */
  clear(
    renderer: GlimmetWebGLRenderer,
    { color, ids, normalDepth }: ScenePicture,
    needs: Record<SceneTarget, boolean>,
    settings: RenderContextSettings,
    camera: RenderCamera,
    needClear: boolean,
  ): void {
    if (needClear && color) {
      this.background.fill(renderer, camera, settings.logicalWidth ?? 1, settings.logicalHeight ?? 1, color)
    }
    if (ids && needs.ids) {
      renderer.setClearColor(WHITE, 1)
      renderer.clearTarget(ids, true, false, false)
    }
    if (needClear && normalDepth && needs.normalDepth) {
      renderer.setClearColor(BLACK, 0)
      renderer.clearTarget(normalDepth, true, false, false)
    }
  }

  draw(
    renderer: GlimmetWebGLRenderer,
    picture: ScenePicture,
    needs: Record<SceneTarget, boolean>,
    together: SceneDrawing['together'],
    scene: Scene | RenderBatch,
    camera: RenderCamera,
    asked: Record<SceneTarget, boolean>,
  ): void {
    const { idMaterial } = renderer.looks
    const has = {
      normalDepth: needs.normalDepth && picture.normalDepth !== undefined,
      ids: needs.ids && picture.ids !== undefined,
      idMaterial: idMaterial !== null,
    }
    for (const { targets: names, override } of sceneDraws({ together, has }, asked)) {
      const before = scene.overrideMaterial as Material | null
      if (override) scene.overrideMaterial = override === 'ids' ? idMaterial : this.depthMaterial
      const into = names.flatMap((name) => picture[name] ?? [])
      renderer.render(scene, camera, into.length === 1 ? into[0] : into)
      scene.overrideMaterial = before
    }
  }

  dispose(): void {
    this.background.dispose()
    this.depthMaterial.dispose()
    this.depthMaterial._noCutplanesMaterial.dispose()
  }
}

/**
 * What closes a cut is drawn with a twin, which the cut doesn't touch. Depths for the depth test are those that came
 * with the colours: these here lack their offset, and would hide the lines that lie on a surface.
 */
function normalsMaterial(): ShaderMaterial & { _noCutplanesMaterial: ShaderMaterial } {
  const make = () => new ShaderMaterial(NormalsShader, { blending: NoBlending, depthWrite: false })
  return Object.assign(make(), { _noCutplanesMaterial: make() })
}
