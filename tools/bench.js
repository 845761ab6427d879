/*
 * Runs the benchmarks in e2e/bench one after another, or just those named on the command line,
 * where a name is the file name without .bench.ts. The exit code is 1 when one of them fails.
 */
import './check-node.js'
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { dist, root } from './build-info.js'
import { setUp } from './set-up.js'

const FOLDER = 'e2e/bench'
const SUFFIX = '.bench.ts'

const available = readdirSync(join(root, FOLDER))
  .filter((file) => file.endsWith(SUFFIX))
  .map((file) => file.slice(0, -SUFFIX.length))
const requested = process.argv.slice(2)
const unknown = requested.filter((name) => !available.includes(name))
// A name that isn't known stops the run before the set-up and before the first benchmark.
if (unknown.length > 0) {
  console.error(`No benchmark is named ${unknown.join(', ')}. There are: ${available.join(', ')}.`)
  process.exit(1)
}

await setUp()
const { runScript } = await import('./run-script.js')

const failed = []
for (const name of requested.length > 0 ? requested : available) {
  console.log(`\n${name}`)
  // Each scenario gets its own process, so that a broken one doesn't stop the others.
  if (!(await runScript(`${FOLDER}/${name}${SUFFIX}`, join(dist, 'bench', `${name}.js`)))) failed.push(name)
}
if (failed.length > 0) console.log(`\nOver budget or broken: ${failed.join(', ')}`)
process.exitCode = failed.length > 0 ? 1 : 0
