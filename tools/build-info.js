import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'

export const root = dirname(dirname(fileURLToPath(import.meta.url)))
/** The build output. Set CORVANE_DIST to keep two builds apart. */
export const dist = resolve(root, process.env.CORVANE_DIST || 'dist')

/** The folder that a development run uses in place of the user's home. */
export const homeFolder = (env = process.env) => resolve(root, env.CORVANE_HOME || '.run/home')

const file = join(dist, 'build-info.json')

/** The main process and the pages of one build carry the same time. */
export function readBuildInfo() {
  return existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')) : writeBuildInfo()
}

export function writeBuildInfo() {
  const buildInfo = { buildId: chinaTime(new Date()), updatesEnabled: process.env.CORVANE_UPDATES !== 'off' }
  mkdirSync(dist, { recursive: true })
  writeFileSync(file, JSON.stringify(buildInfo, null, 2))
  return buildInfo
}

/** The commit that is built; zeros for sources without a history. */
export function sourceRevision() {
  try {
    return execFileSync('git', ['rev-parse', 'HEAD'], { cwd: root, encoding: 'utf8', stdio: 'pipe' }).trim()
  } catch {
    return '0'.repeat(40)
  }
}

/**
 * "YYYY-MM-DD HH:MM:SS" in China, as the client reads it and release records are dated.
 * @param {Date} date
 */
function chinaTime(date) {
  return new Date(date.getTime() + 8 * 3600_000).toISOString().slice(0, 19).replace('T', ' ')
}
