import type { UpdatePlan, VersionRecord } from '@/common/updates'

/** What a version check found. */
export interface VersionOffer {
  hasUpdate: boolean
  data: VersionRecord
  plan: UpdatePlan
}

/** What starting, windows and sign-out need to know of updates. */
export interface Updates {
  /** Null when the check gave no usable answer. */
  checkVersion(signal?: AbortSignal): Promise<VersionOffer | null>
  /** Checks every few minutes from now on; later calls do nothing. */
  startPeriodicVersionCheck(): void
  /** Why the start may not go on past an offered update; nothing when it may. */
  canContinue(offer: VersionOffer): Promise<string | undefined>
  /** A backend or client update is running. */
  isUpdating(): boolean
}
