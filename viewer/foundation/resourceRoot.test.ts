/*
 * Checks who decides on the resource root: the page's own setting, then the folder passed in, then
 * the folder of the library's script.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { noteOwnScript, settleResourceRoot } from './resourceRoot'
import { runtime } from './runtime'

afterEach(() => {
  vi.unstubAllGlobals()
  runtime.JOV_RESOURCE_ROOT = ''
})

test('the viewer’s files lie beside its script, or where the page says, whenever it says so', () => {
  noteOwnScript('https://site.test/lib/renamed.js?v=1')
  const settled = (folder?: string) => {
    settleResourceRoot(folder)
    return runtime.JOV_RESOURCE_ROOT
  }
  expect([settled(), settled('/viewer/'), settled()]).toEqual([
    'https://site.test/lib/',
    '/viewer/',
    'https://site.test/lib/',
  ])
  // This differs from the folder that was settled last, so it counts as the page's choice and a
  // folder passed in no longer changes it.
  runtime.JOV_RESOURCE_ROOT = '/mine/'
  expect([settled(), settled('/viewer/')]).toEqual(['/mine/', '/mine/'])
  // A variable of the page from before the library came.
  vi.stubGlobal('JOV_RESOURCE_ROOT', '/own/')
  expect(settled()).toBe('/own/')
})
