import { spawnSync } from 'node:child_process'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { root } from './build-info.js'
import { bundle } from './bundle.js'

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

/**
 * Bundles a TypeScript script and runs it in a process of its own. Returns whether it succeeded.
 * @param {string} entry
 * @param {string} outfile
 */
export async function runScript(entry, outfile) {
  try {
    await bundle(entry, outfile, { packages: 'external', plugins: [externalTools] })
  } catch {
    // esbuild has printed the reason.
    return false
  }
  const env = { ...process.env, NODE_ENV: 'production' }
  return (
    spawnSync(process.execPath, ['--enable-source-maps', outfile], { cwd: root, env, stdio: 'inherit' }).status === 0
  )
}
