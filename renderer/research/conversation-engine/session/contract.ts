import type { ReadState } from '@/renderer/utils/use-list-state'
import type { ModelInfo, UserConfig } from '@/renderer/research/foundation/records/user'
import type { MessageSnapshot, UploadDraft } from '../drafts/composer-draft'
import type {
  ConversationMessage,
  ConversationTurn,
  DeliveryMode,
  QueuedMessage,
  Rating,
  ResearchSession,
  SessionContext,
  SessionQueue,
  UserInputAnswer,
  UserInputRequest,
} from '@/renderer/research/foundation/records/sessions'
import type { ConversationRunEvent } from '../runs/event'
import type { ConversationEntry, Runs } from '../runs/logical-turns'
import type { ConversationRun } from '@/renderer/research/foundation/records/conversation-run'
import type { TurnWindowState } from './history/turn-window'

/** Dependencies that the page passes to its session controller. */
export interface ConversationPage {
  user: { readonly value: { id: string | number } | null | undefined }
  /** Called with every run event after it was applied. */
  onRunEvent(event: ConversationRunEvent, place: { sessionId: string; runId: string }): void
  /** Replaces the route with the session's or, without one, with that of the given or current draft. */
  navigate(sessionId: string | null, draftId?: string): void
  /** False while another page of the research side is shown. */
  isShown(): boolean
  /** Called when the first message of a new conversation is being sent. */
  beginNewSession(): void
  /** Called at the press with which the user sends, edits, retries or answers: they want to see it, and the reply. */
  showEnd(): void
}

/**
 * The state that the conversation page renders. Fields are reactive and their values immutable. The page writes only
 * those of `PageFields`.
 */
export interface ConversationSession extends PageFields, ReadFields, Operations {}

interface PageFields {
  /** The page's activity poller also writes this. */
  sessions: readonly ResearchSession[]
  search: string
  models: readonly ModelInfo[]
  config: UserConfig
  /** Composer text with its inline reference links. */
  draft: string
  /** Id of the new-conversation draft; kept while a session is open. */
  draftId: string
  context: SessionContext | null
  /** Why something failed here last. It ends with the next command, or when another conversation opens. */
  error: string
}

/** What the list of sessions is reading, or read last. */
export type ListReading = 'first' | 'search' | 'more'

interface ReadFields {
  readonly listHasMore: boolean
  readonly listReads: ReadState
  readonly listReading: ListReading

  readonly session: ResearchSession | null
  /** The session that the composer belongs to, also while it loads; null for a new conversation. */
  readonly composerSessionId: string | null
  /** Identifies the composer's content. It stays the same when a draft's first message creates its session. */
  readonly composerId: string
  readonly sessionUnavailable: boolean
  readonly turns: readonly ConversationTurn[]
  readonly messages: readonly ConversationMessage[]
  readonly runs: Runs
  readonly entries: readonly ConversationEntry[]
  readonly queue: SessionQueue
  readonly inputs: readonly UserInputRequest[]
  readonly snapshots: readonly MessageSnapshot[]
  readonly failedSnapshots: readonly MessageSnapshot[]
  readonly uploadDrafts: readonly UploadDraft[]

  readonly loading: boolean
  readonly loadingOlder: boolean
  readonly loadingLatest: boolean
  readonly hasOlder: boolean
  readonly hasNewer: boolean
  readonly busyAction: BusyAction | ''
  readonly stopping: boolean
  /** Why a running run's event stream failed. */
  readonly connectionError: string
  readonly busy: boolean
  readonly blocked: boolean
  readonly needsInputAnswer: boolean
  readonly contextBlocked: boolean
  readonly contextWorking: boolean
  readonly feedback: ReadonlyMap<string, Rating>
  readonly operationProgress: SessionOperationProgress | null
  readonly operationBusy: boolean
}

export type BusyAction =
  'send' | 'stop' | 'queue' | 'resend' | 'retry' | 'answer' | 'cancel-input' | SessionOperationKind

export type SessionOperationKind = 'clone' | 'fork'

/** A copy or branch of a session, from its request to the opening of the new session. */
export interface SessionOperationProgress {
  sourceSessionId: string
  /** Absent until the service has accepted it. */
  runId?: string
  kind: SessionOperationKind
  state: 'starting' | 'running' | 'unavailable' | 'failed' | 'cancelled'
  error?: string
}

interface Operations {
  loadSessions(more?: boolean): Promise<void>
  /** Reads the list again when the user returns: conversations may have changed on another computer. */
  refreshSessions(): Promise<void>
  /** Rejects on failure, as does `removeSession`. */
  updateSession(sessionId: string, patch: { title?: string; pinned?: boolean }): Promise<void>
  removeSession(sessionId: string): Promise<void>

  open(sessionId: string): Promise<void>
  /** Another new conversation whose text, files or first message are unsent. */
  otherUnsentDraft(): string | undefined
  /** Without an id it goes on with an unsent draft, or starts a new one when there is none. */
  newSession(draftId?: string): Promise<void>
  /** Restores the composer content of the current session or draft. */
  restoreDraft(): Promise<void>
  /** `full` also reloads the turns. */
  refresh(full?: boolean, reportErrors?: boolean): Promise<void>
  loadOlder(): Promise<void>
  /** `isWanted` is asked again when the latest turns have come. Returns whether they are shown now. */
  jumpLatest(isWanted?: () => boolean): Promise<boolean>
  /** Loads the next steps of the run's logical turn. */
  loadProcess(run: ConversationRun): Promise<void>
  dismissConnectionError(): void

  /** State for a later mount to resume from; null when there is nothing consistent to keep. */
  captureResume(): ConversationResumeState | null
  restoreResume(state: ConversationResumeState): boolean
  /** Reconnects after `restoreResume`. */
  resume(): Promise<void>
  /** Resets all state after a sign-out or a change of user. */
  clear(): void

  /** Sends the composer's draft, a retried snapshot, or the text in the options. */
  submit(mode?: DeliveryMode, snapshot?: MessageSnapshot | null, options?: SubmitOptions): Promise<void>
  submitRepair(request: RepairRequest): Promise<void>
  /** True when the stop was accepted. */
  stop(): Promise<boolean>
  cancelQueued(messageId: string): Promise<boolean | undefined>
  steerQueued(messageId: string): Promise<boolean | undefined>
  resumeQueue(): Promise<boolean | undefined>
  /** True when the queued message was moved back to the composer. */
  editQueued(message: QueuedMessage): Promise<boolean>
  /** Sends an earlier user message again: with a new text, or as a retry of its failed run. */
  edit(message: ConversationMessage, text: string, failed?: ConversationRun): Promise<boolean>
  /** The new text of a message that could not be sent again. */
  unsentEdit(message: ConversationMessage): string | undefined
  dismissSnapshot(snapshot: MessageSnapshot): void
  /** True when the snapshot's text is back in the composer. */
  restoreSnapshot(snapshot: MessageSnapshot): Promise<boolean>
  /** Text whose place has gone goes to the composer or, if that is in use, to the unsent messages. */
  keepText(text: string, reason: string): void
  /** Takes the place of what the same composer stored before. */
  persistUploads(scope: UploadScope, uploads: readonly UploadDraft[], before: readonly UploadDraft[]): void
  /** Rejects only when a compaction threshold could not be saved. */
  setConfig(patch: Partial<UserConfig>): Promise<void>

  /** The question card creates the request id and reuses it when the same answers are retried. */
  answer(request: UserInputRequest, answers: Record<string, UserInputAnswer>, requestId: string): Promise<void>
  cancelInput(request: UserInputRequest): Promise<void>
  contextAction(kind: 'ensure' | 'restore'): Promise<SessionContext | null>
  recoverContext(): Promise<SessionContext | null>
  /**
   * Copies a session, or branches it after a turn. True when accepted, false when it failed, undefined when no request
   * was sent. `draft` prefills the new session's composer, and replaces the command in this one.
   */
  operation(
    kind: SessionOperationKind,
    turnId?: string,
    sourceSessionId?: string,
    draft?: string,
  ): Promise<boolean | undefined>
  sendFeedback(runId: string, rating: Rating): Promise<void>
}

export interface SubmitOptions {
  /** Sent instead of the composer's draft. */
  text?: string
  /** The composer keeps its draft and uploads. */
  preserveDraft?: boolean
  sendConfig?: { model_id: string; thinking_level?: string | null }
  /** Checked before sending; false cancels silently. */
  canSubmit?(): boolean
  researchRepair?: boolean
}

/** A result page's request for the agent to fix a failed run. */
export interface RepairRequest {
  text: string
  /** Identifies the run that the text refers to. */
  referenceKey: string
  /** The landing view is leaving. */
  isTransitioning(): boolean
  /** True when the conversation is shown and the guard still holds. */
  navigate(guard: () => boolean): Promise<boolean>
  isOnChat(): boolean
}

export interface UploadScope {
  userId: string | number
  sessionId: string | null
  draftId: string | null
}

type ResumedField =
  | ('sessions' | 'listHasMore' | 'search' | 'session' | 'composerSessionId' | 'draftId')
  | ('turns' | 'messages' | 'runs' | 'queue' | 'context' | 'inputs' | 'feedback')

/** How much of the list the reader has opened by scrolling. What begins meanwhile adds no page. */
export interface OpenedPages {
  search: string
  count: number
}

/** Kept in memory between two mounts of the page, never persisted. */
export interface ConversationResumeState extends Pick<ConversationSession, ResumedField> {
  ownerId: string
  listCursor: string | null
  listPages: OpenedPages
  userInputBlocked: boolean
  history: TurnWindowState
  operation: SessionOperationProgress | null
}

export type { MessageSnapshot, UploadDraft }
