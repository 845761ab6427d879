import type { ConversationTurn, TurnPage } from '@/renderer/research/foundation/records/sessions'

/** Turns of another scope are never mixed in. */
export interface TurnScope {
  userId: string
  sessionId: string
  pathRevision: string
}

export interface TurnWindowState {
  scope: TurnScope | null
  /** Ascending. */
  turns: readonly ConversationTurn[]
  hasMore: boolean
  /** Cursor for the turns before the first loaded one. */
  nextCursor: string | null
  /** The window no longer ends at the latest turn. */
  hasNewer: boolean
}

const EMPTY: TurnWindowState = Object.freeze({
  scope: null,
  turns: Object.freeze([]),
  hasMore: false,
  nextCursor: null,
  hasNewer: false,
})

const isSame = (a: TurnScope, b: TurnScope) =>
  a.userId === b.userId && a.sessionId === b.sessionId && a.pathRevision === b.pathRevision

/** A bounded window of one session path's turns. Pages of another scope are rejected. */
export class TurnHistoryWindow {
  private state = EMPTY

  constructor(private readonly maxTurns = 100) {}

  /** True when the scope changed, which empties the window. */
  activate(userId: string, sessionId: string, pathRevision: string): boolean {
    const scope = { userId, sessionId, pathRevision }
    if (this.state.scope && isSame(this.state.scope, scope)) return false
    this.state = { ...EMPTY, scope }
    return true
  }

  clear(): void {
    this.state = EMPTY
  }

  getSnapshot(): TurnWindowState {
    return this.state
  }

  isSessionCurrent(scope: TurnScope): boolean {
    return this.state.scope === null || isSame(this.state.scope, scope)
  }

  /** The page becomes the whole window. */
  installLatest(scope: TurnScope, page: TurnPage): boolean {
    if (page.path_revision !== scope.pathRevision || !this.isSessionCurrent(scope)) return false
    this.show(scope, inOrder(page.turns).slice(-this.maxTurns), false)
    return true
  }

  mergeLatest(scope: TurnScope, page: TurnPage): boolean {
    if (!this.takes(scope, page)) return false
    const { turns, hasNewer } = this.state
    // The user is reading older turns, and these would leave a gap.
    if (hasNewer) return true
    const pageTurns = inOrder(page.turns)
    const leavesGap =
      turns.length > 0 && pageTurns.length > 0 && pageTurns[0].ordinal > turns[turns.length - 1].ordinal + 1
    if (leavesGap) return this.installLatest(scope, page)
    this.show(scope, inOrder(turns, page.turns).slice(-this.maxTurns), hasNewer)
    return true
  }

  prependOlder(scope: TurnScope, page: TurnPage): boolean {
    if (!this.takes(scope, page)) return false
    const turns = inOrder(page.turns, this.state.turns)
    this.show(scope, turns.slice(0, this.maxTurns), this.state.hasNewer || turns.length > this.maxTurns)
    return true
  }

  /** Like `installLatest`, for a section that does not end at the latest turn. */
  installAround(scope: TurnScope, page: TurnPage): boolean {
    if (!this.takes(scope, page)) return false
    this.show(scope, inOrder(page.turns).slice(-this.maxTurns), true)
    return true
  }

  private takes(scope: TurnScope, page: TurnPage): boolean {
    return page.path_revision === scope.pathRevision && this.state.scope !== null && isSame(this.state.scope, scope)
  }

  private show(scope: TurnScope, turns: readonly ConversationTurn[], hasNewer: boolean): void {
    const nextCursor = turns[0]?.before_cursor || null
    this.state = { scope, turns, hasMore: nextCursor !== null, nextCursor, hasNewer }
  }
}

/** Deduplicates turns; the last list wins. */
function inOrder(...lists: (readonly ConversationTurn[])[]): ConversationTurn[] {
  const turns = [...new Map(lists.flat().map((turn) => [turn.id, turn])).values()]
  return turns.sort((a, b) => a.ordinal - b.ordinal || (a.id < b.id ? -1 : 1))
}
