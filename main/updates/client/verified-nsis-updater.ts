import { join } from 'node:path'
import { parseZonedDateTime } from '@/common/release-dates'
import { runTool, startDetached } from '../../backend/run-tool'
import type { InstallerFeed } from '../../desktop/installer-feed'
import type { ProcessRunner } from '../../host'

const VERSION = /^\d+\.\d+\.\d+(?:-[0-9A-Za-z.-]+)?(?:\+[0-9A-Za-z.-]+)?$/
/** Errors with which Windows refuses to start a program that needs administrator rights. */
const NEEDS_ELEVATION = ['EACCES', 'UNKNOWN']

/** The Windows updater. Builds are told apart by their time, because several may share one version number. */
export class VerifiedNsisUpdater {
  private checking: Promise<void> | undefined
  private launching: Promise<void> | undefined

  constructor(
    readonly feed: InstallerFeed,
    private readonly processes: ProcessRunner,
    private readonly resourcesPath: string,
  ) {}

  /** Confirms that the feed holds a build newer than this one, and announces it as available. */
  checkForBuildUpdate(buildId: string, releaseDate: string): Promise<void> {
    this.checking ??= this.check(buildId, releaseDate).finally(() => (this.checking = undefined))
    return this.checking
  }

  /** Resolves once the installer's process has started. May be called again only after a failure. */
  launchVerifiedInstaller(): Promise<void> {
    this.launching ??= this.launch().catch((error) => {
      this.launching = undefined
      throw error
    })
    return this.launching
  }

  private async check(buildId: string, releaseDate: string): Promise<void> {
    if (!this.feed.isActive()) throw new Error('当前运行环境不支持自动更新，请使用正式客户端。')
    const builtAt = parseZonedDateTime(buildId)
    const isAfterBuild = (time: unknown) => builtAt !== null && (parseZonedDateTime(time) ?? -Infinity) > builtAt
    if (!isAfterBuild(releaseDate)) throw new Error('暂未确认有可安装的新构建，请重新检查更新。')

    const release = await this.feed.readRelease()
    if (typeof release?.version !== 'string' || !VERSION.test(release.version)) {
      throw new Error('更新包信息不完整，请稍后重试。')
    }
    if (release.stagingPercentage !== undefined) throw new Error('当前更新包尚未开放给此更新方式，请稍后重试。')
    if (!(await this.feed.supportsSystem(release))) throw new Error('当前系统版本暂不支持此更新，请先检查系统更新。')
    if (!isAfterBuild(release.releaseDate)) throw new Error('更新包尚未同步到最新构建，请稍后重试。')
    this.feed.acceptRelease()
  }

  private async launch(): Promise<void> {
    const installer = this.feed.downloadedInstaller()
    if (!installer) throw new Error('更新包尚未下载并校验完成，请重新下载后再试。')
    const { path, needsAdminRights, installFolder, packageFile } = installer
    // Quoted by hand, because "/D=" must stay unquoted even when the folder has blanks.
    const args = [
      '--updated',
      '/S',
      '--force-run',
      ...(installFolder ? [`/D=${installFolder}`] : []),
      ...(packageFile ? [`"--package-file=${packageFile}"`] : []),
    ]
    const start = (program: string, given: string[]) =>
      startDetached(this.processes, program, given, { verbatimArguments: true })
    // Ends once the user has allowed the installer to start; a refusal is a failure.
    const startElevated = () =>
      runTool(this.processes, join(this.resourcesPath, 'elevate.exe'), [`"${path}"`, ...args], {
        verbatimArguments: true,
      })

    if (needsAdminRights) await startElevated()
    else {
      await start(path, args).catch((error: NodeJS.ErrnoException) => {
        if (NEEDS_ELEVATION.includes(error.code ?? '')) return startElevated()
        throw error
      })
    }
    this.feed.markHandedOver()
  }
}
