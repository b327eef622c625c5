/*
 * Gathers functions, limits and classes into an object keyed by the namespace path under which
 * host pages find them. The entries are set when the module loads. `EnvironmentConfigurations` is
 * a plain object made from the map's entries at that time, so an entry added to the map later does
 * not appear in it.
 */
import { ViewingService } from '../shared/ViewingService'
import { deployment } from './deployment'
import { detectWebGL } from './detectWebGL'
import { EnvironmentConfigurations, urlIsApiViewingOrDev } from './environments'
import { setLanguage } from './i18n'
import { initializeLogger, Logger } from './Logger'
import { initializeNuvex } from './materialLibraries'
import { getParameterByName, getParameterByNameFromPath } from './pageAddress'
import { refreshRequestHeader } from './requestHeaders'
import { getResourceUrl, getScript, loadDependency } from './resources'
import { GPU_MEMORY_LIMIT, GPU_OBJECT_LIMIT, runtime } from './runtime'
import { initializeAuth, refreshCookie, refreshToken } from './tokens'

/** What classic host pages find of this floor, by the path of the namespace. */
export const published = {
  'Kelvoran.Viewing.Private': {
    detectWebGL,
    EnvironmentConfigurations: Object.fromEntries(EnvironmentConfigurations),
    // Read at the call, since `runtime.auth` is null until start-up and a plain value would stay
    // null here.
    getAuthObject: () => runtime.auth,
    // Also read at the call, so a later change of `deployment` is seen.
    getDemoDocumentURN: () => deployment.demoDocument,
    getParameterByName,
    getParameterByNameFromPath,
    getResourceUrl,
    getScript,
    GPU_MEMORY_LIMIT,
    GPU_OBJECT_LIMIT,
    initializeAuth,
    initializeLogger,
    initializeNuvex,
    inWorkerThread: false,
    loadDependency,
    Logger,
    refreshCookie,
    refreshRequestHeader,
    refreshToken,
    setLanguage,
    urlIsApiViewingOrDev,
    ViewingService,
  },
}
