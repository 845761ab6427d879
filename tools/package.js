import './check-node.js'
import './load-env.js'
import { spawnSync } from 'node:child_process'
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { dist, readBuildInfo, root } from './build-info.js'
import { buildStale } from './build.js'
import { installPackages } from './set-up.js'

const BUILDER = ['--yes', 'electron-builder@26.18.1', '--publish', 'never']
/** Without these a build falls back to the simulator's loopback URLs. */
const REQUIRED_URLS = ['SITE_ORIGIN', 'ACCOUNT_SERVICE_ORIGIN', 'OBJECT_STORAGE_BASE_URL', 'DOMESTIC_QUOTE_FEED_URL']

const missing = REQUIRED_URLS.filter((name) => !/^(http|ws)s?:\/\/./.test(process.env[name]?.trim() ?? ''))
if (missing.length > 0) {
  console.error(`A package needs the URLs of the real services. Set them in the environment or in .env:`)
  for (const name of missing) console.error(`  ${name}`)
  process.exit(1)
}

// electron-builder packs this folder, whatever the build wrote to.
if (dist !== join(root, 'dist')) {
  console.error('A package is made from dist/. Unset CORVANE_DIST, also in .env.')
  process.exit(1)
}

await installPackages()
const args = process.argv.slice(2)
// The settings are part of a package, and no source file shows that they changed.
await buildStale(['client', 'pages'], true)
// A client recognises a feed that still holds its own build by this date; electron-builder would write the current time.
const { buildId } = readBuildInfo()
const releaseDate = `${buildId.replace(' ', 'T')}+08:00`
const client = [...BUILDER, `-c.releaseInfo.releaseDate=${releaseDate}`]

if (args.includes('--setup')) {
  // The setup program carries the client's installer.
  const rest = ['--win', ...args.filter((argument) => argument !== '--setup')]
  run('npx', [...client, ...rest])
  run('npx', [...BUILDER, '--config', 'electron-builder.setup.json', ...rest])
} else {
  run('npx', [...client, ...args])
}
// An uninstall leaves what it does not know.
const unpacked = join(root, 'release/win-unpacked')
const known = readFileSync(join(root, 'tools/installer.nsh'), 'utf8')
const unknown = existsSync(unpacked) ? readdirSync(unpacked).filter((name) => !known.includes(`"${name}"`)) : []
if (unknown.length > 0) {
  console.error(`Add to tools/installer.nsh and main/uninstall/windows/program-files.ts: ${unknown.join(', ')}`)
  process.exit(1)
}
if (args.includes('--mac')) {
  // A quarantined client sends its user to the command file beside the unpacked application.
  const commands = readdirSync(`${root}/resources/mac`).map((name) => `resources/mac/${name}`)
  run('zip', ['-j', 'release/Corvane.zip', ...commands])
}
console.log(`\nDate of this build: ${buildId}. The release record takes the date of the release's earliest build.`)

/**
 * @param {string} program
 * @param {string[]} programArgs
 */
function run(program, programArgs) {
  const shell = process.platform === 'win32' // npx is a script there.
  const { status } = spawnSync(program, programArgs, { cwd: root, stdio: 'inherit', shell })
  if (status !== 0) process.exit(status ?? 1)
}
