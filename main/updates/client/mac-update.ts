/*
 * Takes a macOS package from its download to a detached script that is ready to swap bundles. The
 * package is downloaded, measured, unpacked in a staging folder and checked there, then moved
 * beside the installed bundle as `.new`, where its signature is verified. Only after that does
 * `beforeSwap` run, so a failure in an earlier step leaves the backend untouched. The abort signal
 * reaches only the download; a cancellation during unpacking takes effect when `beforeSwap`
 * throws.
 */
import { mkdir, rename, rm, stat, writeFile } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import type { ProgressReport } from '@/common/bridge'
import { downloadPercent, downloadResumable } from '../../backend/install/download'
import { tempDownloadsFolder } from '../../backend/layout'
import { runTool, startDetached } from '../../backend/run-tool'
import type { Host, ProcessRunner } from '../../host'
import { failWith, findAppBundle, removeBundles, verifyAppBundle, verifyCodeSignature } from './mac-bundle'
import { buildMacUpdaterScript } from './mac-updater-script'

const MIN_PACKAGE_BYTES = 10 * 1024 * 1024
const EXTRACT_LIMITS = { timeoutMs: 300_000, maxOutputBytes: 64 * 1024 * 1024 }

/**
 * Downloads, checks and stages the new bundle beside the installed one. Resolves when the script has started that
 * swaps the two after the client has quit.
 */
export async function updateMacApp(
  host: Host,
  report: (progress: ProgressReport) => void,
  url: string,
  installedBundle: string,
  { signal, beforeSwap }: { signal: AbortSignal; beforeSwap: () => Promise<void> },
): Promise<void> {
  const { shell, processes } = host
  const step = (phase: string, percent: number, message: string) => report({ phase, percent, message })
  const zip = join(tempDownloadsFolder(shell), 'Corvane_update.zip')
  const stagingFolder = join(shell.app.path('home'), 'Library/Caches/Corvane/update-staging')
  const stagedBundle = `${installedBundle}.new`

  // The staging folder must start out empty, or `findAppBundle` could pick a bundle that an
  // earlier run left there.
  await Promise.all([rm(zip, { force: true }), removeBundles(processes, stagingFolder)])
  await mkdir(stagingFolder, { recursive: true })
  try {
    const onPercent = (percent: number) => step('downloading', percent, '正在下载更新包...')
    onPercent(0)
    const size = await downloadPackage(host, url, zip, signal, onPercent)
    await checkFreeSpace(processes, dirname(installedBundle), size)

    step('extracting', 65, '正在解压更新包...')
    await extract(processes, zip, stagingFolder)
    step('extracting', 80, '解压完成，正在校验...')
    step('verifying', 85, '正在校验新版本...')
    const bundle = findAppBundle(stagingFolder, basename(installedBundle))
    if (!bundle) throw new Error('更新包中未找到 .app 文件，压缩包格式可能不正确')
    await verifyAppBundle(processes, bundle, shell.app.architecture)

    step('preparing', 90, '准备安装...')
    await stage(processes, bundle, stagedBundle)
  } finally {
    // A package that stays behind is deleted before the next download.
    await rm(zip, { force: true }).catch(() => undefined)
  }

  try {
    // The staged copy is verified, because that is what will run.
    await verifyCodeSignature(processes, stagedBundle)
    step('preparing', 95, '即将重启应用...')
    const script = await writeUpdaterScript(host, stagingFolder)
    // Last step before the script starts, because it stops the backend. It also rejects when the
    // update was cancelled or the client is quitting, and then the script must not start.
    await beforeSwap()
    const updater = await startDetached(processes, '/bin/bash', [script, installedBundle, stagedBundle], { cwd: '/' })
    // Nothing waits for the script, so a rejection of `ended` has to be handled here or it would
    // go unhandled.
    updater.ended.catch((error) => console.warn('[updateMacApp] 更新脚本进程发生错误:', error))
  } catch (error) {
    // A failed cleanup is only logged, so that the caller still receives the error that ended the
    // update.
    await removeBundles(processes, stagedBundle).catch((leftover) =>
      console.warn('[updateMacApp] 未能清理新版本:', leftover),
    )
    throw error
  }
  step('ready', 100, '即将重启应用...')
}

/** Returns the size of the package. */
async function downloadPackage(
  { shell, clock }: Host,
  url: string,
  zip: string,
  signal: AbortSignal,
  onPercent: (percent: number) => void,
) {
  // Stays 0 when no total is reported; the comparison below is then skipped and only the minimum
  // size applies.
  let expected = 0
  const onProgress = (downloaded: number, total: number) => {
    expected = total
    onPercent(downloadPercent(downloaded, total, 60))
  }
  await downloadResumable(url, zip, onProgress, { shell, clock, signal })
  const { size } = await stat(zip)
  if (expected > 0 && size !== expected) throw new Error(`下载文件大小不匹配（期望 ${expected}，实际 ${size}），请重试`)
  if (size < MIN_PACKAGE_BYTES) throw new Error(`下载文件过小（${size} 字节），疑似损坏`)
  return size
}

async function checkFreeSpace(processes: ProcessRunner, folder: string, packageBytes: number): Promise<void> {
  let freeKiB: number
  try {
    // The last line describes the volume of the folder, and its fourth column is the free space in
    // KiB: `/dev/disk1 9 9 20480 1% /` gives 20480. Output that does not parse is thrown into the
    // catch below, where the check is skipped instead of failing the update.
    const lastLine = (await runTool(processes, 'df', ['-k', folder])).trim().split('\n').at(-1) ?? ''
    freeKiB = Number(lastLine.trim().split(/\s+/)[3])
    if (Number.isNaN(freeKiB)) throw new Error(lastLine)
  } catch (error) {
    return console.warn('[updateMacApp] df 检查失败，跳过:', error)
  }
  // Three times the package size has to be free. A package of 10 MiB needs 30720 KiB, so 20480 KiB
  // free is refused as 20MB of 30MB.
  const neededKiB = Math.ceil((packageBytes * 3) / 1024)
  if (freeKiB > 0 && freeKiB < neededKiB) {
    throw new Error(`磁盘空间不足（可用 ${Math.round(freeKiB / 1024)}MB，需要 ${Math.round(neededKiB / 1024)}MB）`)
  }
}

async function extract(processes: ProcessRunner, zip: string, folder: string): Promise<void> {
  try {
    await runTool(processes, 'ditto', ['-x', '-k', zip, folder], EXTRACT_LIMITS)
  } catch (error) {
    console.warn('[updateMacApp] ditto 失败，回退 unzip:', error)
    // `-o` overwrites without asking, since `ditto` may have unpacked some files before it failed.
    // Only a failure of both tools ends the update.
    await runTool(processes, 'unzip', ['-o', '-q', zip, '-d', folder], EXTRACT_LIMITS).catch(failWith('解压失败：'))
  }
}

async function stage(processes: ProcessRunner, bundle: string, stagedBundle: string): Promise<void> {
  await runTool(processes, 'xattr', ['-cr', bundle], { timeoutMs: 60_000 }).catch((error) =>
    console.warn('[updateMacApp] xattr -cr 失败（非致命，脚本里还会重试）:', error),
  )
  // An earlier update may have left a `.new` bundle. `rename` cannot replace a folder that has
  // contents, and `ditto` would merge the new files into the old ones.
  await removeBundles(processes, stagedBundle)
  try {
    // A rename fails when the staging folder in the home folder and the installed bundle are on
    // different volumes; the copy works across them.
    await rename(bundle, stagedBundle)
  } catch (error) {
    console.warn('[updateMacApp] rename 失败，走 ditto 拷贝:', error)
    await runTool(processes, 'ditto', [bundle, stagedBundle], { timeoutMs: 120_000 }).catch(
      failWith('移动到 .new 失败: '),
    )
  }
}

async function writeUpdaterScript({ shell, clock }: Host, stagingFolder: string): Promise<string> {
  const file = join(shell.app.path('temp'), 'corvane_updater', `updater-${clock.now()}.sh`)
  const logFolder = join(shell.app.path('home'), 'Library/Logs/Corvane')
  await mkdir(dirname(file), { recursive: true })
  await writeFile(file, buildMacUpdaterScript(stagingFolder, logFolder), { mode: 0o755 })
  return file
}
