import { spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { createRequire } from 'node:module'
import { delimiter, join } from 'node:path'

const NAMES = ['chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome', 'chrome']

/**
 * Path of the browser for tests: the environment variable CHROMIUM, else one on PATH or where Chrome installs itself,
 * else the one that Playwright has fetched. Only for that one the packages have to be there.
 * @returns {string | undefined}
 */
export function findChromium() {
  const { CHROMIUM, PATH = '', PROGRAMFILES, LOCALAPPDATA } = process.env
  if (CHROMIUM) return CHROMIUM
  const places = [
    ...PATH.split(delimiter).flatMap((folder) => NAMES.map((name) => join(folder, name))),
    '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
    ...[PROGRAMFILES, LOCALAPPDATA].map((folder) => `${folder}\\Google\\Chrome\\Application\\chrome.exe`),
  ]
  return places.find(canRun) ?? [ofPlaywright()].find(canRun)
}

function ofPlaywright() {
  return createRequire(import.meta.url)('playwright').chromium.executablePath()
}

/**
 * Some systems have a program in its place that only tells how to install it, or lack the libraries for it.
 * @param {string} path
 */
export function canRun(path) {
  // On Windows the question would open a window.
  return existsSync(path) && (process.platform === 'win32' || spawnSync(path, ['--version']).status === 0)
}

/**
 * With each window the first three would load two pages of the address bar's own and a process in store, which costs more
 * than the app's page. The others are those that Playwright switches off: Chromium takes only one such list.
 */
const UNWANTED = [
  'WebUIOmniboxPopup',
  'WebUIOmniboxAimPopup',
  'SpareRendererForSitePerProcess',
  'AimEnabled',
  'AvoidCorsURLLoaderRestartOnRedirect',
  'AvoidUnnecessaryBeforeUnloadCheckSync',
  'DestroyProfileOnBrowserClose',
  'HttpsFirstBalancedModeAutoEnable',
  'HttpsUpgrades',
  'LensOverlay',
  'MediaRouter',
  'NetworkTimeServiceQuerying',
  'OptimizationHints',
  'PaintHolding',
  'PreconnectToSearch',
  'SuppressFullscreenFromUnfocusedView',
  'ThirdPartyStoragePartitioning',
]

/**
 * WebGL in software, so that pictures are the same on every machine. The page around it is painted without it: a spinner
 * or a list that slides in would otherwise keep all cores busy.
 */
export const CHROMIUM_ARGS = [
  '--use-angle=swiftshader',
  '--enable-unsafe-swiftshader',
  '--disable-gpu-compositing',
  '--disable-gpu-rasterization',
  `--disable-features=${UNWANTED.join()}`,
]

/** A camera that shows a test picture, and a user who always allows it. */
export const FAKE_CAMERA = ['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream']
