import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { root } from './build-info.js'

const LICENSE_FILE = /^(licen[cs]e|copying|notice)/i

/** The licences of all libraries that a package of the client contains, as one text. */
export function licenseTexts() {
  /** @type {Record<string, { version: string, dev?: boolean, license?: string }>} */
  const packages = JSON.parse(readFileSync(join(root, 'package-lock.json'), 'utf8')).packages
  return Object.entries(packages)
    .filter(([path, { dev }]) => path !== '' && !dev && existsSync(join(root, path)))
    .map(([path, { version, license }]) => {
      const folder = join(root, path)
      const files = readdirSync(folder, { withFileTypes: true }).filter(
        (file) => file.isFile() && LICENSE_FILE.test(file.name),
      )
      const texts = files.map(({ name }) => readFileSync(join(folder, name), 'utf8').trim())
      const name = path.slice(path.lastIndexOf('node_modules/') + 'node_modules/'.length)
      return [`${name} ${version} (${license ?? 'see below'})`, ...texts].join('\n\n')
    })
    .join(`\n\n${'-'.repeat(80)}\n\n`)
}
