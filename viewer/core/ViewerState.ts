import { type CameraDescription, switchProjection } from '../engine/setViewFromCamera'
import { stderr } from '../foundation/stderr'
import { Vector3, Vector4 } from '../foundation/three'
import type { VktLoader } from '../loading/VktLoader'
import { LightPresets } from '../materials/lightPresets'
import { LAYER_VISIBILITY_CHANGED_EVENT } from '../shared/eventNames'
import { applyStateFilter, type StateFilter } from './applyStateFilter'
import { layersIn } from './layers'
import { looksOf, looksSavedIn, savedLooks, showLooks } from './pictureLooks'
import type { Viewer3D } from './Viewer3D'

/** A saved view as JSON. Records also come from other people, so that every value may be missing or wrong. */
export interface ViewerStateRecord {
  guid?: string
  /** The model's address in the viewing service. */
  seedURN?: string
  overrides?: { transformations: [] }
  /** Without a model empty, else one record. */
  objectSet?: Partial<ObjectState>[]
  viewport?: Partial<ViewState>
  renderOptions?: {
    /** Name of a light preset. */
    environment?: string
    ambientOcclusion?: Partial<{ enabled: boolean; radius: number; intensity: number }>
    /** Exposure and strength of the directional light, both log2. */
    toneMap?: Partial<{ method: number; exposure: number; lightMultiplier: number }>
    /** Looks of the picture, by the names that the rows of `SETTINGS` give them. */
    appearance?: Record<string, unknown>
  }
  /** Four numbers each. */
  cutplanes?: number[][]
  [ofExtensions: string]: unknown
}

interface ObjectState {
  /** Selected. */
  id: number[]
  /** Of a drawing, the indices of its visible layers, as texts. */
  isolated: (number | string)[]
  hidden: number[]
  explodeScale?: number
  idType: 'jov'
}

interface ViewState {
  name: string
  eye: number[]
  target: number[]
  up: number[]
  worldUpVector: number[]
  pivotPoint: number[]
  distanceToOrbit: number
  aspectRatio: number
  projection: 'perspective' | 'orthographic'
  isOrthographic: boolean
  fieldOfView: number
  orthographicHeight: number
}

interface CameraState extends CameraDescription {
  worldup: Vector3
}

/** Stands for the logarithm of 0. */
const NO_LIGHT = -1e-20

/** Viewers that show what a saved view has brought, and not what the user has chosen. */
const changedPictures = new WeakSet<Viewer3D>()

/** For an empty viewer: the looks and the cut of a saved view go with the last model. */
export function endLooksOfView(viewer: Viewer3D): void {
  if (!changedPictures.delete(viewer)) return
  showLooks(viewer, viewer.prefs)
  viewer.impl.setCutPlanes()
}

/** Makes records of a viewer's state, and brings a viewer into the state of a record. */
export class ViewerState {
  static readonly FILTER_ALL = true
  /** For whoever keeps only a part of a record that is there already. */
  readonly applyFilter = applyStateFilter

  constructor(private readonly viewer: Viewer3D) {}

  // --- Reading ------------------------------------------------------------------------------------------------

  getState(filter?: StateFilter): ViewerStateRecord {
    const { viewer } = this
    const state: ViewerStateRecord = {
      guid: Math.round(Math.random() * 0xffffffff).toString(16) + Date.now().toString(16),
      seedURN: this.getSeedUrn(),
      overrides: { transformations: [] },
      objectSet: viewer.impl.model ? [this.objects()] : [],
      viewport: this.view(),
      renderOptions: this.renderOptions(),
    }
    if (viewer.impl.model && !viewer.impl.is2d)
      state.cutplanes = viewer.getCutPlanes().map((plane) => plane.toArray())
    for (const extension of viewer.loadedExtensions?.values() ?? []) extension.getState(state)
    if (filter) applyStateFilter(state, filter)
    return state
  }

  getSeedUrn(): string {
    return (this.viewer.impl.model?.loader as VktLoader | undefined)?.vktUrn || ''
  }

  private objects(): ObjectState {
    const { viewer } = this
    if (viewer.impl.is2d) {
      const visible = this.getVisibleLayers2d()
      return { id: viewer.getSelection(), isolated: visible, hidden: [], idType: 'jov' }
    }
    return {
      id: viewer.getSelection(),
      isolated: viewer.getIsolatedNodes(),
      hidden: viewer.getHiddenNodes(),
      explodeScale: viewer.getExplodeScale(),
      idType: 'jov',
    }
  }

  /** Index 0 stands for what lies on no layer. */
  getVisibleLayers2d(): string[] {
    const materials = this.viewer.impl.matman()
    return [...(materials.layersMap?.keys() ?? [])]
      .filter((index) => materials.isLayerVisible(index))
      .map(String)
  }

  private view(): Partial<ViewState> {
    const { navigation } = this.viewer
    const { isPerspective, up, ownFov = navigation.getVerticalFov() } = this.viewer.getCamera()
    const { width, height } = navigation.getScreenViewport()
    return {
      name: '',
      eye: navigation.getPosition().toArray(),
      target: navigation.getTarget().toArray(),
      up: up.toArray(),
      worldUpVector: navigation.getWorldUpVector().toArray(),
      pivotPoint: navigation.getPivotPoint().toArray(),
      distanceToOrbit: navigation.getPivotPlaneDistance(),
      aspectRatio: width / height,
      projection: isPerspective ? 'perspective' : 'orthographic',
      isOrthographic: !isPerspective,
      ...(isPerspective ? { fieldOfView: ownFov } : { orthographicHeight: this.getOrthographicHeight() }),
    }
  }

  private renderOptions(): NonNullable<ViewerStateRecord['renderOptions']> {
    const { viewer } = this
    const { impl } = viewer
    const context = impl.renderer()
    return {
      environment: impl.lightPresetRow().name,
      ambientOcclusion: {
        enabled: looksOf(viewer).ambientShadows,
        radius: context.getAORadius(),
        intensity: context.getAOIntensity(),
      },
      toneMap: {
        method: context.getToneMapMethod(),
        exposure: context.getExposureBias(),
        lightMultiplier: this.getToneMapIntensity(),
      },
      appearance: savedLooks(viewer),
    }
  }

  private getOrthographicHeight(): number {
    const { isPerspective, top } = this.viewer.getCamera()
    return isPerspective ? 0 : Math.abs(2 * top)
  }

  private getToneMapIntensity(): number {
    const { dir_light1: light } = this.viewer.impl
    if (!light) return 0
    return light.intensity ? Math.log2(light.intensity) : NO_LIGHT
  }

  // --- Applying -----------------------------------------------------------------------------------------------

  /**
   * Answers false, and changes nothing, without a record or a model and while the camera travels. Also when all but an
   * isolation could be restored.
   */
  restoreState(viewerState: ViewerStateRecord, filter?: StateFilter, immediate = false): boolean {
    const { viewer } = this
    if (!viewerState) {
      stderr('restoreState has no viewer state to restore from.')
      return false
    }
    if (!viewer.impl.model) {
      stderr('restoreState has no viewer or model to restore.')
      return false
    }
    let state = viewerState
    if (filter && filter !== true) {
      state = JSON.parse(JSON.stringify(viewerState))
      applyStateFilter(state, filter)
    }
    if (viewer.navigation.getTransitionActive()) {
      stderr('Abort restoreState, animation in progress...')
      return false
    }
    const { objectSet, viewport, renderOptions, cutplanes } = state
    const objects = Array.isArray(objectSet) ? objectSet[0] : undefined
    const isShown = !objects || this.restoreVisible(objects)
    // After that: whoever isolates or hides deselects, but what is hidden may be selected.
    if (objects?.id) this.restoreSelection(numbersOf(objects.id))
    if (viewport) this.restoreCameraState(this.cameraOf(viewport), immediate)
    if (renderOptions) this.restoreRenderOptions(renderOptions)
    if (Array.isArray(cutplanes) && !viewer.impl.is2d) this.restoreCut(planesOf(cutplanes))
    for (const extension of viewer.loadedExtensions?.values() ?? []) extension.restoreState(state, immediate)
    return isShown
  }

  private restoreSelection(dbIds: number[]): void {
    if (!isSameSet(dbIds, this.viewer.getSelection())) this.viewer.select(dbIds)
  }

  private restoreCut(planes: Vector4[]): void {
    const { viewer } = this
    const before = viewer.getCutPlanes()
    const isSame = planes.length === before.length && planes.every((plane, i) => plane.equals(before[i]))
    if (isSame) return
    changedPictures.add(viewer)
    viewer.setCutPlanes(planes)
  }

  restoreCameraState(camera: CameraState, immediate = false): void {
    const { impl, navigation } = this.viewer
    const { position, target, up, worldup, fov, isPerspective } = camera
    impl.adjustOrthoCamera(camera)
    if (this.isCameraAt(camera)) {
      impl.controls.endTransition()
      return
    }
    if (!immediate) {
      switchProjection(impl.camera, isPerspective)
      navigation.setRequestTransitionWithUp(true, position, target, fov, up, worldup)
      return
    }
    impl.controls.endTransition()
    if (isPerspective) navigation.toPerspective()
    else navigation.toOrthographic()
    navigation.setCameraUpVector(up)
    navigation.setWorldUpVector(worldup, false)
    navigation.setView(position, target)
    navigation.setPivotPoint(target)
    navigation.setVerticalFov(fov, false)
    impl.syncCamera(true)
  }

  private isCameraAt({ position, target, up, worldup, fov, isPerspective }: CameraState): boolean {
    const { navigation } = this.viewer
    const camera = this.viewer.getCamera()
    const slack = 1e-6 * position.distanceTo(target)
    return (
      isPerspective === camera.isPerspective &&
      (!isPerspective || Math.abs(fov - navigation.getVerticalFov()) < 1e-6) &&
      position.distanceTo(navigation.getPosition()) <= slack &&
      target.distanceTo(navigation.getTarget()) <= slack &&
      target.distanceTo(navigation.getPivotPoint()) <= slack &&
      up.distanceTo(camera.up) < 1e-6 &&
      worldup.distanceTo(navigation.getWorldUpVector()) < 1e-6
    )
  }

  /** Answers false when it is known that what was isolated can't be: that takes the object tree. */
  private restoreVisible({ isolated, hidden, explodeScale }: Partial<ObjectState>): boolean {
    const { viewer } = this
    const isolatedIds = numbersOf(isolated)
    if (viewer.impl.is2d) {
      this.restoreLayers(isolatedIds)
      return true
    }
    let isShown = true
    const hiddenIds = numbersOf(hidden)
    const hide = () => {
      if (hiddenIds.length) viewer.hide(hiddenIds)
    }
    // Isolation waits for the tree, and would show again what was hidden before it.
    viewer.impl.model?.getObjectTree(
      () => {
        if (viewer.impl.visibilityManager.isShownAs(isolatedIds, hiddenIds)) return
        viewer.isolate(isolatedIds)
        if (!isolatedIds.length) hide()
      },
      () => {
        isShown = isolatedIds.length === 0
        if (!isShown) return
        viewer.impl.visibilityManager.isolate()
        hide()
      },
    )
    const scale = Number.parseFloat(String(explodeScale))
    if (Number.isFinite(scale)) viewer.explode(scale)
    return isShown
  }

  /** Without any, all are shown. */
  private restoreLayers(indices: number[]): void {
    const { viewer } = this
    const root = viewer.impl.model?.getLayersRoot()
    if (!root || indices.length === 0) {
      viewer.setLayerVisible(null, true)
      return
    }
    viewer.impl.setLayerVisible(layersIn(root), false)
    viewer.impl.setLayerVisible(indices, true)
    viewer.fireEvent(LAYER_VISIBILITY_CHANGED_EVENT)
  }

  /** What a record leaves out stays as it is. */
  private cameraOf(view: Partial<ViewState>): CameraState {
    const { navigation, impl } = this.viewer
    const camera = this.viewer.getCamera()
    const fileUp = impl.model?.getUpVector() ?? [0, 1, 0]
    return {
      position: vectorOf(view.eye, navigation.getPosition()),
      target: vectorOf(view.target, navigation.getTarget()),
      up: vectorOf(view.up, camera.up.clone()),
      worldup: vectorOf(view.worldUpVector, new Vector3().fromArray(fileUp)),
      fov: finite(Number.parseFloat(String(view.fieldOfView)), navigation.getVerticalFov()),
      isPerspective: view.isOrthographic === undefined ? camera.isPerspective : !view.isOrthographic,
      orthoScale: finite(Number(view.orthographicHeight ?? Number.NaN), this.getOrthographicHeight()),
    }
  }

  /** Only the picture changes, and not what the user has chosen for all models. */
  private restoreRenderOptions({
    ambientOcclusion,
    environment,
    toneMap,
    appearance,
  }: NonNullable<ViewerStateRecord['renderOptions']>): void {
    const { viewer } = this
    const { impl } = viewer
    changedPictures.add(viewer)
    const { enabled, radius, intensity } = ambientOcclusion ?? {}
    const looks = looksSavedIn(appearance ?? {}, impl.is2d)
    if (!impl.is2d) {
      const preset = LightPresets.findIndex(({ name }) => name === environment)
      Object.assign(looks, { lightPreset: preset < 0 ? undefined : preset, ambientShadows: enabled })
    }
    showLooks(viewer, looks)
    // The preset has brought its own.
    const context = impl.renderer()
    const isOther = radius !== context.getAORadius() || intensity !== context.getAOIntensity()
    if (isNumber(radius) && isNumber(intensity) && isOther) {
      context.setAOOptions(radius, intensity)
      impl.redrawOverlays()
    }
    const { lightMultiplier, exposure } = toneMap ?? {}
    if (isNumber(lightMultiplier) && isNumber(exposure)) {
      if (impl.dir_light1 && lightMultiplier !== this.getToneMapIntensity()) {
        impl.dir_light1.intensity = 2 ** lightMultiplier
        impl.redraw()
      }
      impl.setTonemapExposureBias(exposure)
    }
  }
}

// --- Values of records: numbers may be texts, and what is no number counts as missing ---------------------------

function isNumber(value: unknown): value is number {
  return Number.isFinite(value)
}

function finite(value: number, otherwise: number): number {
  return Number.isFinite(value) ? value : otherwise
}

/** Each once: hiding or selecting an object costs as much again each time. */
function numbersOf(list: unknown): number[] {
  if (!Array.isArray(list)) return []
  return [...new Set(list.map((entry) => Number.parseInt(String(entry), 10)).filter(Number.isFinite))]
}

function isSameSet(some: number[], others: number[]): boolean {
  const known = new Set(others)
  return new Set(some).size === known.size && some.every((id) => known.has(id))
}

function vectorOf(list: unknown, otherwise: Vector3): Vector3 {
  const numbers = Array.isArray(list) ? list.slice(0, 3).map((entry) => Number.parseFloat(String(entry))) : []
  return numbers.length === 3 && numbers.every(Number.isFinite) ? new Vector3().fromArray(numbers) : otherwise
}

function planesOf(list: unknown[]): Vector4[] {
  return list
    .filter((plane): plane is number[] => Array.isArray(plane) && plane.length >= 4)
    .map((plane) => plane.slice(0, 4).map(Number))
    .filter((plane) => plane.every(Number.isFinite))
    .map((plane) => new Vector4().fromArray(plane))
}
