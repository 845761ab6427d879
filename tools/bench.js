import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { bundle } from './bundle.js'

/** Everything that a module of the pages exports. */
export async function loadPageModule(entry) {
  const folder = await mkdtemp(join(tmpdir(), 'corvane-bench-'))
  try {
    const file = join(folder, 'module.js')
    await bundle(entry, file, { sourcemap: false })
    return await import(pathToFileURL(file).href)
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
}

/** Milliseconds of the fastest round. */
export function best(rounds, run) {
  // The first round only warms up.
  const times = Array.from({ length: rounds + 1 }, () => {
    const start = performance.now()
    run()
    return performance.now() - start
  })
  return Math.min(...times.slice(1))
}
