import type { Box3, Ray, Scene, Vector3, Vector4 } from '../foundation/three'
import type { LightPreset } from '../materials/lightPresets'
import type { MaterialManager } from '../materials/MaterialManager'
import type { GlimmetWebGLRenderer } from '../render/GlimmetWebGLRenderer'
import type { Lighting } from '../render/LightingState'
import type { ViewContext } from '../render/RenderContext'
import type { MultiModelSelector } from '../scene/MultiModelSelector'
import type { MultiModelVisibilityManager } from '../scene/MultiModelVisibilityManager'
import type { RenderModel } from '../scene/RenderModel'
import type { RenderScene } from '../scene/RenderScene'
import type { CanvasPoint, ViewportPoint } from '../shared/screenSpaces'
import type { ToolEngine } from '../tools/host'
import type { KeyFrameAnimator } from './animation/KeyFrameAnimator'
import type { FileView } from './FileView'
import type { GroundEffects } from './GroundEffects'
import type { HitRecord } from './Picking'
import type { SheetPoint } from './sheetsInSpace'

/**
 * What extensions and panels may touch of the engine: what tools may, and the members below. The viewer comes first:
 * what it offers is asked of it. Where both have a member of the same name, the comment says what is different here.
 */
export interface ExtensionEngine extends ToolEngine {
  // --- Models and their objects -----------------------------------------------------------------------------

  /** The main one: a building if there is any. The viewer's `model` is the one that was loaded last. */
  readonly model: RenderModel | null
  /** The latest drawing, alone or in a building. */
  readonly drawing: RenderModel | null
  /** There is no building, but a drawing. */
  readonly is2d: boolean
  /** Rises with whatever changes which parts are shown and where. */
  readonly sceneVersion: number
  /** For an animation that the main model's file brings along. */
  readonly keyFrameAnimator: KeyFrameAnimator | null
  /** All models. `explode` puts parts apart again that somebody has put back into their places. */
  modelQueue(): Pick<RenderScene, 'getModels' | 'explode'>
  /** Around all that is shown. */
  getVisibleBounds(): Box3
  /** Doesn't warn when there are only drawings. */
  getExplodeScale(): number
  /** For objects of any model. */
  readonly selector: Pick<MultiModelSelector, 'setSelection' | 'toggleSelection'>
  /** For objects of any model, or of several at once. */
  readonly visibilityManager: Pick<
    MultiModelVisibilityManager,
    'getHiddenNodes' | 'getIsolatedNodes' | 'isolate' | 'isolateAmongAll' | 'showAll'
  >
  /** Marks a part as selected. `simpleHighlight` marks it in place, where others may hide it. */
  highlightFragment(model: RenderModel, fragId: number, value: boolean, simpleHighlight?: boolean): void

  // --- Places on the screen ---------------------------------------------------------------------------------

  /** The point of the view under a canvas pixel. */
  clientToViewport(x: number, y: number): ViewportPoint
  /** The canvas pixel of a point of the view. */
  viewportToClient(x: number, y: number): CanvasPoint
  /** The line of sight through a point. */
  viewportToRay(point: ViewportPoint, ray?: Ray): Ray
  /** The nearest thing on a ray. */
  rayIntersect(ray: Ray): HitRecord | null
  /** What is seen at a point. A line is hit from so many pixels beside it. */
  hitTestViewport(point: ViewportPoint, ignoreTransparent?: boolean, pixels?: number): HitRecord | null
  /** The very part of a building under the point, with the face that was hit. */
  snappingHitTestViewport(point: ViewportPoint, ignoreTransparent?: boolean): HitRecord | null
  /** Where the point lies on drawings, but for those behind the `hit` of a building. */
  sheetsAt(point: ViewportPoint, hit?: HitRecord | null): SheetPoint[]
  /** For tools that mark by themselves what lies under the pointer. */
  disableRollover(disabled: boolean): void
  /** Whether the camera stands where the model was opened. */
  readonly fileView: Pick<FileView, 'isShown'>

  // --- Cuts -------------------------------------------------------------------------------------------------

  /** Doesn't warn when there are only drawings. */
  getCutPlanes(): Vector4[]
  /** For a section of the user's own. The viewer's cuts end with "show all". */
  setCutPlanes(planes?: Vector4[] | null): void
  /** Links what a picture with so many cut planes is drawn with, before somebody cuts. */
  prepareCut(planes: number): void

  // --- The picture ------------------------------------------------------------------------------------------

  /** All of it is old. For what lies over the model there is `redrawOverlays`. */
  redraw(): void
  /** Drawn after the model, and belongs to the picture: it is lit, and hides what lies behind it. */
  readonly sceneAfter: Scene
  /** Frames a second. */
  fps(): number
  /** Hears them after each picture. */
  fpsCallback: ((fps: number) => void) | undefined
  /** Draws through another context, or again through the engine's own. */
  setUserRenderContext(context?: ViewContext | null): void
  /** Dims all other viewports of a drawing; 0 dims none. */
  updateViewportId(viewportId: number): void
  /** Materials that packages have brought, and those for lines. */
  matman(): Pick<
    MaterialManager,
    'materialsOf' | 'cloneMaterial' | 'create2DMaterial' | 'findMaterial' | 'isLayerNumberVisible'
  >
  /** How the picture is asked to look, and programs for new materials. */
  glrenderer(): Pick<GlimmetWebGLRenderer, 'looks' | 'prepare'>
  /** How it looks through the present context. */
  renderer(): Pick<
    ViewContext,
    | 'applyMRTFlags'
    | 'getAOIntensity'
    | 'getAORadius'
    | 'getExposureBias'
    | 'getToneMapMethod'
    | 'setAOOptions'
  >

  // --- Looks that no setting has ----------------------------------------------------------------------------

  /** The background: channels from 0 to 1. */
  readonly clearColorTop: Vector3
  readonly clearColorBottom: Vector3
  /** The light in use, with the background that belongs to it. */
  lightPresetRow(): LightPreset
  /** The lamp of a preset that has one. */
  readonly dir_light1: { intensity: number } | null | undefined
  /** What is drawn on the ground beneath a building. */
  readonly ground: Pick<GroundEffects, 'hasReflection' | 'hasShadow'>
  /** As a drawing in few colours, with outlines. */
  toggleCelShading(on: boolean): void
  /** How bright colours are fitted to the screen. */
  setTonemapMethod(method: Lighting['toneMap']): void
  /** The exposure, as log2. */
  setTonemapExposureBias(bias: number): void
}
