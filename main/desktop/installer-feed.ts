/** The Windows self-update framework: a feed that describes the newest installer, and its verified download. */
export interface InstallerFeed {
  /** Whether the running client can update itself at all. */
  isActive(): boolean
  /** Reads the description of the newest installer, and forgets the one accepted before. */
  readRelease(): Promise<FeedRelease | undefined>
  supportsSystem(release: FeedRelease): Promise<boolean>
  /** Makes the release that was read last the one to download, and sends "update-available". */
  acceptRelease(): void
  /** Downloads the accepted release and verifies it against the feed's checksum. */
  download(cancellation: AbortSignal): Promise<void>
  downloadedInstaller(): DownloadedInstaller | undefined
  /** Keeps the framework from starting the installer a second time. */
  markHandedOver(): void
  on<E extends keyof FeedEvents>(event: E, listener: (payload: FeedEvents[E]) => void): () => void
}

/** As the feed's server sent it: no field is validated yet. */
export interface FeedRelease {
  version?: unknown
  releaseDate?: unknown
  stagingPercentage?: unknown
}

export interface DownloadedInstaller {
  path: string
  needsAdminRights: boolean
  installFolder?: string
  packageFile?: string
}

export interface FeedEvents {
  'update-available': undefined
  'update-not-available': undefined
  'download-progress': { percent: number; bytesPerSecond: number }
  'update-downloaded': undefined
  error: unknown
}
