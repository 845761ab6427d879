import { spawnSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { root } from './build-info.js'
import { findChromium } from './find-chromium.js'

/** Installs what this machine still lacks to build and run the client. */
export function setUp() {
  installPackages()
  installSystemPrograms()
}

function installPackages() {
  if (packagesAreCurrent()) return
  console.log('Installing the packages …')
  run('npm', [existsSync(join(root, 'node_modules')) ? 'install' : 'ci', '--no-audit', '--no-fund', '--loglevel=error'])
}

/** Every package that the lock file names for all systems is installed in that version. */
function packagesAreCurrent() {
  const read = (/** @type {string} */ file) => JSON.parse(readFileSync(join(root, file), 'utf8')).packages
  try {
    const installed = read('node_modules/.package-lock.json')
    return Object.entries(read('package-lock.json')).every(
      ([path, { version, optional }]) => path === '' || optional || installed[path]?.version === version,
    )
  } catch {
    return false
  }
}

/** Chromium shows the windows; without a Chinese font its texts are empty boxes, and Linux unpacks with "unzip". */
function installSystemPrograms() {
  const missing = findChromium() ? [] : ['chromium']
  if (process.platform === 'linux') {
    if (!hasOutput('fc-list', [':lang=zh'])) missing.push('fonts-noto-cjk')
    if (!hasOutput('unzip', ['-v'])) missing.push('unzip')
  }
  if (missing.length === 0) return
  if (existsSync('/etc/debian_version') && process.getuid?.() === 0) {
    console.log(`Installing ${missing.join(', ')} …`)
    const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
    run('apt-get', ['update', '-qq'], { env })
    run('apt-get', ['install', '-y', '-qq', '--no-install-recommends', ...missing], { env })
  } else if (missing.includes('chromium')) {
    fail(
      'No Chromium was found. Install Chromium, Chrome or Edge, or name its program in the setting CORVANE_CHROMIUM.',
    )
  } else if (missing.includes('unzip')) {
    fail('The program "unzip" is missing: install it with the package manager of this system.')
  } else {
    console.log('No Chinese font was found: install one (for example "Noto Sans CJK") to read the client’s texts.')
  }
}

/**
 * @param {string} program
 * @param {string[]} args
 */
function hasOutput(program, args) {
  const { status, stdout } = spawnSync(program, args, { encoding: 'utf8' })
  return status === 0 && stdout.trim() !== ''
}

/**
 * @param {string} program
 * @param {string[]} args
 * @param {import('node:child_process').SpawnSyncOptions} [options]
 */
function run(program, args, options) {
  const shell = process.platform === 'win32' // npm is a script there.
  const { status, error } = spawnSync(program, args, {
    cwd: root,
    stdio: ['ignore', 'ignore', 'inherit'],
    shell,
    ...options,
  })
  if (status !== 0) fail(`"${program} ${args.join(' ')}" failed${error ? `: ${error.message}` : ''}.`)
}

/** @param {string} message */
function fail(message) {
  console.error(message)
  process.exit(1)
}
