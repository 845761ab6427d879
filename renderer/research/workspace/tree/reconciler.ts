/*
 * Compares the revisions of the loaded directories with those the service reports and queues
 * reloads for the differences. A poller calls reconcile, which reads the revisions in batches;
 * queueChanges then hands the changed paths to queueDirectories, where invalidate also ends up,
 * and DirectoryReloads runs them. Failures push retryAt back, which the poller respects. Polling
 * begins with setExecuting or resumeChecks, and dispose ends everything for good.
 */
import { isRecord } from '@/renderer/utils/values'
import type { DirectoryRevision } from '@/renderer/research/foundation/records/workspace'
import { createVisibilityPoller, type VisibilityPoller } from '@/renderer/utils/visibility-poller'
import { steadyNow } from '@/renderer/utils/steady-now'
import { DirectoryReloads } from './directory-reloads'
import { isSameOrInside, parentPath } from './path-rules'
import { twoAtATime } from './two-at-a-time'

const PATHS_PER_REQUEST = 128
const IDLE_DELAY_MS = 15_000
const EXECUTING_DELAY_MS = 5000
const BACKOFF_MS = [5000, 10_000, 20_000, 30_000]
/** The service has no revisions to ask for. */
export const UNSUPPORTED_STATUSES = [404, 405, 501]

export interface LoadedDirectory {
  path: string
  revision?: string | null
}

export interface WorkspaceTreeReconcilerOptions {
  getDirectories(): readonly LoadedDirectory[]
  check(paths: string[], signal: AbortSignal): Promise<{ revisions: DirectoryRevision[] }>
  /** Whether checks and reloads may run now. */
  active(): boolean
  /** Reloads one directory. False, or a rejection, is a failed reload. */
  refresh(path: string): unknown
  /** These directories have just been queued for a reload. */
  markStale?(paths: string[]): void
  /** These paths are no longer directories. */
  onMissing?(paths: string[]): void
  onUnsupported?(): void
  onError?(error: unknown): void
}

/** Asks the service about all paths, with as many in a request as it takes. */
export function inBatches(paths: readonly string[], ask: (batch: string[]) => Promise<unknown>): Promise<void> {
  const batches: string[][] = []
  // 300 paths give batches of 128, 128 and 44.
  for (let start = 0; start < paths.length; start += PATHS_PER_REQUEST)
    batches.push(paths.slice(start, start + PATHS_PER_REQUEST))
  return twoAtATime(batches, ask)
}

/**
 * The changed path must lie in the visible directory, not the other way round: a change of
 * "a/b/c.py" affects "", "a" and "a/b", but not "ab". A change of the root affects every
 * directory.
 */
const affects = (visiblePath: string, changedPath: string) =>
  changedPath === '' || visiblePath === '' || isSameOrInside(changedPath, visiblePath)

/** Keeps the loaded directories in step with the service: compares revisions and reloads only what changed. */
export class WorkspaceTreeReconciler {
  private readonly reloads = new DirectoryReloads({
    active: () => this.active(),
    visiblePaths: () => this.visiblePaths(),
    refresh: (path) => this.options.refresh(path),
  })
  /** Directories whose revision cannot be compared are reloaded once, not at every check. */
  private readonly nullRevisionRefreshed = new Set<string>()
  private poller: VisibilityPoller | undefined
  /**
   * Also tells whose turn it is: a check that finds another controller here, or none, has been
   * superseded by a pause.
   */
  private runningCheck: AbortController | undefined
  private queuedCheck = false
  /**
   * Never reset. It stops checks only; invalidations still reload directories.
   */
  private unsupported = false
  private disposed = false
  private executing = false
  private retryIndex = 0
  /**
   * A time on the clock of steadyNow, or 0 for no wait. Only the poller looks at it; a direct call
   * of reconcile does not wait.
   */
  private retryAt = 0

  constructor(private options: WorkspaceTreeReconcilerOptions) {}

  /** @public */
  updateOptions(options: Partial<WorkspaceTreeReconcilerOptions>): void {
    // The reload queue and the poller reach the options through this object at each call, so they
    // use new callbacks without being rebuilt.
    this.options = { ...this.options, ...options }
    if (!this.active()) return
    this.reloads.drain()
    this.poller?.reschedule()
  }

  /** Reloads the visible directories that hold these paths; all of them when none are given. */
  invalidate(paths?: readonly string[], immediate = false): void {
    if (this.disposed) return
    const affected = this.visiblePaths().filter((visible) => !paths || paths.some((path) => affects(visible, path)))
    if (affected.length === 0) return
    this.resetRetry()
    // An invalidation is news about the directory, so an earlier failure must not use up its
    // retry.
    for (const path of affected) this.reloads.resetRefreshRetry(path)
    this.queueDirectories(affected, immediate)
  }

  queueDirectories(paths: readonly string[], immediate: boolean): void {
    if (this.disposed || paths.length === 0) return
    const visible = new Set(this.visiblePaths())
    // Paths that are not loaded are dropped here, for example the parent of a vanished directory
    // when that parent is not open.
    const queued = paths.filter((path) => visible.has(path))
    this.reloads.add(queued)
    if (queued.length > 0) this.options.markStale?.(queued)
    this.reloads.scheduleDrain(immediate)
  }

  /** One check of all directories. Never rejects; calls during a check collapse into one more check after it. */
  async reconcile(signal?: AbortSignal): Promise<void> {
    if (this.unsupported || !this.active() || signal?.aborted) return
    if (this.runningCheck) {
      this.queuedCheck = true
      return
    }
    const directories = this.options.getDirectories()
    if (directories.length === 0) return

    const check = new AbortController()
    this.runningCheck = check
    // Either the caller or pauseChecks can end the check, and both count as an abort rather than a
    // failure.
    const checkSignal = signal ? AbortSignal.any([signal, check.signal]) : check.signal
    try {
      const rows = await this.readRevisions(directories, checkSignal)
      // The abort is tested again after the wait, since an answer may arrive after a pause and
      // must not queue anything.
      if (!checkSignal.aborted && this.active()) this.queueChanges(directories, rows)
    } catch (error) {
      if (!checkSignal.aborted) this.handleFailure(error)
    }
    // Ends the other request of a check that failed.
    check.abort()
    // After a pause, a newer check may already hold this field, and clearing it would let a third
    // one run beside it.
    if (this.runningCheck === check) this.runningCheck = undefined
    if (this.queuedCheck && !this.runningCheck && this.active()) {
      this.queuedCheck = false
      void this.reconcile()
    }
  }

  /** @public */
  setExecuting(executing: boolean): void {
    if (this.disposed || executing === this.executing) return
    this.executing = executing
    if (this.active()) this.ensurePoller()?.reschedule()
  }

  pauseChecks(): void {
    this.poller?.dispose()
    this.runningCheck?.abort()
    this.poller = undefined
    this.runningCheck = undefined
    this.queuedCheck = false
    // Puts waiting reloads and pending retries back in the queue. The drain that follows restarts
    // them at once if the host is still active; otherwise they wait for resumeChecks.
    this.reloads.pause()
    this.reloads.drain()
  }

  /** @public */
  resumeChecks(): void {
    if (!this.active()) return
    this.ensurePoller()
    this.reloads.drain()
  }

  dispose(): void {
    // Set before the pause, so that the drain inside pauseChecks finds the reconciler inactive and
    // starts nothing.
    this.disposed = true
    this.pauseChecks()
  }

  private active(): boolean {
    return !this.disposed && this.options.active()
  }

  private visiblePaths(): string[] {
    return [...new Set(this.options.getDirectories().map(({ path }) => path))]
  }

  private ensurePoller(): VisibilityPoller | undefined {
    if (this.active()) {
      // Delay and retry time are passed as functions, so one poller follows later changes of both;
      // callers reschedule it when a change should take effect at once.
      this.poller ??= createVisibilityPoller({
        read: (signal) => this.reconcile(signal),
        delay: () => (this.executing ? EXECUTING_DELAY_MS : IDLE_DELAY_MS),
        notBefore: () => this.retryAt,
      })
    }
    return this.poller
  }

  private async readRevisions(directories: readonly LoadedDirectory[], signal: AbortSignal) {
    const paths = directories.map(({ path }) => path)
    const rows = new Map<string, DirectoryRevision>()
    await inBatches(paths, async (batch) => {
      // A later batch may get its turn after an abort, and this keeps its request from being sent.
      signal.throwIfAborted()
      for (const row of (await this.options.check(batch, signal)).revisions) rows.set(row.path, row)
    })
    return rows
  }

  private queueChanges(directories: readonly LoadedDirectory[], rows: Map<string, DirectoryRevision>): void {
    const changed = new Set<string>()
    let failed = false
    for (const { path, revision } of directories) {
      const row = rows.get(path)
      // A directory without a row is treated like an unavailable one: it is not reloaded, but the
      // check as a whole backs off. The other rows still count.
      if (!row || row.status === 'unavailable') {
        failed = true
      } else if (row.status !== 'directory') {
        // The root has no parent that could list it as missing, so it is only reloaded itself:
        // parentPath of "" is "".
        if (path !== '') this.options.onMissing?.([path])
        // The parent's listing is what still shows the vanished entry. Trailing slashes go first,
        // because the parent of "a/b/" would otherwise come out as "a/b".
        changed.add(parentPath(path.replace(/\/+$/, '')))
      } else if (typeof row.revision !== 'string' || typeof revision !== 'string') {
        if (!this.nullRevisionRefreshed.has(path)) changed.add(path)
        this.nullRevisionRefreshed.add(path)
      } else {
        if (row.revision !== revision) changed.add(path)
        this.nullRevisionRefreshed.delete(path)
      }
    }
    this.queueDirectories([...changed], true)
    if (failed) this.scheduleRetry()
    else this.resetRetry()
  }

  private handleFailure(error: unknown): void {
    if (isRecord(error) && UNSUPPORTED_STATUSES.includes(Number(error.status))) {
      this.unsupported = true
      this.options.onUnsupported?.()
    } else {
      this.options.onError?.(error)
      this.scheduleRetry()
    }
  }

  private scheduleRetry(): void {
    // The index is read before it is raised: the first failure waits 5 s, the second 10, the third
    // 20, and every further one 30 until a reset.
    this.retryAt = steadyNow() + BACKOFF_MS[this.retryIndex]
    this.retryIndex = Math.min(this.retryIndex + 1, BACKOFF_MS.length - 1)
    this.poller?.reschedule()
  }

  private resetRetry(): void {
    this.retryIndex = 0
    this.retryAt = 0
    this.poller?.reschedule()
  }
}
