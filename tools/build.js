import { createHash } from 'node:crypto'
import { readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { basename, join, relative } from 'node:path'
import { pathToFileURL } from 'node:url'
import { parseArgs } from 'node:util'
import { dist, root, writeBuildInfo } from './build-info.js'
import { inTurn } from './claim.js'
import { licenseTexts } from './licenses.js'

const BACKEND_VERSION = '1.0.0'
/** Whatever NODE_ENV the caller has: journeys and benchmarks must run what ships. */
const MODE = 'production'
/** A change of these needs a new build, even for a run that is not packaged. */
const BUILT_IN_SETTINGS = ['YUNE_EDITION', 'YUNE_ACCOUNT_API_BASE', 'ZWK_ACCOUNT_API_BASE', 'CORVANE_UPDATES']

/** What is built, and from which sources. */
const TARGETS = {
  client: { from: ['main', 'common', 'tools', 'package.json', 'electron-builder.json'], build: buildClient },
  simulator: { from: ['simulator', 'common', 'tools/build.js', 'package.json'], build: buildSimulator },
  pages: { from: ['renderer', 'common', 'tools', 'package.json', 'vite.config.ts'], build: buildPages },
}

/** @typedef {keyof typeof TARGETS} Target */

/** Builds the targets whose sources have changed. */
export function buildStale(names = /** @type {Target[]} */ (Object.keys(TARGETS)), fresh = false) {
  return inTurn(`build in ${dist}`, () => build(names, fresh))
}

/** @type {(names: Target[], fresh: boolean) => Promise<void>} */
async function build(names, fresh) {
  const stampFile = join(dist, 'stamps.json')
  const stale = names.filter((name) => fresh || readJson(stampFile)[name] !== stampOf(TARGETS[name].from))
  if (stale.length > 0) writeBuildInfo()
  for (const name of stale) {
    console.log(`Building the ${name} …`)
    const stamp = stampOf(TARGETS[name].from)
    await TARGETS[name].build()
    writeFileSync(stampFile, JSON.stringify({ ...readJson(stampFile), [name]: stamp }, null, 2))
  }
}

async function buildClient() {
  const { bundle, bundleForElectron, bundlePageScripts } = await import('./bundle.js')
  const folder = join(dist, 'main')
  const setup = join(dist, 'setup')
  await Promise.all([
    bundle('main/desktop/start-chromium.ts', join(folder, 'chromium.js'), { packages: 'external' }),
    bundlePageScripts(folder),
    bundleForElectron('main/desktop/start-electron.ts', folder),
    bundle('main/setup/start-chromium.ts', join(setup, 'chromium.js'), { packages: 'external' }),
    bundlePageScripts(setup, 'main/desktop/chromium/page/setup-bridge.ts'),
    bundleForElectron('main/setup/start-electron.ts', setup, 'main/setup/preload.ts'),
  ])
}

async function buildSimulator() {
  const { bundle } = await import('./bundle.js')
  const program = join(dist, 'simulator/velko_trading')
  await Promise.all([
    bundle('simulator/index.ts', join(dist, 'simulator/simulator.js'), { packages: 'external' }),
    // The backend program is self-contained, because the client installs it elsewhere.
    bundle('simulator/backend/program.ts', program, { format: 'cjs', banner: { js: '#!/usr/bin/env node' } }),
  ])
  const core = join(dist, 'simulator/core')
  await bundle('simulator/storage/installer.cjs', join(core, 'Corvane-core-setup.exe'), { format: 'cjs' })
  writeFileSync(join(core, 'package.json'), '{ "type": "commonjs" }\n')
  const { writeBackendPackage } = await loadSimulator()
  for (const platform of ['linux', 'macos', 'windows']) {
    const zip = join(dist, 'packages', platform, 'velko_trading.zip')
    await writeBackendPackage(program, BACKEND_VERSION, zip, platform)
  }
}

/** The built simulator, reloaded after each build. */
export function loadSimulator() {
  const file = join(dist, 'simulator/simulator.js')
  return import(`${pathToFileURL(file).href}?${statSync(file).mtimeMs}`)
}

async function buildPages() {
  // The configuration imports TypeScript without file extensions, which Vite's native config loader would reject.
  process.env.VITE_CONFIG_NATIVE_IGNORE_WARNING = 'true'
  process.env.NODE_ENV = MODE
  const { build } = await import('vite')
  await build({
    configFile: join(root, 'vite.config.ts'),
    mode: MODE,
    logLevel: 'warn',
    build: { outDir: join(dist, 'renderer') },
  })
  // The pages are in every package, and with them the licences of all that it contains.
  writeFileSync(join(dist, 'renderer', 'licenses.txt'), licenseTexts())
}

/**
 * A hash of the build's mode and settings, and of the product code in these files and folders.
 * @param {string[]} sources
 */
function stampOf(sources) {
  const settings = BUILT_IN_SETTINGS.map((name) => process.env[name] ?? '')
  const stamp = createHash('sha256').update(JSON.stringify([MODE, ...settings]))
  /** @param {string} path */
  const add = (path) => {
    if (path.endsWith('.test.ts') || basename(path) === 'testing') return
    const found = statSync(path)
    if (found.isDirectory()) for (const entry of readdirSync(path).sort()) add(join(path, entry))
    else stamp.update(`${relative(root, path)} ${found.size} ${found.mtimeMs}\n`)
  }
  for (const source of sources) add(join(root, source))
  return stamp.digest('hex')
}

/** @param {string} file */
function readJson(file) {
  try {
    return JSON.parse(readFileSync(file, 'utf8'))
  } catch {
    return {}
  }
}

if (process.argv[1] && import.meta.url === pathToFileURL(process.argv[1]).href) {
  const { values, positionals } = parseArgs({ allowPositionals: true, options: { fresh: { type: 'boolean' } } })
  await buildStale(positionals.length > 0 ? /** @type {Target[]} */ (positionals) : undefined, values.fresh)
}
