import type { ContinueResult } from '@/common/bridge'
import type { UpdatePlan, VersionRecord, VersionUpdateState } from '@/common/updates'

/** What a version check found. */
export interface VersionOffer {
  hasUpdate: boolean
  data: VersionRecord
  plan: UpdatePlan
}

/** What the start, the windows and the bridge need of updates. */
export interface Updates {
  /** Null when the check gave no usable answer. */
  checkVersion(signal?: AbortSignal): Promise<VersionOffer | null>
  /** What the last check found. */
  versionUpdateState(): VersionUpdateState
  /** Checks every few minutes from now on; later calls do nothing. */
  startPeriodicVersionCheck(): void
  /** Why the start may not go on past an offered update; nothing when it may. */
  canContinue(offer: VersionOffer): Promise<string | undefined>
  /** A backend or client update is running. */
  isUpdating(): boolean
  /** Leaves the update window of the running client, when its update allows that. */
  continueRunningUpdate(): Promise<ContinueResult>
  /** Once the update window has closed, it may open by itself again today. */
  promptAgainAfterClose(): void
}
