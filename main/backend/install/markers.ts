/*
 * Decides from files on disk whether a backend is installed and which version it has, and checks
 * an unpacked package by the same version files. The unfinished marker overrides both answers, so
 * a half-replaced folder yields neither an installation nor a version. Writing goes through the
 * Replacement it is given, so the caller's undo covers the markers too.
 */
import { existsSync, readFileSync, statSync } from 'node:fs'
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { SystemPlatform } from '@/common/bridge'
import { parseSemver } from '@/common/semver'
import { executableIn, PROGRAM_FOLDER } from '../layout'
import type { Replacement } from './replacement'

const VERSION_MARKERS = [`${PROGRAM_FOLDER}/.version`, '.version']
const versionMarkers = (root: string) => VERSION_MARKERS.map((marker) => join(root, marker))
/** While it is there, the backend reads as "not installed". */
export const UNFINISHED_MARKER = '.installing'
const isUnfinished = (root: string) => existsSync(join(root, UNFINISHED_MARKER))

export function isBackendInstalled(root: string, platform: SystemPlatform): boolean {
  return existsSync(executableIn(root, platform)) && !isUnfinished(root)
}

export function readInstalledBackendVersion(root: string): string | undefined {
  if (isUnfinished(root)) return undefined
  // The first marker that exists decides; if its text is invalid the result is undefined, and the
  // second one is not tried.
  const marker = versionMarkers(root).find((file) => existsSync(file))
  return marker && readVersion(marker)
}

export async function writeInstallMarkers(version: string, replacement: Replacement): Promise<void> {
  for (const marker of VERSION_MARKERS) await replacement.replace(marker, (to) => writeFile(to, version))
}

/** Checks an unpacked package before anything of the installed backend is touched. */
export function verifyBackendPackage(
  folder: string,
  platform: SystemPlatform,
  expectedVersion?: string,
): { version: string; exePath: string } {
  const exePath = executableIn(folder, platform)
  if (!statSync(exePath, { throwIfNoEntry: false })?.isFile()) {
    throw new Error(`后端包缺少可执行文件，请检查压缩包目录结构：${exePath}`)
  }
  const versions = versionMarkers(folder)
    .filter((file) => existsSync(file))
    .map(readVersion)
  // Absent markers were filtered out before, so undefined here means a file that exists but holds
  // no valid version.
  if (versions.includes(undefined)) {
    throw new Error('后端包的版本标记无效，请重新生成带真实后端版本号的发布包。')
  }
  // One marker is enough: with a single file `other` is undefined and the comparison is skipped.
  const [version, other] = versions
  if (!version) throw new Error('后端包缺少 .version 版本标记，请使用带真实后端版本号的发布包。')
  if (other && other !== version) throw new Error('后端包内的版本标记不一致，请重新生成发布包。')
  if (expectedVersion !== undefined && expectedVersion.trim() !== version) {
    throw new Error(`后端包版本 ${version} 与本次更新要求的版本 ${expectedVersion} 不一致，已取消安装。`)
  }
  return { version, exePath }
}

/**
 * Gives back the trimmed text itself, so " 1.4.2\n" reads as "1.4.2".
 */
function readVersion(marker: string): string | undefined {
  try {
    const text = readFileSync(marker, 'utf8').trim()
    return parseSemver(text) ? text : undefined
  } catch {
    // An unreadable marker counts as an invalid one.
    return undefined
  }
}
