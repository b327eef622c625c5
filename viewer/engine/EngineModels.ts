/*
 * Takes models into the engine and out again, gives their meshes materials, and runs the animation
 * that one of them may carry. After each arrival or departure the main model is worked out anew
 * from the queue. When another kind of model takes the lead, the old kind gives way before the new
 * one leads, because both change the same camera and navigation. The line materials that mesh
 * setup collects later tell the end of loading whether surfaces must make room for lines.
 */
import type { Matrix4 } from '../foundation/three'
import { LineMaterial } from '../render/LineMaterial'
import type { MeshInfo } from '../scene/FragmentList'
import type { JovBufferGeometry } from '../scene/JovBufferGeometry'
import type { MultiModelSelector } from '../scene/MultiModelSelector'
import type { MultiModelVisibilityManager } from '../scene/MultiModelVisibilityManager'
import { mainModel } from '../scene/mainModel'
import type { RenderModel } from '../scene/RenderModel'
import {
  ANIMATION_READY_EVENT,
  GEOMETRY_LOADED_EVENT,
  MODEL_UNLOADED_EVENT,
  OBJECT_TREE_CREATED_EVENT,
  OBJECT_TREE_UNAVAILABLE_EVENT,
} from '../shared/eventNames'
import type { AnimationHost } from './animation/AnimationHost'
import type { AnimationSet } from './animation/animationDocument'
import { KeyFrameAnimator } from './animation/KeyFrameAnimator'
import type { EngineControls } from './EngineOwner'
import type { Exploding } from './Exploding'
import type { GroundEffects } from './GroundEffects'
import type { ModelKind } from './ModelKind'
import type { Overlays } from './Overlays'
import type { Stage } from './Stage'
import { waitForModel } from './waitForModel'

/** Who has to do with a model that comes or goes. */
interface ModelsHost extends Stage {
  // These follow from the models.
  model: RenderModel | null
  isLoading: boolean
  keyFrameAnimator: KeyFrameAnimator | null

  /**
   * Has to return the same object for models of one kind, since unload and handOver compare kinds
   * by identity.
   */
  kindOf(model: RenderModel): ModelKind
  readonly selector: MultiModelSelector
  readonly visibilityManager: MultiModelVisibilityManager
  readonly overlays: Overlays
  readonly ground: GroundEffects
  readonly exploding: Exploding
  readonly controls: EngineControls
  setViewFromFile(model: RenderModel, skipTransition: boolean): void
  initLights(distance: number): void
  signalProgress(percent: number, message: string): void
  visibilityChanged(): void
  fireRenderOptionChanged(): void
}

/** The models in the engine, from the moment when a package has been read until they are unloaded. */
export class EngineModels {
  /**
   * An entry also tells loadComplete that the model has lines. Held weakly, it doesn't keep an
   * unloaded model alive.
   */
  private readonly lineMaterials = new WeakMap<RenderModel, Map<string, LineMaterial>>()
  /**
   * The one that the engine's animator belongs to, so that unloading another model leaves the
   * animation running.
   */
  private animatedModel: RenderModel | undefined

  constructor(private readonly engine: ModelsHost & AnimationHost) {}

  /**
   * The main model settles view, lights and scale of the viewer; others join it. A building that comes to a drawing takes
   * over from it.
   */
  add(model: RenderModel): void {
    const { engine } = this
    // Read before the queue changes, as the model that led until now has to give way below.
    const before = engine.model
    engine.modelQueue().addModel(model)
    this.dealIds()
    engine.model = mainModel(engine.modelQueue().getModels()) ?? null
    const isMain = engine.model === model
    if (isMain) engine.renderer().setUnitScale(model.getUnitScale())
    engine.selector.addModel(model)
    engine.visibilityManager.addModel(model)
    const kind = engine.kindOf(model)
    kind.enter(model)
    if (isMain) {
      // A drawing puts the camera back here. If another drawing leads next, it then saves that
      // restored state and not the flat one.
      if (before) engine.kindOf(before).giveWay()
      kind.lead(model)
    }
    engine.api.setActiveNavigationTool()
    if (isMain) {
      engine.setViewFromFile(model, true)
      engine.controls.recordHomeView()
      const box = model.getBoundingBox()
      // Half the diagonal serves as radius: a box of 2 by 3 by 6 is 7 across and gives 3.5.
      // Without a box it is 1.
      engine.initLights(box ? box.min.distanceTo(box.max) / 2 : 1)
    }
    kind.light(model)
    engine.fireRenderOptionChanged()
    engine.changes.count('looks')
  }

  setupMesh(model: RenderModel, geometry: JovBufferGeometry, materialId: string, matrix?: Matrix4): MeshInfo {
    const { isLines: isLine, is2d } = geometry
    const material = isLine
      ? this.lineMaterial(model, geometry, materialId)
      : this.surfaceMaterial(model, geometry, materialId)
    return { geometry, matrix, is2d, isLine, material }
  }

  loadComplete(model: RenderModel): void {
    const { engine } = this
    engine.isLoading = false
    engine.signalProgress(100, '')
    engine.visibilityChanged()
    // Ids are dealt again before the kind completes the model, because a drawing sets up its marks
    // there and its largest id is known only now.
    this.dealIds()
    engine.kindOf(model).complete(model)
    model.getGeometryList().printStats()
    if (this.lineMaterials.has(model)) engine.matman().togglePolygonOffset(true)
    if (model.getData().animations) this.animateWithTree(model)
    // Comes last, so that listeners find the marks in place, and the animator too if the object
    // tree was there already.
    engine.api.fireEvent({ type: GEOMETRY_LOADED_EVENT, model })
  }

  unload(model: RenderModel): void {
    const { engine } = this
    // Kept for leave and handOver, which run after the model has been torn down.
    const kind = engine.kindOf(model)
    // If the queue had nothing to remove, nothing is released or announced.
    if (!engine.modelQueue().removeModel(model)) return
    this.dealIds()
    // Must be settled before engine.model is worked out anew below.
    const wasMain = engine.model === model
    if (this.animatedModel === model) this.dropAnimator()
    // The selection must let go before the geometry that its proxies share is released.
    model.selector?.clearSelection()
    engine.overlays.deselectModel(model)
    model.dtor(engine.glrenderer())
    engine.matman().cleanup(model.getData())
    model.getData().propWorker?.dtor()
    model.loader?.dtor?.()
    engine.selector.removeModel(model)
    engine.visibilityManager.removeModel(model)
    engine.ground.forget()
    const left = engine.modelQueue().getModels()
    engine.model = mainModel(left) ?? null
    if (!engine.model) engine.exploding.scale = 0
    // The kind gets only the models of its own that are left: a drawing passes the drawing of ids
    // on to the last of them, or ends 2D mode if there is none.
    kind.leave(
      model,
      left.filter((other) => engine.kindOf(other) === kind),
    )
    this.handOver(kind, wasMain)
    engine.api.fireEvent({ type: MODEL_UNLOADED_EVENT, model })
    engine.visibilityChanged()
  }

  /** What was lit up may have another one then. */
  private dealIds(): void {
    this.engine.modelQueue().dealIds()
    this.engine.renderer().rolloverObjectId(0)
  }

  /** A drawing that is alone again lies flat. */
  private handOver(from: ModelKind, wasMain: boolean): void {
    const { engine } = this
    const { model } = engine
    // If the main one of two drawings goes, the other is of the same kind and nothing changes
    // hands. If a building goes and a drawing becomes the main model, the drawing leads. If
    // nothing is left, the old kind still gives way, but none leads.
    if (!wasMain || (model && engine.kindOf(model) === from)) return
    from.giveWay()
    if (!model) return
    engine.kindOf(model).lead(model)
    engine.setViewFromFile(model, true)
  }

  unloadAll(): void {
    // Works on a copy, since reverse turns an array round in place and unload takes models out of
    // the queue during the loop.
    for (const model of [...this.engine.modelQueue().getModels()].reverse()) this.unload(model)
  }

  private surfaceMaterial(model: RenderModel, geometry: JovBufferGeometry, materialId: string) {
    const materials = this.engine.matman()
    const material = materials.findMaterial(model.getData(), materialId)
    // Id and geometry flags are written on the material that was found, not on a copy.
    material.vktMatId = materialId
    materials.applyGeometryFlagsToMaterial(material, geometry)
    return material
  }

  /** One for each material and geometry with or without colours of its own. */
  private lineMaterial(model: RenderModel, geometry: JovBufferGeometry, materialId: string): LineMaterial {
    const materials = this.engine.matman()
    const vertexColors = 'color' in geometry.attributes
    const known = this.lineMaterials.get(model) ?? new Map<string, LineMaterial>()
    this.lineMaterials.set(model, known)
    // Material 1 gives 1_line_true for geometry with its own colours and 1_line_false without, so
    // the two never share a vertexColors setting.
    const key = `${materialId}_line_${vertexColors}`
    let material = known.get(key)
    if (!material) {
      material = new LineMaterial({ vertexColors })
      const surface = materials.findMaterial(model.getData(), materialId)
      // The default applies only if color is undefined, and lineColor has to stand first to be
      // usable as one.
      const { lineColor, color = lineColor } = surface as {
        [Name in 'color' | 'lineColor']?: LineMaterial['color']
      }
      if (!vertexColors && color) material.color = color
      // Filed under the same model data that unload hands to cleanup.
      materials.addMaterialNonHDR(key, material, model.getData())
      known.set(key, material)
    }
    return material
  }

  // --- Animation: a model that carries one gets an animator as soon as its object tree is there ---------------

  private animateWithTree(model: RenderModel): void {
    if (model.isObjectTreeCreated()) {
      this.animate(model)
      return
    }
    // Only the first of these starts the animation. The other two cover a tree that never comes
    // and a model that goes before it.
    const types = [OBJECT_TREE_CREATED_EVENT, OBJECT_TREE_UNAVAILABLE_EVENT, MODEL_UNLOADED_EVENT]
    waitForModel(this.engine.api, model, types, (type) => {
      if (type === OBJECT_TREE_CREATED_EVENT) this.animate(model)
    })
  }

  private animate(model: RenderModel): void {
    // Has to come first, as it also clears animatedModel. With several animated models, the latest
    // to get here has the animator.
    this.dropAnimator()
    this.animatedModel = model
    this.engine.keyFrameAnimator = new KeyFrameAnimator(
      this.engine,
      model,
      model.getData().animations as AnimationSet,
    )
    this.engine.api.fireEvent({ type: ANIMATION_READY_EVENT })
  }

  private dropAnimator(): void {
    this.engine.keyFrameAnimator?.destroy()
    this.engine.keyFrameAnimator = null
    this.animatedModel = undefined
  }
}
