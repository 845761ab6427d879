/*
 * Turns an uninstall request into the file paths and the PowerShell text of the worker that
 * deletes an installation. The checks come first and throw at the first violation, so a refused
 * request yields no script. Accepted values are resolved, stripped of duplicates and passed as one
 * job to the script builder. The worker checks its targets again before it deletes, then also for
 * links and short folder names.
 */
import { win32 } from 'node:path'
import { appId } from '@/electron-builder.json'
import { comparable, isOrContains } from '../../folders'
import { buildWorkerScript } from './cleanup-scripts'
import { cleanupFilesIn, type CleanupFiles } from './cleanup-files'
import { PROGRAM_FILES } from './program-files'

const UNINSTALL_KEY = String.raw`HKCU:\Software\Microsoft\Windows\CurrentVersion\Uninstall`
/**
 * Both the default and the upper limit. The worker pauses one second between attempts, so 30
 * attempts add up to 29 seconds of waiting per target.
 */
const MAX_RETRIES = 30

/** The only registry keys that an uninstall may remove: those of this installer and of its predecessors. */
const UNINSTALL_REGISTRY_KEYS = [
  ...[appId, 'client_corvane_1.0', 'setup_corvane_1.0', 'com.example.corvane-client'].map(
    (name) => `${UNINSTALL_KEY}\\${name}`,
  ),
  String.raw`HKCU:\Software\Corvane`,
]

export interface UninstallCleanupRequest {
  executable: string
  backendRoot: string
  userData: string
  tempDownloads: string
  /** What other programs of this product have left in folders of their own. */
  leftovers: string[]
  /** The worker's own folder, outside everything that it deletes. */
  workDir: string
  parentPid: number
  shortcuts: string[]
  /** Folders that no target may be or contain. */
  protectedRoots: string[]
  registryKeys?: string[]
  /** Deletion attempts per folder. */
  retryCount?: number
  notifyOnFailure?: boolean
}

export interface UninstallCleanupPlan extends CleanupFiles {
  script: string
}

/** Validates everything that the worker would delete, and only then builds its script. */
export function buildUninstallCleanupScript(request: UninstallCleanupRequest): UninstallCleanupPlan {
  const { executable, backendRoot, userData, tempDownloads, leftovers, workDir, parentPid, shortcuts } = request
  const { protectedRoots } = request
  const { registryKeys = UNINSTALL_REGISTRY_KEYS, retryCount = MAX_RETRIES, notifyOnFailure = true } = request
  const ensure = (holds: boolean, message: string) => {
    if (!holds) throw new Error(message)
  }

  const isClient = win32.basename(executable).toLowerCase() === 'corvane.exe'
  ensure(isClient && Number.isInteger(parentPid) && parentPid > 0, '无法确认客户端安装位置，已取消卸载')
  const installFolder = win32.dirname(executable)
  const folders = [backendRoot, userData, tempDownloads, ...leftovers]
  // Must precede the resolving below, which would complete a relative path from the current
  // directory and so turn it into some unrelated folder.
  ensure([executable, workDir, ...folders, ...shortcuts].every(win32.isAbsolute), '卸载目录必须是绝对路径')

  // Resolving first makes different spellings comparable: "d:/data/" and "D:\Data" become one
  // target, and the spelling that came first is kept.
  const targets = [...folders, ...PROGRAM_FILES.map((name) => win32.join(installFolder, name))]
    .map((target) => win32.resolve(target))
    .filter((target, index, all) => all.findIndex((other) => comparable(other) === comparable(target)) === index)
  // The direction matters: a target may lie inside a protected root, as user data lies inside the
  // home folder, but must not be or contain one.
  const isSafe = (target: string) =>
    win32.parse(target).root !== target && ![workDir, ...protectedRoots].some((kept) => isOrContains(target, kept))
  // The install folder is not a target, but the worker deletes it once it is empty, so it has to
  // pass too. "D:\Corvane.exe" fails here because its folder is a drive root.
  ensure([...targets, win32.resolve(installFolder)].every(isSafe), '卸载目录校验失败，请重新安装客户端后再卸载')
  ensure(
    registryKeys.every((key) => UNINSTALL_REGISTRY_KEYS.includes(key)),
    '卸载注册表范围不正确',
  )
  ensure(
    shortcuts.every((shortcut) => /\.lnk$/i.test(shortcut)),
    '卸载快捷方式范围不正确',
  )
  ensure(Number.isInteger(retryCount) && retryCount >= 1 && retryCount <= MAX_RETRIES, '卸载重试次数不正确')

  const files = cleanupFilesIn(win32.resolve(workDir), win32.join)
  const programFolders = [installFolder, backendRoot].map((folder) => win32.resolve(folder))
  const job = {
    targets,
    protectedRoots,
    installFolder,
    sharedKey: String.raw`HKLM:\Software\${appId}`,
    sharedNotice: `删除此安装需要管理员权限，尚未删除任何内容。请在 Windows 的“设置 → 应用”中卸载 Corvane；要同时删除数据，请再删除 ${backendRoot} 和 ${userData}`,
    programFolders,
    shortcuts,
    registryKeys,
    parentPid,
    retryCount,
    notifyOnFailure,
  }
  return { ...files, script: buildWorkerScript(files, job) }
}
