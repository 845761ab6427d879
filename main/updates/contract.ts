import type { ContinueResult, UpdateDialogAnswer } from '@/common/bridge'
import type { OfferedVersion, UpdatePlan, VersionUpdateState } from '@/common/updates'
import type { DesktopWindow } from '../desktop/shell'

/** What a version check found. */
export interface VersionOffer {
  hasUpdate: boolean
  data: OfferedVersion
  plan: UpdatePlan
}

/** What the start, the windows and the bridge need of updates. */
export interface Updates {
  /** Null when the check got no usable response. */
  checkVersion(signal?: AbortSignal): Promise<VersionOffer | null>
  /** What the last check found. */
  versionUpdateState(): VersionUpdateState
  /** Checks every few minutes from now on; later calls do nothing. */
  startPeriodicVersionCheck(): void
  /** Checks now and opens the update window when there is something to update. */
  openUpdateDialog(): Promise<UpdateDialogAnswer>
  /** Why the start may not continue past an offered update; undefined when it may. */
  canContinue(offer: VersionOffer): Promise<string | undefined>
  /** A backend or client update is running. */
  isUpdating(): boolean
  /** Resolves when no update runs, whatever its outcome, and the backend may be stopped. */
  settled(): Promise<void>
  /** Updates the backend for the page of a window; rejects with the message to show. */
  updateBackend(caller: DesktopWindow, url: string, version: string): Promise<void>
  /** Starts replacing the client itself; its outcome is reported on "client-update-progress". */
  downloadClientUpdate(macPackageUrl?: string): Promise<void>
  /** Leaves the update window of the running client, when its update allows that. */
  continueRunningUpdate(): Promise<ContinueResult>
  /** Once the update window has closed, it may open by itself again today. */
  promptAgainAfterClose(): void
}

/** What updates need of the start-up controller. */
export interface StartupPhaseAndOffer {
  readonly phase: string
  readonly offer: VersionOffer | undefined
}
