import { workspaceApi } from '@/renderer/research/foundation/endpoints/workspace-api'
import { normalizeWorkspaceError } from '@/renderer/research/foundation/errors/workspace-errors'
import { labelled, t } from '@/renderer/research/foundation/i18n'
import type { DirectoryRevision, FileRevision } from '@/renderer/research/foundation/records/workspace'
import { measureAge } from '@/renderer/utils/steady-now'
import { writesEndedInside } from '../files/kept-drafts'
import type { StatusLine } from '../status-line'
import { isSameOrInside } from '../tree/path-rules'
import { inBatches, UNSUPPORTED_STATUSES } from '../tree/reconciler'

/** What was read ahead longer ago is read again. */
const FRESH_MS = 500
const MISSING = ''
/** More would fill the panel. */
const MAX_NAMES = 5

/** By path. What the service can't tell is left out. */
type Revisions = Map<string, string>

async function readRevisions(paths: readonly string[], signal: AbortSignal): Promise<Revisions> {
  const revisions: Revisions = new Map()
  const note = ({ path, status, revision }: FileRevision | DirectoryRevision) => {
    if (status === 'missing') revisions.set(path, MISSING)
    else if (typeof revision === 'string') revisions.set(path, revision)
  }
  try {
    await inBatches(paths, async (batch) => {
      const { revisions: files } = await workspaceApi.fileRevisions(batch, signal)
      files.forEach(note)
      const directories = files.filter(({ status }) => status === 'not_file').map(({ path }) => path)
      if (directories.length > 0) (await workspaceApi.treeRevisions(directories, signal)).revisions.forEach(note)
    })
  } catch (error) {
    if (!UNSUPPORTED_STATUSES.includes(normalizeWorkspaceError(error).status ?? 0)) throw error
  }
  return revisions
}

/** What the user has agreed to delete. It may take long, and whatever is written there meanwhile stays. */
export class ConfirmedDeletion {
  /** The paths that were left alone. */
  readonly kept: string[] = []
  private readonly typedIn = new Set<string>()
  private agreed: Revisions | undefined
  private ahead: { path: string; age: () => number; revisions: Promise<Revisions> } | undefined

  constructor(private readonly signal: AbortSignal) {}

  /** For a retry, what the first run has noted still counts. */
  async noteRevisions(paths: readonly string[]): Promise<void> {
    if (this.agreed) return
    await Promise.all(paths.map(writesEndedInside))
    this.agreed = await this.readAhead(paths)
  }

  /** The service has begun to delete this directory, which changes it as well. */
  forgetRevision(path: string): void {
    this.agreed?.delete(path)
  }

  noteTyping(path: string): void {
    this.typedIn.add(path)
  }

  isTypedIn(path: string): boolean {
    return [...this.typedIn].some((typed) => isSameOrInside(typed, path))
  }

  /** To be asked right before a request. The next path's revision is read during that request, which saves the wait. */
  async hasChanged(path: string, next?: string): Promise<boolean> {
    const before = this.agreed?.get(path)
    const now = before === undefined ? undefined : (await this.read(path)).get(path)
    if (next !== undefined && this.agreed?.has(next)) void this.readAhead([next])
    return this.isTypedIn(path) || (!!now && now !== before)
  }

  private read(path: string): Promise<Revisions> {
    const { ahead } = this
    // The same path may be asked about once more, before its second request.
    this.ahead = undefined
    const isFresh = ahead?.path === path && ahead.age() < FRESH_MS
    return isFresh ? ahead.revisions : readRevisions([path], this.signal)
  }

  private readAhead(paths: readonly string[]): Promise<Revisions> {
    const revisions = readRevisions(paths, this.signal)
    // A failure counts once it is the path's turn.
    revisions.catch(() => undefined)
    this.ahead = { path: paths[0], age: measureAge(), revisions }
    return revisions
  }
}

/** Wherever the user is by now. */
export function tellKept(paths: readonly string[], status: StatusLine): void {
  const { length: count } = paths
  const list = paths.slice(0, MAX_NAMES).join(t('、', '、', ', '))
  const total = count > MAX_NAMES ? t(` 等 ${count} 项`, ` 等 ${count} 項`, ` and others (${count} in all)`) : ''
  const text = t(
    '确认删除后又有改动，已保留。',
    '確認刪除後又有變更，已保留。',
    'Changed since you confirmed the deletion, so not deleted.',
  )
  status.show(labelled(list + total, text), 'error')
  status.notifyAbsent(list + total, text)
}
