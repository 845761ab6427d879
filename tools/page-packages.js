import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'

const IMPORTED = /(?:from |import |import\()'([a-z][^':?]*|@[a-z][^'?]*)'/g

/** The package modules that the pages import. The page server prepares them first: found late, one reloads the page. */
export function pagePackages(folder) {
  const files = readdirSync(folder, { recursive: true }).filter(
    (name) => /\.(ts|vue)$/.test(name) && !/tests?\./.test(name),
  )
  const imports = files.flatMap((name) => [...readFileSync(join(folder, name), 'utf8').matchAll(IMPORTED)])
  return [...new Set(imports.map(([, module]) => module))].filter((module) => !module.endsWith('.css')).sort()
}
