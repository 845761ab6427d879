/*
 * Installs and updates the backend from a zip package. Both public jobs fill in a PackageJob and
 * hand it to runJob, which downloads, unpacks and verifies the package, stops an installed
 * backend, and then merges the new files over the old ones. Two variables are shared between
 * calls: `unpacked` keeps a verified package for a retry, and `replacement` lets others wait for a
 * merge in progress. Failures before the merge leave the installed files untouched; a failure
 * during it starts an undo.
 */
import { existsSync } from 'node:fs'
import { chmod, mkdir, mkdtemp, readdir, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Host, ProcessRunner } from '../../host'
import type { BackendPackage, StopBackend } from '../contract'
import { downloadPercent, downloadResumable } from './download'
import { extractZip } from './extract-zip'
import { executableIn, getBackendRoot, tempDownloadsFolder } from '../layout'
import {
  isBackendInstalled,
  readInstalledBackendVersion,
  UNFINISHED_MARKER,
  verifyBackendPackage,
  writeInstallMarkers,
} from './markers'
import { copyTreePreservingData } from './merge'
import { createReplacement, type Replacement } from './replacement'
import { waitForBackendExit } from '../process-state'
import { runTool } from '../run-tool'
import { placeBackendScripts } from '../scripts'

/** What differs between the first install and an update. */
interface PackageJob {
  url: string
  zipName: string
  /**
   * Names the unpack folder and also finds those that earlier jobs of the same kind left behind.
   */
  unpackPrefix: string
  /**
   * Absent for a first install, which takes whatever valid version the package states.
   */
  expectedVersion?: string
  signal?: AbortSignal
  onDownload(downloaded: number, total: number, speed: number): void
  onUnpack(): void
  onMerge?(): void
  stopBackend: StopBackend
}

interface UnpackedPackage {
  url: string
  folder: string
  version: string
}

/** The next release may have the same URL, and the system may have deleted the folder, which is a temporary one. */
function isFor({ url, expectedVersion }: PackageJob, unpacked: UnpackedPackage): boolean {
  const isExpected = expectedVersion === undefined || expectedVersion.trim() === unpacked.version
  return unpacked.url === url && isExpected && existsSync(unpacked.folder)
}

const removeFolder = (folder: string) =>
  rm(folder, { recursive: true, force: true }).catch(() => console.warn('[后端安装] 临时目录清理失败:', folder))

const PACKAGE_PATHS = {
  win32: '/windows/velko_trading.zip',
  darwin: '/macos/velko_trading.zip',
  linux: '/linux/velko_trading.zip',
}

function backendPackageUrl({ settings, shell }: Host): string {
  return settings.objectStorageBaseUrl + PACKAGE_PATHS[shell.platform]
}

export function createBackendPackage(host: Host): BackendPackage {
  const { shell, processes, clock } = host
  const { platform } = shell
  const getRoot = () => getBackendRoot(shell)

  // Starts settled, so waiting for it before a first merge returns at once.
  let replacement = Promise.resolve()

  /** The package that waits to be put in place. A retry needs no second download. */
  let unpacked: UnpackedPackage | undefined

  async function runJob(job: PackageJob): Promise<void> {
    const root = getRoot()
    if (!unpacked || !isFor(job, unpacked)) unpacked = await unpack(job)
    const { folder, version } = unpacked
    // The last look at the signal: from here on the job runs to its end or fails.
    job.signal?.throwIfAborted()
    job.onMerge?.()
    await endInstalledBackend(root, job.stopBackend)
    // Stored before it is awaited, so that replaced() can see a merge that is still running.
    replacement = replaceBackend(folder, root, version)
    await replacement
    // Reached after success alone; when the merge fails, the folder stays for the retry.
    unpacked = undefined
    await removeFolder(folder)
  }

  async function unpack({ url, zipName, unpackPrefix, expectedVersion, ...job }: PackageJob): Promise<UnpackedPackage> {
    const downloads = tempDownloadsFolder(shell)
    const zip = join(downloads, zipName)
    await downloadResumable(url, zip, job.onDownload, { shell, clock, signal: job.signal })
    job.onUnpack()
    // This may delete the folder `unpacked` still refers to. If the new package then fails, isFor
    // notices the missing folder and the next job downloads again.
    const leftovers = (await readdir(downloads)).filter((name) => name.startsWith(unpackPrefix))
    for (const name of leftovers) await removeFolder(join(downloads, name))
    const folder = await mkdtemp(join(downloads, unpackPrefix))
    try {
      await extractZip(processes, platform, zip, folder)
      const { version } = verifyBackendPackage(folder, platform, expectedVersion)
      return { url, folder, version }
    } catch (error) {
      await removeFolder(folder)
      throw error
    } finally {
      // A package that did not unpack is fetched again from its start; a leftover file is harmless.
      await rm(zip, { force: true }).catch(() => undefined)
    }
  }

  /** The last step before the merge: until then a failure leaves the installed backend running. */
  async function endInstalledBackend(root: string, stopBackend: StopBackend): Promise<void> {
    // A first install finds no program here and skips both the stop and the wait.
    if (existsSync(executableIn(root, platform))) {
      await stopBackend()
      await waitForBackendExit(host)
    }
    // The process may end at any moment, and would leave the files half replaced.
    if (host.state.isQuitting) throw new Error('客户端正在退出')
  }

  /** After a failure the installed backend is as it was before, or reads as not installed: its marker goes last. */
  async function replaceBackend(folder: string, root: string, version: string): Promise<void> {
    const files = createReplacement(root, clock)
    await mkdir(root, { recursive: true })
    await files.begin()
    try {
      // Written before the package's files, so that a process that dies during the merge leaves a
      // backend that reads as not installed.
      await files.replace(UNFINISHED_MARKER, (to) => writeFile(to, '安装尚未完成'))
      await putInPlace(folder, root, version, files)
      // Without a writer the marker is taken away, once everything else is in place.
      await files.replace(UNFINISHED_MARKER)
    } catch (error) {
      host.logStartup('后端文件未能替换，正在恢复原有版本', error)
      // If undo itself rejects, its error reaches the caller in place of the first one, which is
      // logged above.
      await files.undo()
      throw error
    }
    // Outside the try block, so a failure here no longer rolls back the completed merge.
    await files.finish()
  }

  async function putInPlace(folder: string, root: string, version: string, files: Replacement): Promise<void> {
    await copyTreePreservingData(folder, root, files)
    const executable = executableIn(root, platform)
    if (!existsSync(executable)) {
      throw new Error(`解压完成但未找到可执行文件，请检查 zip 包内部目录结构。\n期望路径: ${executable}`)
    }
    if (platform !== 'win32') {
      // The start script adds a missing executable bit too.
      await chmod(executable, 0o755).catch(() => undefined)
      placeBackendScripts(host, root, console.warn)
    }
    if (platform === 'darwin') await resignBackendBinary(processes, executable)
    // The package's own markers were already merged; this puts the trimmed version into both
    // places, even if the package had one marker.
    await writeInstallMarkers(version, files)
  }

  return {
    getBackendRoot: getRoot,
    executablePath: () => executableIn(getRoot(), platform),
    isBackendInstalled: () => isBackendInstalled(getRoot(), platform),
    readInstalledBackendVersion: () => readInstalledBackendVersion(getRoot()),
    // Resolves after a failed replacement too, so it tells that the merge is over and not that it
    // succeeded.
    replaced: () => replacement.catch(() => undefined),

    async installBackend(report, stopBackend) {
      const step = (phase: string, percent: number, message: string, speed = 0, downloaded = 0, total = 0) =>
        report({ phase, percent, message, speed, downloaded, total })
      step('downloading', 0, '正在连接服务器...')
      await runJob({
        url: backendPackageUrl(host),
        zipName: 'velko_trading.zip',
        unpackPrefix: 'backend-install-',
        // The download fills the range up to 88, just below the 90 at which unpacking starts.
        onDownload: (downloaded, total, speed) =>
          step('downloading', downloadPercent(downloaded, total, 88), '正在下载后端组件...', speed, downloaded, total),
        onUnpack: () => step('extracting', 90, '正在解压后端组件，请耐心等待...'),
        stopBackend,
      })
      step('done', 100, '后端组件安装完成，正在启动...')
    },

    async updateBackendPackage(report, stopBackend, url, version, signal) {
      const step = (phase: string, percent: number, message: string) => report({ phase, percent, message })
      step('downloading', 0, '正在连接服务器...')
      await runJob({
        url,
        zipName: 'velko_trading_update.zip',
        unpackPrefix: 'backend-update-',
        expectedVersion: version,
        signal,
        onDownload: (downloaded, total) =>
          step('downloading', downloadPercent(downloaded, total, 60), '正在下载更新包...'),
        onUnpack: () => step('extracting', 65, '正在解压更新包...'),
        onMerge: () => step('merging', 80, '正在更新文件（保护用户数据）...'),
        stopBackend,
      })
      step('done', 100, `后端已更新到 ${version}，正在重启...`)
    },
  }
}

/** macOS kills a program whose signature does not fit its files, which unpacking can cause. */
async function resignBackendBinary(processes: ProcessRunner, path: string): Promise<void> {
  // A failure is logged and not thrown, so it neither stops the job nor triggers the undo.
  try {
    await runTool(processes, 'codesign', ['--force', '--sign', '-', path])
    console.log('[resign] 后端二进制 ad-hoc 重签完成:', path)
  } catch (error) {
    console.warn('[resign] 后端二进制 ad-hoc 重签失败（macOS 上可能导致启动被 SIGKILL）:', (error as Error).message)
  }
}
