import { join } from 'node:path'
import { parseZonedDateTime } from '@/common/release-dates'
import { runTool, startDetached } from '../../backend/run-tool'
import { atMost } from '../../clock'
import type { InstallerFeed } from '../../desktop/installer-feed'
import type { Host } from '../../host'

const VERSION = /^\d+\.\d+\.\d+(?:-[0-9A-Za-z.-]+)?(?:\+[0-9A-Za-z.-]+)?$/
/** Errors with which Windows refuses to start a program that needs administrator rights. */
const NEEDS_ELEVATION = ['EACCES', 'UNKNOWN']
/** The installer ends a client that still runs, but only some seconds after its start. */
const REFUSAL_LIMIT_MS = 3000

/** The Windows updater. Builds are told apart by their time, because several may share one version number. */
export class VerifiedNsisUpdater {
  private checking: Promise<void> | undefined
  private launching: Promise<void> | undefined

  constructor(
    readonly feed: InstallerFeed,
    private readonly host: Host,
  ) {}

  /** Confirms that the feed holds a build newer than this one, and announces it as available. */
  checkForBuildUpdate(buildId: string, releaseDate: string): Promise<void> {
    this.checking ??= this.check(buildId, releaseDate).finally(() => (this.checking = undefined))
    return this.checking
  }

  /** Resolves once the installer works. May be called again only after a failure. */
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
    const { processes, clock, shell, state } = this.host
    // Quoted by hand, because "/D=" must stay unquoted even when the folder has blanks.
    const args = [
      '--updated',
      '/S',
      '--force-run',
      ...(installFolder ? [`/D=${installFolder}`] : []),
      ...(packageFile ? [`"--package-file=${packageFile}"`] : []),
    ]
    // Ends once the user has allowed the installer to start; a refusal is a failure.
    const startElevated = async () => {
      await runTool(processes, join(shell.app.resourcesPath, 'elevate.exe'), [`"${path}"`, ...args], {
        verbatimArguments: true,
      })
    }
    const start = () =>
      startDetached(processes, path, args, { verbatimArguments: true }).catch((error: NodeJS.ErrnoException) => {
        if (NEEDS_ELEVATION.includes(error.code ?? '')) return startElevated()
        throw error
      })

    const started = await (needsAdminRights ? startElevated() : start())
    // From now on the installer starts the next client, also when the user quits this one first.
    state.isBeingReplaced = true
    // While another installer is open, this one ends at once, and nothing would start a client again.
    const end = started && (await atMost(clock, REFUSAL_LIMIT_MS, started.ended))
    if (end && end.code !== 0) {
      state.isBeingReplaced = false
      throw new Error(`安装程序没有开始安装，退出码: ${end.code ?? end.signal}`)
    }
    this.feed.markHandedOver()
  }
}
