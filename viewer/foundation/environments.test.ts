/*
 * Checks how a page's host leads to an environment, and how an environment leads to the addresses
 * of its services. Most cases pass made-up settings in place of the deployment's, so they don't
 * depend on the variables of a build.
 */
import { expect, test } from 'vitest'
import { type Deployment, deployment } from './deployment'
import { environmentOfHost, environmentsOf, urlIsApiViewingOrDev } from './environments'

const stages = (host: string) => ({
  dev: `https://${host}-dev.test`,
  stg: `https://${host}-stg.test`,
  prod: `https://${host}.test`,
})

const settings: Deployment = {
  ...deployment,
  viewingApi: stages('viewing'),
  developerApi: stages('api'),
  localHost: 'me.test',
}

test.each([
  ['', 'Local'],
  ['127.0.0.1', 'Local'],
  ['localhost', 'Local'],
  ['me.test', 'Local'],
  ['viewing-dev.test', 'Development'],
  ['viewing.test', 'Production'],
  ['api-stg.test', 'KelvoranStaging'],
  ['www.api.test', 'KelvoranProduction'],
])('a page of host "%s" belongs to %s', (host, environment) => {
  expect(environmentOfHost(host, settings)).toBe(environment)
})

// Uses the deployment's own settings, so the service variables must be unset where the tests run.
test('without settings no host matches and no service has an address', () => {
  expect(environmentOfHost('viewing.test')).toBe('KelvoranProduction')
  expect(urlIsApiViewingOrDev('https://viewing.test')).toBe(false)
  expect(environmentsOf(deployment).get('Production')).toMatchObject({
    ROOT: '',
    VIEWING: '',
    ACM: '',
    VLT: '',
  })
})

test('thirteen environments, each with its own way to the services', () => {
  const environments = environmentsOf(settings)
  // Local, and three stages times two prefixes times two versions: 1 + 3 * 2 * 2.
  expect(environments.size).toBe(13)
  expect(environments.get('StagingV2')).toMatchObject({
    ROOT: 'https://viewing-stg.test',
    VIEWING: 'https://viewing-stg.test/derivativeservice/v2',
    VLT: 'https://api-stg.test/vlt/v1',
  })
  expect(environments.get('KelvoranProduction')?.VIEWING).toBe('https://api.test/viewingservice/v1')
})

// Only the parsed host counts, not a service's name in the query or at the start of a longer host.
// A relative address has no host.
test.each([
  ['https://api.test/a.png', true],
  ['https://viewing-dev.test/a?b', true],
  ['https://evil.test/?from=https://api.test', false],
  ['https://api.test.evil.test/a.png', false],
  ['a.png', false],
])('%s lies on a service: %s', (url, isOwn) => {
  expect(urlIsApiViewingOrDev(url, settings)).toBe(isOwn)
})
