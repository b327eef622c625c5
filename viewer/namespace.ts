import './shared/olderBrowsers'
import { published as core } from './core/published'
import { published as engine } from './engine/published'
import { published as extensions } from './extensions/published'
import { exitFullscreen, inFullscreen, launchFullscreen } from './foundation/fullscreen'
import { localize, translate } from './foundation/i18n'
import { published as foundation } from './foundation/published'
import { noteOwnScript } from './foundation/resourceRoot'
import { type Runtime, runtime } from './foundation/runtime'
import { stderr } from './foundation/stderr'
import { touchStartToClick } from './foundation/touchStartToClick'
import * as viewer from './full'
import { published as loading } from './loading/published'
import { published as materials } from './materials/published'
import { Cubrix } from './navigation/cube/Cubrix'
import { Gyrel } from './navigation/Gyrel'
import { published as render } from './render/published'
import { published as scene } from './scene/published'
import { isAndroidDevice, isIOSDevice, isMobileDevice, isTouchDevice } from './shared/device'
import { published as ui } from './ui/published'

/** The tree of names, and the globals, that classic host pages use. */

type Namespace = Record<string, unknown>

/** The innermost object of a dotted path below the global one; missing levels are made. */
function KelvoranNamespace(dottedPath: string): Namespace {
  let level = globalThis as unknown as Namespace
  for (const name of dottedPath.split('.')) {
    level[name] ??= {}
    level = level[name] as Namespace
  }
  return level
}

/**
 * Adds the names of one floor. Where nothing stands yet, their record itself does: what a page sets there is seen by
 * its owner.
 */
function publish(dottedPath: string, names: Namespace): void {
  const path = dottedPath.split('.')
  const name = path.pop() as string
  const level = path.length > 0 ? KelvoranNamespace(path.join('.')) : (globalThis as unknown as Namespace)
  if (level[name]) Object.assign(level[name], names)
  else level[name] = names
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

noteOwnScript((globalThis.document?.currentScript as HTMLScriptElement | null)?.src)
const before = Reflect.get(globalThis, 'JOV_RESOURCE_ROOT')
if (typeof before === 'string') runtime.JOV_RESOURCE_ROOT = before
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
  Gyrel: Reflect.get(globalThis, 'Gyrel') ?? Object.assign(Gyrel, { Cubrix }),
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

for (const floor of [foundation, scene, render, materials, loading, engine, core, ui, extensions]) {
  for (const [path, names] of Object.entries(floor)) publish(path, names)
}
