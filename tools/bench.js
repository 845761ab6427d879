import { spawnSync } from 'node:child_process'
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { dist, root } from './build-info.js'
import { setUp } from './set-up.js'

const FOLDER = 'e2e/bench'
const SUFFIX = '.bench.ts'

const available = readdirSync(join(root, FOLDER))
  .filter((file) => file.endsWith(SUFFIX))
  .map((file) => file.slice(0, -SUFFIX.length))
const requested = process.argv.slice(2)
const unknown = requested.filter((name) => !available.includes(name))
if (unknown.length > 0) {
  console.error(`No benchmark is named ${unknown.join(', ')}. There are: ${available.join(', ')}.`)
  process.exit(1)
}

setUp()
const { bundle } = await import('./bundle.js')

/**
 * The tools find the project by their own location, so they stay out of the bundle.
 * @type {import('esbuild').Plugin}
 */
const externalTools = {
  name: 'external-tools',
  setup: (build) =>
    build.onResolve({ filter: /^@\/tools\/.*\.js$/ }, ({ path }) => ({
      path: pathToFileURL(join(root, path.slice(2))).href,
      external: true,
    })),
}

const failed = []
for (const name of requested.length > 0 ? requested : available) {
  console.log(`\n${name}`)
  if (!(await runScenario(name))) failed.push(name)
}
if (failed.length > 0) console.log(`\nOver budget or broken: ${failed.join(', ')}`)
process.exitCode = failed.length > 0 ? 1 : 0

/**
 * Each scenario gets its own process, so that a broken one doesn't stop the others.
 * @param {string} name
 */
async function runScenario(name) {
  const script = join(dist, 'bench', `${name}.js`)
  try {
    await bundle(`${FOLDER}/${name}${SUFFIX}`, script, { packages: 'external', plugins: [externalTools] })
  } catch {
    // esbuild has printed the reason.
    return false
  }
  const env = { ...process.env, NODE_ENV: 'production' }
  return (
    spawnSync(process.execPath, ['--enable-source-maps', script], { cwd: root, env, stdio: 'inherit' }).status === 0
  )
}
