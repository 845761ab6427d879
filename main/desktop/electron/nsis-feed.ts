/*
 * Turns electron-updater's Windows updater into a feed whose steps are called one by one: read,
 * accept, download. Reading keeps the release aside in lastRead, accepting puts it where the
 * updater looks for what to download, and the finished installer is read back from the updater's
 * download helper. The updater's events are passed on through an EventSource.
 */
import { CancellationToken, NsisUpdater, type UpdateInfo } from 'electron-updater'
import { EventSource } from '../events'
import type { FeedEvents, InstallerFeed } from '../installer-feed'

/** Splits electron-updater's own check, which compares version numbers, into steps that the client controls. */
export class NsisFeedUpdater extends NsisUpdater {
  /**
   * Both are off so that the updater neither downloads nor installs by itself; the caller decides
   * on each step.
   */
  override autoDownload = false
  override autoInstallOnAppQuit = false

  asFeed(): InstallerFeed {
    const events = new EventSource<FeedEvents>()
    this.on('update-available', () => events.emit('update-available', undefined))
    this.on('update-not-available', () => events.emit('update-not-available', undefined))
    this.on('download-progress', (progress) => events.emit('download-progress', progress))
    this.on('update-downloaded', () => events.emit('update-downloaded', undefined))
    this.on('error', (error) => events.emit('error', error))
    let lastRead: typeof this.updateInfoAndProvider = null

    return {
      on: (event, listener) => events.on(event, listener),
      isActive: () => this.isUpdaterActive(),
      readRelease: async () => {
        this.emit('checking-for-update')
        // Cleared first, so that after a failed read no release accepted earlier is still set for
        // download.
        this.updateInfoAndProvider = null
        lastRead = await this.getUpdateInfoAndProvider()
        return lastRead.info
      },
      supportsSystem: async (release) => this.isUpdateSupported(release as UpdateInfo),
      // Announces the update without comparing versions, so 1.0.0 can replace another build of
      // 1.0.0.
      acceptRelease: () => {
        this.updateInfoAndProvider = lastRead
        if (lastRead) this.onUpdateAvailable(lastRead.info)
      },
      download: async (cancellation) => {
        // The updater understands only its own kind of token, so an abort of the signal is passed
        // on to it.
        const token = new CancellationToken()
        cancellation.addEventListener('abort', () => token.cancel(), { once: true })
        await this.downloadUpdate(token)
      },
      downloadedInstaller: () => {
        const { file, downloadedFileInfo, packageFile } = this.downloadedUpdateHelper ?? {}
        // Before a download, or after one whose checksum did not match, there is no installer to
        // describe.
        if (!file || !downloadedFileInfo) return undefined
        return {
          path: file,
          needsAdminRights: downloadedFileInfo.isAdminRightsRequired,
          installFolder: this.installDirectory,
          packageFile: packageFile ?? undefined,
        }
      },
      // The updater sets this flag when it starts an installer itself; with it set, it does not
      // start another on quitting.
      markHandedOver: () => (this.quitAndInstallCalled = true),
    }
  }
}
