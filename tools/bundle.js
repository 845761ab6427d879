import { join } from 'node:path'
import { build } from 'esbuild'
import { root } from './build-info.js'

/** @typedef {import('esbuild').BuildOptions} BuildOptions */

/**
 * Bundles an entry point for Node.js.
 * @param {string} entry
 * @param {string} outfile
 * @param {BuildOptions} options
 */
export async function bundle(entry, outfile, options = {}) {
  await build({
    entryPoints: [join(root, entry)],
    outfile,
    bundle: true,
    format: 'esm',
    platform: 'node',
    target: 'node20',
    alias: { '@': root },
    logLevel: 'warning',
    sourcemap: 'linked',
    ...options,
  })
}

/**
 * The scripts that the Chromium adapter injects into its pages.
 * @param {string} folder
 */
export async function bundlePageScripts(folder, bridge = 'main/desktop/chromium/page/bridge.ts') {
  /** @type {BuildOptions} */
  const options = {
    format: 'iife',
    globalName: 'script',
    platform: 'browser',
    target: 'chrome138',
    minify: true,
    sourcemap: false,
  }
  await Promise.all([
    bundle('main/desktop/chromium/page/frame.ts', join(folder, 'page-frame.js'), options),
    bundle(bridge, join(folder, 'page-bridge.js'), options),
  ])
}

/**
 * An entry point for Electron, with the preload script beside it.
 * @param {string} entry
 * @param {string} folder
 */
export async function bundleForElectron(entry, folder, preload = 'main/desktop/electron/preload.ts') {
  /** @type {BuildOptions} */
  const options = { format: 'cjs', external: ['electron'] }
  await Promise.all([
    bundle(entry, join(folder, 'electron.cjs'), options),
    bundle(preload, join(folder, 'preload.cjs'), options),
  ])
}
