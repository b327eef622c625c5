/*
 * Builds the table of service addresses for each stage and finds the entry that fits a page. The
 * table and both host checks take their addresses from the same settings, by default those of the
 * deployment. An unset service is an empty string throughout, which must neither become a path nor
 * match a host.
 */
import { type Deployment, deployment } from './deployment'
import { runtime } from './runtime'

export interface Environment {
  ROOT: string
  VIEWING: string
  ACM: string
  VLT: string
  JOV: {
    /** Host of the usage-logging server. */
    LOGGING: string
    /** Collaboration servers: the stage's own, then the one that all share. */
    RTC: string[]
  }
}

type Stage = 'dev' | 'stg' | 'prod'

/**
 * The keys become part of the environments' names, and `environmentOfHost` must answer with names
 * that `environmentsOf` has put in its map.
 */
const STAGES: Record<string, Stage> = { Development: 'dev', Staging: 'stg', Production: 'prod' }

/** Paths of the services. */
const APIS = {
  ACM: '/vlt-ext/v1/acmsessions',
  VLT: '/vlt/v1',
  VIEWING: '/viewingservice/v1',
  VIEWING2: '/derivativeservice/v2',
}

/** Every environment by its name. Those that begin with "Kelvoran" use the developer API alone. */
export function environmentsOf(settings: Deployment): Map<string, Environment> {
  const { viewingApi, developerApi, logging, collaboration } = settings
  const endpoints = (stage: Stage) => ({
    LOGGING: logging[stage],
    RTC: [collaboration[stage], collaboration.shared],
  })
  const environments = new Map<string, Environment>([
    ['Local', { ROOT: '', VIEWING: '', ACM: '', VLT: '', JOV: endpoints('dev') }],
  ])
  for (const [name, stage] of Object.entries(STAGES)) {
    for (const [prefix, root] of [
      ['', viewingApi[stage]],
      ['Kelvoran', developerApi[stage]],
    ]) {
      // The prefix changes only ROOT and VIEWING. ACM and VLT lie on the developer API in either
      // case: "Staging" has the viewing API's root, but its VLT is on the developer API.
      const environment = {
        ROOT: root,
        VIEWING: service(root, APIS.VIEWING),
        ACM: service(developerApi[stage], APIS.ACM),
        VLT: service(developerApi[stage], APIS.VLT),
        JOV: endpoints(stage),
      }
      environments.set(prefix + name, environment)
      // A shallow copy: both versions hold the same JOV object, so a change to it in one shows in
      // the other.
      environments.set(`${prefix + name}V2`, { ...environment, VIEWING: service(root, APIS.VIEWING2) })
    }
  }
  return environments
}

/**
 * Computed once, when the module loads.
 */
export const EnvironmentConfigurations = environmentsOf(deployment)

/** The environment of a page that names none. */
export function environmentOfHost(host: string, settings: Deployment = deployment): string {
  // The empty host has to be answered before the loop, where it would equal the `hostOf` of an
  // unset service.
  if (['', 'localhost', '127.0.0.1', settings.localHost].includes(host)) return 'Local'
  for (const [name, stage] of Object.entries(STAGES)) {
    if (host === hostOf(settings.viewingApi[stage])) return name
    if (host === hostOf(settings.developerApi[stage])) return `Kelvoran${name}`
  }
  return 'KelvoranProduction'
}

export function isDeveloperEnvironment(): boolean {
  return runtime.env?.startsWith('Kelvoran') ?? false
}

/** Whether an address lies on one of the services' own hosts. */
export function urlIsApiViewingOrDev(url: string, settings: Deployment = deployment): boolean {
  const host = hostOf(url)
  const services = [...Object.values(settings.viewingApi), ...Object.values(settings.developerApi)]
  // Unset services have the host "", and so has an address that can't be parsed. Without the first
  // check the two would match.
  return host !== '' && services.some((address) => hostOf(address) === host)
}

/**
 * An empty root stays empty. With the path added it would be an address on the page's own host.
 */
function service(root: string, path: string): string {
  return root && root + path
}

/**
 * Includes a port that isn't the scheme's default. A relative or empty address makes `URL` throw
 * and gives "".
 */
function hostOf(url: string): string {
  try {
    return new URL(url).host
  } catch {
    return ''
  }
}
