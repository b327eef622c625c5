import { expect, test } from 'vitest'
import { type Deployment, deployment } from './deployment'
import { environmentOfHost, environmentsOf, urlIsApiViewingOrDev } from './environments'
import { getParameterByNameFromPath, withoutToken } from './pageAddress'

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
  expect(environments.size).toBe(13)
  expect(environments.get('StagingV2')).toMatchObject({
    ROOT: 'https://viewing-stg.test',
    VIEWING: 'https://viewing-stg.test/derivativeservice/v2',
    VLT: 'https://api-stg.test/vlt/v1',
  })
  expect(environments.get('KelvoranProduction')?.VIEWING).toBe('https://api.test/viewingservice/v1')
})

test.each([
  ['https://api.test/a.png', true],
  ['https://viewing-dev.test/a?b', true],
  ['https://evil.test/?from=https://api.test', false],
  ['https://api.test.evil.test/a.png', false],
  ['a.png', false],
])('%s lies on a service: %s', (url, isOwn) => {
  expect(urlIsApiViewingOrDev(url, settings)).toBe(isOwn)
})

test.each([
  ['p?xenv=1&env=a+b%20c', 'a b c'],
  ['p?env=1&env=2', '1'],
  ['p#/view?env=x&y', 'x'],
  ['p?env=a#b', 'a'],
  ['p?env=100%', '100%'],
  ['p?other=1', ''],
])('%s says env is "%s"', (url, value) => {
  expect(getParameterByNameFromPath('env', url)).toBe(value)
})

test.each([
  ['p?accessToken=t', 'p'],
  ['p?a=1&accessToken=t&accessToken=u&b=2#c', 'p?a=1&b=2#c'],
  ['p?accessToken=t&b=2', 'p?b=2'],
  ['p?a=1#access_token=t', 'p?a=1'],
  ['p?a=1&b', 'p?a=1&b'],
])('%s is logged as %s', (url, logged) => {
  expect(withoutToken(url)).toBe(logged)
})
