import { Animation } from './core/animation/Animation'
import { AnimationHandler } from './core/animation/AnimationHandler'
import { AnnotationAnimation } from './core/animation/AnnotationAnimation'
import { CameraAnimation } from './core/animation/CameraAnimation'
import { KeyFrameAnimator } from './core/animation/KeyFrameAnimator'
import { MeshAnimation } from './core/animation/MeshAnimation'
import { PolylineAnimation } from './core/animation/PolylineAnimation'
import { VisibilityAnimation } from './core/animation/VisibilityAnimation'
import { convertUnits } from './core/convertUnits'
import { formatValueWithUnits } from './core/formatValueWithUnits'
import {
  initializeEnvironmentVariable,
  initializeLocalization,
  initializeServiceEndPoints,
  initializeUserInfo,
} from './core/Initializer'
import { PREF_CHANGED_EVENT, PREF_RESET_EVENT, Preferences } from './core/Preferences'
import { Viewer3DImpl } from './core/Viewer3DImpl'
import { deployment } from './foundation/deployment'
import { detectWebGL } from './foundation/detectWebGL'
import { EnvironmentConfigurations, urlIsApiViewingOrDev } from './foundation/environments'
import { exitFullscreen, inFullscreen, launchFullscreen } from './foundation/fullscreen'
import { localize, setLanguage, translate } from './foundation/i18n'
import { initializeLogger, Logger } from './foundation/Logger'
import { initializeNuvex } from './foundation/materialLibraries'
import { getParameterByName, getParameterByNameFromPath } from './foundation/pageAddress'
import { refreshRequestHeader } from './foundation/requestHeaders'
import { getResourceUrl, getScript, loadDependency } from './foundation/resources'
import { GPU_MEMORY_LIMIT, GPU_OBJECT_LIMIT, type Runtime, runtime } from './foundation/runtime'
import { stderr } from './foundation/stderr'
import { initializeAuth, refreshCookie, refreshToken } from './foundation/tokens'
import { touchStartToClick } from './foundation/touchStartToClick'
import * as viewer from './index'
import { VktLoader } from './loading/VktLoader'
import { CreateCubeMapFromColors, DecodeEnvMap } from './materials/environmentMaps'
import {
  BackgroundPresets,
  DefaultLightPreset,
  DefaultLightPreset2d,
  LightPresets,
} from './materials/lightPresets'
import { Gyrel } from './navigation/Gyrel'
import { GlimmetWebGLRenderer } from './render/GlimmetWebGLRenderer'
import { GaussianPass } from './render/passes/GaussianPass'
import { GroundReflection } from './render/passes/GroundReflection'
import { GroundShadow } from './render/passes/GroundShadow'
import { JovShaderPass } from './render/passes/JovShaderPass'
import { RenderContext } from './render/RenderContext'
import { publishedShaders } from './render/shaders/publishedShaders'
import { FragmentList } from './scene/FragmentList'
import { FragmentPointer } from './scene/FragmentPointer'
import { CONTAINS, INTERSECTS, OUTSIDE } from './scene/FrustumIntersector'
import {
  MESH_HIDE,
  MESH_HIGHLIGHTED,
  MESH_ISLINE,
  MESH_MOVED,
  MESH_RENDERFLAG,
  MESH_VISIBLE,
  RENDER_FINISHED,
  RENDER_HIDDEN,
  RENDER_HIGHLIGHTED,
  RENDER_NORMAL,
} from './scene/flags'
import { GeometryList } from './scene/GeometryList'
import { InstanceTree } from './scene/InstanceTree'
import type { JovBufferGeometry } from './scene/JovBufferGeometry'
import { MultiModelSelector } from './scene/MultiModelSelector'
import { MultiModelVisibilityManager } from './scene/MultiModelVisibilityManager'
import { meshToGeometry } from './scene/meshToGeometry'
import { Selector } from './scene/Selector'
import { VisibilityManager } from './scene/VisibilityManager'
import { isAndroidDevice, isIOSDevice, isMobileDevice, isTouchDevice } from './shared/device'
import type { MeshData } from './shared/meshData'
import { ViewingService } from './shared/ViewingService'

/** The tree of names, and the globals, that classic host pages use. */

type Namespace = Record<string, unknown>

/** A mesh as a worker posts it, which becomes a geometry in its place. */
interface MeshRecord {
  mesh: MeshData | null
  is2d?: boolean
  geometry?: JovBufferGeometry
}

/** The innermost object of a dotted path below the global one; missing levels are made. */
function KelvoranNamespace(dottedPath: string): Namespace {
  let level = globalThis as unknown as Namespace
  for (const name of dottedPath.split('.')) {
    level[name] ??= {}
    level = level[name] as Namespace
  }
  return level
}

/** Shows fields of the run-time record under the same names, to read and to set. */
function publishRuntime(place: object, fields: (keyof Runtime)[]): void {
  for (const field of fields) {
    // Answers false where the page has a variable of that name, which then stays the page's own.
    Reflect.defineProperty(place, field, {
      get: () => runtime[field],
      set: (value) => Object.assign(runtime, { [field]: value }),
      configurable: true,
      enumerable: true,
    })
  }
}

publishRuntime(globalThis, [
  'auth',
  'VIEWING_URL',
  'ACM_SESSION_URL',
  'VLT_URL',
  'NUVEX_ROOT',
  'OMBREL_ROOT',
  'LOCALIZATION_REL_PATH',
  'JOV_VIEWER_VERSION',
  'JOV_VIEWER_PATCH',
  'JOV_BUILD_TYPE',
  'JOV_RESOURCE_VERSION',
  'JOV_RESOURCE_ROOT',
  'JOV_THIRD_PARTY_COOKIE',
])

Object.assign(globalThis, {
  KelvoranNamespace,
  getGlobal: () => globalThis,
  stderr,
  isMobileDevice,
  isTouchDevice,
  isAndroidDevice,
  isIOSDevice,
  _isIE11: false,
  launchFullscreen,
  exitFullscreen,
  inFullscreen,
  touchStartToClick,
  rescueFromPolymer: (object: unknown) => object,
  // A page that has a class of this name keeps it.
  Gyrel: Reflect.get(globalThis, 'Gyrel') ?? Gyrel,
})

const Viewing = KelvoranNamespace('Kelvoran.Viewing')
publishRuntime(Viewing, ['HTTP_REQUEST_HEADERS', 'ACM_SESSION_ID'])
Object.assign(Viewing, viewer, {
  i18n: { translate, localize },
  isIE11: false,
  isBrowser: true,
})

const Private = KelvoranNamespace('Kelvoran.Viewing.Private')
publishRuntime(Private, [
  'env',
  'logger',
  'docItemId',
  'token',
  'assets',
  'offline',
  'offlineResourcePrefix',
  'WEBGL_HELP_LINK',
  'comment2Token',
])
Object.assign(Private, {
  // foundation
  EnvironmentConfigurations: Object.fromEntries(EnvironmentConfigurations),
  GPU_MEMORY_LIMIT,
  GPU_OBJECT_LIMIT,
  Logger,
  ViewingService,
  inWorkerThread: false,
  detectWebGL,
  getAuthObject: () => runtime.auth,
  getDemoDocumentURN: () => deployment.demoDocument,
  getParameterByName,
  getParameterByNameFromPath,
  getResourceUrl,
  getScript,
  initializeAuth,
  initializeEnvironmentVariable,
  initializeLocalization,
  initializeLogger,
  initializeNuvex,
  initializeServiceEndPoints,
  initializeUserInfo,
  loadDependency,
  refreshCookie,
  refreshRequestHeader,
  refreshToken,
  setLanguage,
  urlIsApiViewingOrDev,

  // scene and loading
  BufferGeometryUtils: {
    meshToGeometry(record: MeshRecord): void {
      if (record.mesh) record.geometry = meshToGeometry(record.mesh, record.is2d)
      record.mesh = null
    },
  },
  CONTAINS,
  FragmentList,
  FragmentPointer,
  GeometryList,
  INTERSECTS,
  InstanceTree,
  MESH_HIDE,
  MESH_HIGHLIGHTED,
  MESH_ISLINE,
  MESH_MOVED,
  MESH_RENDERFLAG,
  MESH_VISIBLE,
  MultiModelSelector,
  MultiModelVisibilityManager,
  OUTSIDE,
  RENDER_FINISHED,
  RENDER_HIDDEN,
  RENDER_HIGHLIGHTED,
  RENDER_NORMAL,
  Selector,
  VisibilityManager,
  VktLoader,

  // render and materials
  BackgroundPresets,
  CreateCubeMapFromColors,
  DecodeEnvMap,
  DefaultLightPreset,
  DefaultLightPreset2d,
  GaussianPass,
  GlimmetWebGLRenderer,
  GroundReflection,
  GroundShadow,
  JovShaderPass,
  LightPresets,
  RenderContext,

  // core
  Animation,
  AnimationHandler,
  AnnotationAnimation,
  CameraAnimation,
  KeyFrameAnimator,
  MeshAnimation,
  PREF_CHANGED_EVENT,
  PREF_RESET_EVENT,
  PolylineAnimation,
  Preferences,
  Viewer3DImpl,
  VisibilityAnimation,
  convertUnits,
  formatValueWithUnits,
  // The class stands from the start; classic pages ask for it before they make a camera.
  init_UnifiedCamera() {},
})

Object.assign(KelvoranNamespace('Kelvoran.Viewing.Shaders'), publishedShaders)

for (const name of ['UI', 'Extensions']) KelvoranNamespace(`Kelvoran.Viewing.${name}`)
