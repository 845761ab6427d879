/*
 * Connects the installer feed to the running update attempt. The returned function tests what the
 * update needs, opens the feed on first use and has the updater confirm a newer build. After that
 * the feed's events lead from the download to the install. The listeners stay for the life of the
 * updater, so each asks the attempt for its phase first; otherwise a late event would disturb an
 * attempt that has ended or begun since.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { VersionRecord } from '@/common/updates'
import { isSafeDownloadUrl, safeDownloadUrl } from '../../backend/install/http-get'
import type { Host } from '../../host'
import type { UpdateAttempt } from './attempt'
import type { BackendPause } from './backend-pause'
import { VerifiedNsisUpdater } from './verified-nsis-updater'

/** Written into the resources by electron-builder. */
const UPDATE_CONFIGURATION = 'app-update.yml'

/** Returns a function that checks the feed; download and install then follow from the feed's events. */
export function createWindowsUpdate(host: Host, attempt: UpdateAttempt, pause: BackendPause) {
  const { shell, settings, buildInfo } = host
  const { resourcesPath } = shell.app
  let updater: VerifiedNsisUpdater | undefined

  function listenTo({ feed }: VerifiedNsisUpdater): void {
    feed.on('update-available', () => {
      if (attempt.isDownloading()) startDownload()
    })
    feed.on('update-not-available', () => {
      if (attempt.isRunning()) attempt.failClientUpdate(new Error('暂未取得与发布版本匹配的更新包，请稍后重试。'))
    })
    feed.on('download-progress', ({ percent, bytesPerSecond: speed }) => {
      if (!attempt.isDownloading()) return
      attempt.report({ phase: 'downloading', percent: Math.trunc(percent), speed, message: '正在下载客户端更新...' })
    })
    feed.on('update-downloaded', () => {
      if (attempt.isDownloading()) install()
    })
    feed.on('error', (error) => {
      if (attempt.isRunning()) attempt.failClientUpdate(error)
    })
  }

  function startDownload(): void {
    // Taken from the attempt of this moment, so a late rejection reaches the one that began the
    // download and not its successor.
    const { signal, fail } = attempt.current()
    updater?.feed.download(signal).catch(fail)
  }

  function install(): void {
    const { isActive, fail, afterInstallDelay } = attempt.current()
    const launchAndQuit = async () => {
      if (!updater) throw new Error('当前系统不支持此安装方式')
      await updater.launchVerifiedInstaller()
      // The attempt may have failed while the installer was starting; the client then stays open.
      if (isActive()) shell.app.quit()
    }
    // Comes before the backend stops: from here the user's wish to return can no longer cancel the
    // update.
    attempt.commit()
    attempt.beginInstalling()
    // The last argument handles only a failed stop. Errors of the delayed launch need their own
    // catch, because they occur after this chain has ended.
    pause.stopBackend().then(() => afterInstallDelay(() => void launchAndQuit().catch(fail)), fail)
  }

  return async (record: VersionRecord | undefined): Promise<void> => {
    if (!shell.openInstallerFeed) throw new Error('当前系统暂不支持客户端自动更新。')
    if (!existsSync(join(resourcesPath, UPDATE_CONFIGURATION))) {
      throw new Error('当前安装缺少更新配置，请使用完整安装包进行修复安装。')
    }
    if (typeof record?.release_date !== 'string') throw new Error('更新信息已失效，请重新检查更新。')
    // The feed is opened and listened to once, or each event would act twice. When opening fails,
    // the updater stays undefined and the next call tries again.
    if (!updater) {
      const feedUrl = safeDownloadUrl(`${settings.objectStorageBaseUrl}/windows/updates/`)
      const feed = await shell.openInstallerFeed(feedUrl.href, (url) => isSafeDownloadUrl(url, feedUrl))
      updater = new VerifiedNsisUpdater(feed, host)
      listenTo(updater)
    }
    await updater.checkForBuildUpdate(buildInfo.buildId, record.release_date)
  }
}
