/**
 * Makes a fresh machine ready: packages, Chromium and a Chinese font, and with `--browser` all that tests need. It then
 * fails when there is no Chromium in the end. Plain JavaScript without packages, because it runs before anything is installed.
 */
import { execFileSync, spawnSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { findChromium } from './chromium.mjs'

const needsBrowser = process.argv.includes('--browser')

installPackages()
installForBrowser()

/** `npm ci` writes its own copy of the lock file last, so that copy tells whether it ran to its end. */
function installPackages() {
  const installed = 'node_modules/.package-lock.json'
  if (existsSync(installed) && sameVersions(installed)) return
  console.log('Installing the packages …')
  execFileSync('npm', ['ci', '--no-audit', '--no-fund', '--loglevel=error'], { stdio: 'inherit' })
}

function sameVersions(installed) {
  const wanted = JSON.parse(readFileSync('package-lock.json', 'utf8')).packages
  const present = JSON.parse(readFileSync(installed, 'utf8')).packages
  return Object.entries(wanted).every(
    ([path, { version, optional }]) => path === '' || optional || present[path]?.version === version,
  )
}

/** The app can be served without a browser of its own; the tests can't run without one. */
function installForBrowser() {
  const missing = []
  if (!findChromium()) missing.push('chromium')
  if (!hasChineseFont()) missing.push('fonts-noto-cjk')
  // The engine of iPhones, and a screen for it. Other systems do without that test.
  if (needsBrowser && process.platform === 'linux' && !(has('WebKitWebDriver') && has('Xvfb', '-help'))) {
    missing.push('webkit2gtk-driver', 'xvfb', 'xauth')
  }
  if (missing.length === 0) return

  if (process.getuid?.() === 0 && has('apt-get')) {
    console.log(`Installing ${missing.join(' and ')} …`)
    const quiet = {
      stdio: ['ignore', 'ignore', 'inherit'],
      env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    }
    const run = (...args) => spawnSync('apt-get', ['-qq', ...args], quiet).status === 0
    run('update')
    if (run('install', '-y', '--no-install-recommends', ...missing)) return
  }
  console.warn(
    `Please install ${missing.join(' and ')} (on Debian: sudo apt-get install ${missing.join(' ')}), ` +
      'or name a Chromium or Chrome program in the environment variable CHROMIUM. ' +
      'Without the font, Chinese texts show as boxes.',
  )
  if (needsBrowser && !findChromium()) process.exit(1)
}

/** Without `fc-list` nobody can tell; other systems bring Chinese fonts along. */
function hasChineseFont() {
  const fonts = spawnSync('fc-list', [':lang=zh', 'family'], { encoding: 'utf8' })
  return fonts.error ? process.platform !== 'linux' : fonts.stdout.trim() !== ''
}

function has(program, question = '--version') {
  return !spawnSync(program, [question]).error
}
