import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'

export const root = dirname(dirname(fileURLToPath(import.meta.url)))
/** Where everything built lies; another folder keeps two builds apart. */
export const dist = resolve(root, process.env.CORVANE_DIST || 'dist')

const file = join(dist, 'build-info.json')

/** The main process and the pages of one build carry the same time. */
export function readBuildInfo() {
  return existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')) : writeBuildInfo()
}

export function writeBuildInfo() {
  const buildInfo = { buildId: localTime(new Date()), updatesEnabled: process.env.CORVANE_UPDATES !== 'off' }
  mkdirSync(dist, { recursive: true })
  writeFileSync(file, JSON.stringify(buildInfo, null, 2))
  return buildInfo
}

/** The commit that is built; zeros for sources without a history. */
export function sourceRevision() {
  try {
    const quiet = { cwd: root, encoding: 'utf8', stdio: ['ignore', 'pipe', 'ignore'] }
    return execFileSync('git', ['rev-parse', 'HEAD'], quiet).trim()
  } catch {
    return '0'.repeat(40)
  }
}

/** "YYYY-MM-DD HH:MM:SS" on this machine's clock. */
function localTime(date) {
  const two = (number) => String(number).padStart(2, '0')
  const day = [date.getFullYear(), two(date.getMonth() + 1), two(date.getDate())].join('-')
  return `${day} ${[date.getHours(), date.getMinutes(), date.getSeconds()].map(two).join(':')}`
}
