/*
 * Installs what is missing, then bundles and runs the screenshot script, whose success becomes the
 * exit code.
 */
import './check-node.js'
import { join } from 'node:path'
import { dist } from './build-info.js'
import { setUp } from './set-up.js'

await setUp()
const { runScript } = await import('./run-script.js')
process.exitCode = (await runScript('e2e/screenshots.ts', join(dist, 'screenshots.js'))) ? 0 : 1
