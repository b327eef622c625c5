/**
 * Makes a fresh machine ready: packages, Chromium and a Chinese font; with `--browser` also what only tests need. With
 * `--port` it looks first whether the app can be served. Plain JavaScript without packages, because it runs before
 * anything is installed.
 */
import { spawnSync } from 'node:child_process'
import * as fs from 'node:fs'
import { resolve } from 'node:path'
import { canRun, findChromium } from './chromium.mjs'
import { freePort, giveUp } from './hindrances.mjs'

const forTests = process.argv.includes('--browser')

/** npm's own list of what it has installed. */
const LIST = '.package-lock.json'

try {
  requireNode()
  requireWritable()
  if (process.argv.includes('--port')) await freePort()
  installPackages()
  installForBrowser()
} catch (failure) {
  giveUp(failure)
}

/** Under another version npm leaves out the packages that build the app, and doesn't notice when a newer one comes. */
function requireNode() {
  const [major, minor] = process.versions.node.split('.').map(Number)
  if (major > 22 || (major === 22 && minor >= 12) || (major === 20 && minor >= 19)) return
  throw new Error(`This needs Node 20.19, 22.12 or newer, and here is Node ${process.versions.node}.`)
}

function requireWritable() {
  for (const name of ['node_modules', 'dist', 'data']) {
    const folder = resolve(fs.existsSync(name) ? name : '.')
    try {
      fs.accessSync(folder, fs.constants.W_OK)
    } catch {
      throw new Error(`You may not write into ${folder}.`)
    }
  }
}

/** npm works in a folder of its own, where neither an interrupted start nor another one beside this is in its way. */
function installPackages() {
  if (arePackagesThere()) return
  console.log('Installing the packages …')
  const apart = `node_modules/.new-${process.pid}`
  fs.mkdirSync(apart, { recursive: true })
  for (const file of ['package.json', 'package-lock.json']) fs.copyFileSync(file, `${apart}/${file}`)
  const options = '--include=dev --no-audit --no-fund --fetch-retries=1 --fetch-retry-mintimeout=1000'
  const npm = spawnSync(`npm ci --json --loglevel=silent ${options}`, {
    cwd: apart,
    shell: true,
    encoding: 'utf8',
  })
  if (!arePackagesThere()) moveIn(`${apart}/node_modules`)
  for (const name of fs.readdirSync('node_modules')) {
    const [, pid] = /^\.new-(\d+)$/.exec(name) ?? []
    if (pid && (Number(pid) === process.pid || hasEnded(pid)))
      fs.rmSync(`node_modules/${name}`, { recursive: true })
  }
  if (arePackagesThere()) return
  const [, reason = 'npm doesn’t say why'] = /"summary": "([^"\\]+)/.exec(npm.stdout) ?? []
  throw new Error(`The packages can’t be installed: ${reason}`)
}

/** Nothing happens to the old packages before all of the new ones are there. */
function moveIn(folder) {
  if (!fs.existsSync(`${folder}/${LIST}`)) return
  const remove = (name) => fs.rmSync(`node_modules/${name}`, { recursive: true, force: true })
  const old = fs.readdirSync('node_modules').filter((name) => !name.startsWith('.'))
  for (const name of [LIST, '.bin', ...old]) remove(name)
  const names = fs.readdirSync(folder).filter((name) => name !== LIST)
  for (const name of [...names, LIST]) fs.renameSync(`${folder}/${name}`, `node_modules/${name}`)
}

/** The list of what is installed comes last, so it tells whether all is there. */
function arePackagesThere() {
  if (!fs.existsSync(`node_modules/${LIST}`)) return false
  const wanted = JSON.parse(fs.readFileSync('package-lock.json', 'utf8')).packages
  const present = JSON.parse(fs.readFileSync(`node_modules/${LIST}`, 'utf8')).packages
  return Object.entries(wanted).every(
    ([path, { version, optional }]) =>
      path === '' ||
      optional ||
      (present[path]?.version === version && fs.existsSync(`${path}/package.json`)),
  )
}

function hasEnded(pid) {
  try {
    return !process.kill(pid, 0)
  } catch {
    return true
  }
}

/** The app can be served without a browser of its own, and tests that need none run without one. */
function installForBrowser() {
  const { CHROMIUM } = process.env
  if (forTests && CHROMIUM && !canRun(CHROMIUM))
    throw new Error(`CHROMIUM names ${CHROMIUM}, which doesn’t run.`)
  const mayInstall = process.getuid?.() === 0 && has('apt-get')
  const missing = listMissing(mayInstall)
  if (missing.length === 0) return
  if (mayInstall) {
    console.log(`Installing ${missing.join(' and ')} …`)
    const options = { stdio: 'ignore', env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' } }
    const run = (...args) => spawnSync('apt-get', ['-qq', ...args], options)
    run('update')
    run('install', '-y', '--no-install-recommends', ...missing)
  }
  if (forTests && !findChromium()) {
    console.log('Fetching Chromium …')
    spawnSync('npx playwright install --no-shell chromium', { shell: true, stdio: 'ignore' })
  }
  const still = listMissing(mayInstall)
  if (still.length > 0)
    console.warn(`Not here: ${still.join(', ')}. On Debian: sudo apt-get install ${still.join(' ')}`)
}

/** Debian's names of what shows the app, and for tests also the engine of iPhones with a screen for it. */
function listMissing(withBrowser) {
  const missing = []
  if ((forTests || withBrowser) && !findChromium()) missing.push('chromium')
  if (!hasChineseFont()) missing.push('fonts-noto-cjk')
  if (forTests && process.platform === 'linux' && !(has('WebKitWebDriver') && has('Xvfb', '-help'))) {
    missing.push('webkit2gtk-driver', 'xvfb', 'xauth')
  }
  return missing
}

/** Without `fc-list` nobody can tell; other systems bring Chinese fonts along. */
function hasChineseFont() {
  const fonts = spawnSync('fc-list', [':lang=zh', 'family'], { encoding: 'utf8' })
  return fonts.error ? process.platform !== 'linux' : fonts.stdout.trim() !== ''
}

function has(program, question = '--version') {
  return !spawnSync(program, [question]).error
}
