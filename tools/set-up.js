import { spawn, spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { root } from './build-info.js'
import { inTurn } from './claim.js'
import { findChromium } from './find-chromium.js'

/** Installs what this machine still lacks to build and run the client. */
export async function setUp() {
  await installPackages()
  await installSystemPrograms()
}

/** Holds the lock file's hash once all its packages are in place. An install that was cut off leaves none. */
const installedMark = join(root, 'node_modules/.corvane-installed')

export const installPackages = () => inTurn(`packages in ${root}`, installMissing)

async function installMissing() {
  const lockFile = readFileSync(join(root, 'package-lock.json'))
  const wanted = createHash('sha256').update(lockFile).digest('hex')
  if (existsSync(installedMark) && readFileSync(installedMark, 'utf8') === wanted) return
  console.log('Installing the packages, which takes about a minute …')
  rmSync(installedMark, { force: true })
  await run('npm', ['ci', '--no-audit', '--no-fund', '--loglevel=error'])
  writeFileSync(installedMark, wanted)
}

/** Chromium shows the windows; without a Chinese font its texts are empty boxes, and Linux unpacks with "unzip". */
async function installSystemPrograms() {
  const missing = findChromium() ? [] : ['chromium']
  if (process.platform === 'linux') {
    if (!hasOutput('fc-list', [':lang=zh'])) missing.push('fonts-noto-cjk')
    if (!hasOutput('unzip', ['-v'])) missing.push('unzip')
  }
  if (missing.length === 0) return
  if (existsSync('/etc/debian_version') && process.getuid?.() === 0) {
    console.log(`Installing ${missing.join(', ')} …`)
    const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
    await run('apt-get', ['update', '-qq'], { env })
    await run('apt-get', ['install', '-y', '-qq', '--no-install-recommends', ...missing], { env })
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
 * @param {import('node:child_process').SpawnOptions} [options]
 */
async function run(program, args, options) {
  const shell = process.platform === 'win32' // npm is a script there.
  const child = spawn(program, args, { cwd: root, stdio: ['ignore', 'ignore', 'inherit'], shell, ...options })
  // Ctrl+C reaches npm too, which then tidies up for minutes: the next start does that faster.
  let interrupted = false
  const onInterrupt = () => {
    interrupted = true
    if (program === 'npm') child.kill('SIGKILL')
  }
  process.once('SIGINT', onInterrupt)
  const problem = await new Promise((resolve) => {
    child.once('error', ({ message }) => resolve(`: ${message}`))
    child.once('exit', (code) => resolve(code === 0 ? undefined : '.'))
  })
  process.off('SIGINT', onInterrupt)
  if (interrupted) process.exit(130)
  if (problem) fail(`"${program} ${args.join(' ')}" failed${problem}`)
}

/** @param {string} message */
function fail(message) {
  console.error(message)
  process.exit(1)
}
