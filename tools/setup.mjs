/**
 * Makes a fresh machine ready: packages, Chromium and a Chinese font, and with `--browser` all that tests need. It then
 * fails when there is no Chromium in the end. Plain JavaScript without packages, because it runs before anything is installed.
 */
import { spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, readFileSync } from 'node:fs'
import { findChromium } from './chromium.mjs'

const needsBrowser = process.argv.includes('--browser')

requireNode()
await installPackages()
installForBrowser()

/** Under another version npm leaves out the packages that build the app, and doesn't notice when a newer one comes. */
function requireNode() {
  const [major, minor] = process.versions.node.split('.').map(Number)
  if (major > 22 || (major === 22 && minor >= 12) || (major === 20 && minor >= 19)) return
  console.error(`This needs Node 20.19, 22.12 or newer, and here is Node ${process.versions.node}.`)
  process.exit(1)
}

async function installPackages() {
  if (arePackagesThere()) return
  console.log('Installing the packages …')
  const options = ['--no-audit', '--no-fund', '--loglevel=error']
  // An interrupted npm goes on for a while and then clears away what it has made, and the next start's packages with it.
  const npm = spawn('npm', ['ci', ...options], { stdio: 'inherit', detached: true })
  const stop = () => {
    process.kill(-npm.pid, 'SIGKILL')
    process.exit(1)
  }
  const signals = ['SIGINT', 'SIGTERM', 'SIGHUP']
  for (const signal of signals) process.once(signal, stop)
  const [code] = await once(npm, 'close')
  for (const signal of signals) process.off(signal, stop)
  // Without a connection some versions of npm report success.
  if (code === 0 && arePackagesThere()) return
  console.error('The packages can’t be installed. Does the registry of npm answer?')
  process.exit(1)
}

/** `npm ci` writes its own copy of the lock file last, so that copy tells whether it ran to its end. */
function arePackagesThere() {
  const installed = 'node_modules/.package-lock.json'
  if (!existsSync(installed)) return false
  const wanted = JSON.parse(readFileSync('package-lock.json', 'utf8')).packages
  const present = JSON.parse(readFileSync(installed, 'utf8')).packages
  return Object.entries(wanted).every(
    ([path, { version, optional }]) =>
      path === '' || optional || (present[path]?.version === version && existsSync(`${path}/package.json`)),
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
      'or name a Chromium or Chrome program in the environment variable CHROMIUM.' +
      (missing.includes('fonts-noto-cjk') ? ' Without the font, Chinese texts show as boxes.' : '') +
      (needsBrowser ? '' : ' The app starts without them.'),
  )
  if (needsBrowser && !findChromium()) {
    console.error('No test was run. Those that need no browser: npx vitest run --project rules')
    process.exit(1)
  }
}

/** Without `fc-list` nobody can tell; other systems bring Chinese fonts along. */
function hasChineseFont() {
  const fonts = spawnSync('fc-list', [':lang=zh', 'family'], { encoding: 'utf8' })
  return fonts.error ? process.platform !== 'linux' : fonts.stdout.trim() !== ''
}

function has(program, question = '--version') {
  return !spawnSync(program, [question]).error
}
