import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'

const IMPORTED = /(?:from |import |import\()'([a-z][^':?]*|@[a-z][^'?]*)'/g

/**
 * The packages that the pages import. Vite must pre-bundle them: finding one later reloads the page in mid-test.
 * @param {string} folder
 */
export function pagePackages(folder) {
  const files = readdirSync(folder, { recursive: true, encoding: 'utf8' }).filter(
    (name) => /\.(ts|vue)$/.test(name) && !/tests?\./.test(name),
  )
  const imports = files.flatMap((name) => [...readFileSync(join(folder, name), 'utf8').matchAll(IMPORTED)])
  return [...new Set(imports.map(([, module]) => module))].filter((module) => !module.endsWith('.css')).sort()
}
