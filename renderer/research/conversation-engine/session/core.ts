import { ApiError } from '@/renderer/research/foundation/errors/api-error'
import { sessionErrorMessage } from '@/renderer/research/foundation/errors/session-errors'
import { resolveErrorMessage } from '@/renderer/research/foundation/errors/resolve'
import type { RunSource } from '@/renderer/research/foundation/records/conversation-run'
import { readToken } from '@/renderer/research/foundation/requests/core'
import type { MessageSnapshot } from '../drafts/composer-draft'
import type { Rating, ResearchSession, TurnPage } from '@/renderer/research/foundation/records/sessions'
import type { BusyAction, ConversationPage, Operations, SessionOperationKind } from './contract'
import { createState, deriveState, type DerivedState, type SessionState } from './state'
import { TurnHistoryWindow } from './history/turn-window'
import { sentence } from '../sentences'

/** Where a message was written: in a session, or in the draft of a new conversation. */
export interface ComposerPlace {
  userId: string
  sessionId: string | null
  draftId: string | null
}

/** Internal operations that the controller's modules call on each other. */
export interface InternalOperations {
  /** True when the action succeeded; false when it failed or another one was running. */
  runBusyAction(name: BusyAction, action: () => Promise<unknown>, options?: BusyOptions): Promise<boolean>
  postSessionSummaries(): void
  storeComposer(): void
  showStoredDraft(): void
  linkedSession(): string | undefined
  composerPlace(): ComposerPlace | null
  /** Incremented on every change of the composer's text. */
  draftEdits(): number
  deliver(snapshot: MessageSnapshot, delivery: Delivery): Promise<void>
  resumeOperation(): Promise<void>
  withPendingRatings(ratings: Map<string, Rating>): Map<string, Rating>
  applyTurnPage(page: TurnPage, options?: TurnPageOptions): void
  scheduleRefresh(): void
  /** Invalidates a running refresh, because its data is about to change. */
  dropRefresh(): void
  /** Records a local change of the inputs, so that an earlier refresh does not overwrite it. */
  countInputEvent(): void
  inputEvents(): number
  /** Makes the next refresh reload the turns too. */
  requireReload(): void
  acknowledgeRead(): void
  openRunStream(runId: string): void
  closeRunStreams(isOver: (runId: string) => boolean): void
  /** Follows an active run, as a chat run or as a session operation. */
  followActiveRun(run: RunSource): void
  watchOperation(operation: WatchedOperation): void
  closeOperationStreams(): void
  /** Waits for the saves of the model configuration; false when the last one failed. */
  configSaved(): Promise<boolean>
}

export interface Delivery {
  isNew: boolean
  /** The composer keeps its draft and uploads. */
  preserveDraft?: boolean
  /** The caller handles a rejected token itself. */
  throwsUnauthorized?: boolean
}

export interface TurnPageOptions {
  isOlder?: boolean
  /** The fetched page replaces the loaded turns. */
  forceLatest?: boolean
  /** The active run, for when the session does not name it yet. */
  activeRunId?: string
}

export interface BusyOptions {
  /** How to reload the session afterwards. */
  full?: boolean
  rethrow?: boolean
}

export interface WatchedOperation {
  runId: string
  sourceSessionId: string
  kind: SessionOperationKind
  targetSessionId?: string
  /** Returns false once the page has moved on since the operation started. */
  isHere: () => boolean
  after?: number
  routeKey?: string
}

let shown: SessionCore | null = null
const putOnScreen = (core: SessionCore) => (shown = core)

/**
 * The controller on the screen. A request outlives the page that made it: its outcome is stored, and this controller,
 * which may be a later one, is told.
 */
export const coreOnScreen = (): SessionCore | null => shown

/** The same, if it shows this session or draft. */
export const coreShowing = (conversationId: string): SessionCore | null =>
  shown?.conversationId === conversationId ? shown : null

/** State and lifecycle of one controller, shared by its modules. */
export class SessionCore {
  readonly state: SessionState = createState()
  readonly derived: DerivedState = deriveState(this.state)
  readonly turnWindow = new TurnHistoryWindow(100)
  /** Filled once all modules are created. */
  operations!: Operations & InternalOperations

  private generation = 0
  private token = readToken()
  private isDisposed = false
  private readonly resetters: (() => void)[] = []
  private readonly clearers: (() => void)[] = []

  constructor(readonly page: ConversationPage) {
    putOnScreen(this)
  }

  /** The session that the composer belongs to, or the draft of a new one. */
  get conversationId(): string {
    return this.state.composerSessionId ?? this.state.draftId
  }

  get userId(): string | null {
    const id = this.page.user.value?.id
    return id === undefined || id === null || id === '' ? null : String(id)
  }

  /** Registers a callback that clears per-conversation state. */
  onReset(forget: () => void): void {
    this.resetters.push(forget)
  }

  /** Registers a callback that clears per-account state. */
  onClear(forget: () => void): void {
    this.clearers.push(forget)
  }

  /** Switches conversation: pending responses for the previous one become stale. */
  reset(): void {
    this.generation++
    for (const forget of this.resetters) forget()
  }

  forgetAccount(): void {
    this.token = readToken()
    for (const forget of this.clearers) forget()
  }

  dispose(): void {
    this.isDisposed = true
    if (shown === this) shown = null
    this.reset()
  }

  /** Check after every await that the response still belongs to the open conversation. */
  capture(): () => boolean {
    const { generation } = this
    return () => !this.isDisposed && generation === this.generation && readToken() === this.token
  }

  /** The same, and also that this session is still the open one. */
  captureSession(): () => boolean {
    const isCurrent = this.capture()
    const id = this.state.session?.id
    return () => isCurrent() && this.state.session?.id === id
  }

  get isTokenCurrent(): boolean {
    return readToken() === this.token
  }

  get isOver(): boolean {
    return this.isDisposed
  }
}

export function errorText(error: unknown): string {
  if (error instanceof ApiError) return sessionErrorMessage(error)
  return resolveErrorMessage(error, sentence('notCompleted'))
}

/** The service definitely rejected the request; after any other failure it may have accepted it. */
export const isRefused = (error: unknown): boolean =>
  error instanceof ApiError && error.status > 0 && error.status < 500 && error.status !== 408

/** The service's session, keeping the local activity if that is newer. */
export function withNewerActivity(session: ResearchSession, held: ResearchSession | null | undefined): ResearchSession {
  const isHeldNewer = (held?.activity?.revision ?? 0) > (session.activity?.revision ?? 0)
  return held?.id === session.id && isHeldNewer ? { ...session, activity: held.activity } : session
}
