/*
 * Applies a user's file saves, creations, deletions, copies and relocations to the workspace. A
 * save is guarded by an ETag; every other change passes through run, which checks the paths, looks
 * for an obstacle, lets a forced outcome step in, and only then touches files. Forbidden paths
 * throw a Refusal, while obstacles met later become an outcome stored under the request id. That
 * record also holds the confirmation token, so a confirmed or resumed operation has to come with
 * the same request id.
 */
import { randomUUID } from 'node:crypto'
import { conflict, missing, Refusal } from '../refusal'
import { isProtected, isReadOnly, isWithin, parentOf, validPath } from './paths'
import { checkTextSize, type Workspace } from './workspace'

export interface Operation {
  action: 'create_file' | 'create_directory' | 'delete' | 'copy' | 'relocate'
  path: string
  target_path?: string
  content?: string
  request_id: string
  confirmation_token?: string
}

export interface SaveRequest {
  path: string
  content: string
  base_etag: string
}

interface Outcome {
  status: string
  code?: string
  confirmation_token?: string
}

/** "incomplete" and "source_changed" leave half a copy behind; the others change nothing. */
export type ForcedOutcome = 'pending' | 'unknown' | 'deleting' | 'incomplete' | 'source_changed' | 'failed'

/** The user's changes to the workspace. An unfinished operation goes on when its request is repeated. */
export class Operations {
  /** Outcomes of the next operation requests, one each. */
  forced: ForcedOutcome[] = []
  /**
   * The token is drawn at the first request with an id and kept for its repetitions; a token from
   * another request id therefore never confirms a deletion.
   */
  private readonly operations = new Map<string, { token: string; outcome?: Outcome }>()

  constructor(private readonly workspace: Workspace) {}

  save({ path, content, base_etag }: SaveRequest): object {
    if (isReadOnly(validPath(path))) throw new Refusal(403, 'SKILL_READ_ONLY')
    // The comparison comes before the write, so a save based on outdated content leaves the newer
    // content in place.
    if (base_etag !== this.workspace.etagOf(path)) throw conflict('ETAG_MISMATCH')
    checkTextSize(Buffer.byteLength(content))
    this.workspace.write(path, content)
    return this.workspace.document(path)
  }

  status(request_id: string) {
    const outcome = this.operations.get(request_id)?.outcome
    if (!outcome) throw missing('NOT_FOUND')
    return { request_id, ...outcome }
  }

  run(operation: Operation) {
    const { request_id } = operation
    checkAllowed(operation)
    const record = this.operations.get(request_id) ?? { token: randomUUID() }
    this.operations.set(request_id, record)
    // The order matters: an obstacle ends the chain before interrupt runs, so a refused operation
    // does not use up a forced outcome. A repeated request goes through all steps again, and its
    // new outcome replaces the stored one.
    record.outcome = this.obstacleTo(operation, record.token) ?? this.interrupt(operation) ?? this.apply(operation)
    return this.status(request_id)
  }

  private obstacleTo(operation: Operation, token: string): Outcome | undefined {
    const { workspace } = this
    const { action, path, target_path, request_id, confirmation_token } = operation
    const creates = action.startsWith('create')
    if (!creates && !workspace.typeOf(path)) return { status: 'failed', code: 'SOURCE_NOT_FOUND' }
    if (action === 'delete') {
      if (confirmation_token && confirmation_token !== token) return { status: 'failed', code: 'INVALID_CONFIRMATION' }
      // A path that holds nothing besides itself is deleted at once; with further entries below
      // it, the first request only hands out the token.
      const needsToken = workspace.pathsWithin(path).length > 1 && !confirmation_token
      return needsToken ? { status: 'requires_confirmation', confirmation_token: token } : undefined
    }
    const target = creates ? path : target_path!
    if (workspace.typeOf(parentOf(target)) !== 'directory') return { status: 'failed', code: 'NOT_DIRECTORY' }
    const unfinished = workspace.unfinishedCopyAt(target)
    // The half copy already occupies the target, so without this check ahead of the next one a
    // resumed request would fail with TARGET_EXISTS. Undefined lets the copy run again; a copy
    // marked as conflict stays refused.
    if (unfinished?.operation_request_id === request_id) {
      return unfinished.operation_status === 'conflict' ? { status: 'conflict', code: 'SOURCE_CHANGED' } : undefined
    }
    if (workspace.typeOf(target)) {
      const isSameType = workspace.typeOf(target) === workspace.typeOf(path)
      const targetConflict = isSameType ? 'TARGET_EXISTS' : 'TYPE_CONFLICT'
      return { status: 'conflict', code: creates ? 'PATH_EXISTS' : targetConflict }
    }
    // A target inside its own source is refused: "etf-trend" cannot go to "etf-trend/inner". Equal
    // paths were already caught above, because the target exists.
    return !creates && isWithin(target, path) ? { status: 'failed', code: 'INVALID_PATH' } : undefined
  }

  private interrupt({ action, path, target_path, request_id }: Operation): Outcome | undefined {
    // Takes one entry per request that met no obstacle; an empty queue gives undefined and the
    // operation proceeds.
    const forced = this.forced.shift()
    if (forced === 'failed') return { status: 'failed', code: 'FILESYSTEM_ERROR' }
    const hasChanged = forced === 'source_changed'
    if (action === 'copy' && (hasChanged || forced === 'incomplete')) {
      this.workspace.copy(path, target_path!, 2)
      // The request id stored with the mark is what obstacleTo compares when the request is
      // repeated.
      this.workspace.markUnfinished({
        operation_status: hasChanged ? 'conflict' : 'pending',
        operation_request_id: request_id,
        source_path: path,
        target_path: target_path!,
      })
    }
    // Without a forced outcome this is undefined, which sends run on to apply.
    return hasChanged ? { status: 'conflict', code: 'SOURCE_CHANGED' } : forced && { status: forced }
  }

  private apply({ action, path, target_path, content = '' }: Operation): Outcome {
    const { workspace } = this
    if (action === 'create_file') workspace.write(path, content)
    if (action === 'create_directory') workspace.makeDirectory(path)
    // A relocation is a copy followed by a removal, so the copy has to come first, while the
    // source still exists.
    if (action === 'copy' || action === 'relocate') workspace.copy(path, target_path!)
    if (action === 'delete' || action === 'relocate') workspace.remove(path)
    return { status: 'completed' }
  }
}

function checkAllowed({ action, path, target_path }: Operation): void {
  validPath(path)
  // Lists the paths that the operation alters. A copy leaves its source alone, so official skills
  // can be copied from but not relocated, deleted or written to.
  const changed = action === 'copy' ? [] : [path]
  if (action === 'copy' || action === 'relocate') changed.push(validPath(target_path))
  if (changed.some(isReadOnly)) throw new Refusal(403, 'SKILL_READ_ONLY')
  if ((action === 'delete' || action === 'relocate') && isProtected(path)) throw new Refusal(403, 'RESERVED_PATH')
}
