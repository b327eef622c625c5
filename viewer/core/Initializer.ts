import { EnvironmentConfigurations, environmentOfHost } from '../foundation/environments'
import { languageOf, setLanguage } from '../foundation/i18n'
import { initializeLogger, type UsageLogOptions } from '../foundation/Logger'
import { LIBRARY_NAME } from '../foundation/libraryName'
import { initializeNuvex } from '../foundation/materialLibraries'
import { getParameterByName, getParameterByNameFromPath } from '../foundation/pageAddress'
import { settleResourceRoot } from '../foundation/resourceRoot'
import { getScript } from '../foundation/resources'
import { runtime } from '../foundation/runtime'
import { stderr } from '../foundation/stderr'
import { setConsoleFunction } from '../foundation/three'
import { type AuthOptions, initializeAuth } from '../foundation/tokens'
import { initWorkerScript } from '../loading/workerFactory'
import { upperFloors } from './upperFloors'

export interface InitializerOptions extends AuthOptions, UsageLogOptions {
  /** Name of the environment; the page's address decides when it is empty. */
  env?: string
  /** Only the text "true" switches offline mode on. */
  offline?: string
  offlineResourcePrefix?: string
  /** One more script name that tells where the viewer's files lie. */
  libraryName?: string
  webGLHelpLink?: string
  /** A language tag; the browser's when absent. */
  language?: string
  /** The user as live review shows them. */
  userInfo?: { name: string }
  comment2Token?: string
  /** For the host page's own use. */
  document?: unknown
}

/**
 * The first call of every host page: it settles the environment, the resources, the usage log, the access token and
 * the language, and then calls back, once. A second call does all of it again.
 */
export function Initializer(options?: InitializerOptions, callback: () => void = () => {}): void {
  const given = options ?? {}
  runtime.WEBGL_HELP_LINK = options ? options.webGLHelpLink : null
  initializeEnvironmentVariable(given)
  initializeServiceEndPoints(given)
  initializeNuvex()
  initWorkerScript()
  setConsoleFunction((type, message, ...values) => {
    if (type === 'warn') stderr(message, ...values)
    else console[type](message, ...values)
  })
  initializeLogger(given)
  initializeAuth(callback, given)
  initializeLocalization(given)
  initializeUserInfo(given)
}

export function initializeEnvironmentVariable(options: InitializerOptions = {}): void {
  const { hostname } = location
  const wanted = options.env || getParameterByName('env')
  const isKnown = EnvironmentConfigurations.has(wanted)
  if (wanted && !isKnown) console.warn(`Unknown environment: ${wanted}`)
  runtime.env = isKnown ? wanted : environmentOfHost(hostname)
  runtime.offline = options.offline === 'true'
  runtime.offlineResourcePrefix = options.offlineResourcePrefix || null
  stderr(`Host name : ${hostname}`)
  stderr(`Environment initialized as : ${runtime.env}`)
}

export function initializeServiceEndPoints(options: InitializerOptions = {}): void {
  const environment = EnvironmentConfigurations.get(runtime.env ?? '')
  runtime.VIEWING_URL = environment?.VIEWING ?? ''
  runtime.ACM_SESSION_URL = environment?.ACM ?? ''
  runtime.VLT_URL = environment?.VLT ?? ''

  const script = findLibrary([`${LIBRARY_NAME}.js`, `${LIBRARY_NAME}.min.js`, options.libraryName])
  settleResourceRoot(script.root)
  runtime.JOV_RESOURCE_VERSION = resourceVersion(getParameterByNameFromPath('v', script.address))
}

export function initializeLocalization({ language }: InitializerOptions = {}): void {
  void setLanguage(languageOf(language || navigator.language))
}

export function initializeUserInfo({ userInfo, comment2Token }: InitializerOptions = {}): void {
  if (userInfo) upperFloors.setUserName?.(userInfo.name)
  runtime.comment2Token = userInfo && comment2Token
}

/** The script element that the viewer came with, and the folder where it lies. */
function findLibrary(names: (string | undefined)[]): { address: string; root?: string } {
  let address = ''
  for (const name of names) {
    const script = name && getScript(name)
    if (!script) continue
    address = script.src
    if (address.includes(name)) return { address, root: address.slice(0, address.indexOf(name)) }
  }
  return { address }
}

/** Added to the addresses of resources, so that they change with the viewer. */
function resourceVersion(requested: string): string | null {
  const built = `v${runtime.JOV_VIEWER_VERSION}`
  if (!requested) {
    stderr(`No viewer version specified, will implicitly use ${runtime.JOV_VIEWER_VERSION}`)
    return null
  }
  if (requested !== built) {
    console.warn(
      `Version string mismatch between requested and actual version: ${requested} vs. ${built}. Using ${requested}`,
    )
  }
  return requested
}
