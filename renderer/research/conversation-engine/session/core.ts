import { ApiError } from '@/renderer/research/foundation/errors/api-error'
import { sessionErrorMessage } from '@/renderer/research/foundation/errors/session-errors'
import { userErrorText } from '@/renderer/research/foundation/errors/user-text'
import type { RunSource } from '@/renderer/research/foundation/records/conversation-run'
import { readToken } from '@/renderer/research/foundation/requests/core'
import type { MessageSnapshot } from '../drafts/composer-draft'
import type { Rating, ResearchSession, TurnPage } from '@/renderer/research/foundation/records/sessions'
import type { BusyAction, ConversationPage, Operations, SessionOperationKind } from './contract'
import { createState, deriveState, type DerivedState, type SessionState } from './state'
import { TurnHistoryWindow } from './history/turn-window'
import { sentence } from '../sentences'

type Snapshots = readonly MessageSnapshot[]

/** Where a message was written: in a session, or in the draft of a new conversation. */
export interface ComposerPlace {
  userId: string
  sessionId: string | null
  draftId: string | null
}

/** What the parts of the controller do for each other, besides the operations of the page. */
export interface InternalOperations {
  /** True when the action succeeded; false when it failed or another one was running. */
  runBusyAction(name: BusyAction, action: () => Promise<unknown>, options?: BusyOptions): Promise<boolean>
  /** Takes over the busy state; the result gives it back, unless somebody else has it by then. */
  takeBusyAction(name: BusyAction): () => void
  postSessionSummaries(): void
  storeComposer(): void
  showStoredDraft(): void
  linkedSession(): string | undefined
  composerPlace(): ComposerPlace | null
  changeSnapshots(place: ComposerPlace, change: (snapshots: Snapshots) => Snapshots): void
  /** Counts every change of the composer's text. */
  draftEdits(): number
  deliver(snapshot: MessageSnapshot, delivery: Delivery): Promise<void>
  resumeOperation(): Promise<void>
  operationRequestIds(): [string, string][]
  restoreOperationRequestIds(ids: Iterable<readonly [string, string]>): void
  withPendingRatings(ratings: Map<string, Rating>): Map<string, Rating>
  applyTurnPage(page: TurnPage, options?: TurnPageOptions): void
  scheduleRefresh(): void
  /** A refresh under way is dropped: what it asked for is about to change. */
  dropRefresh(): void
  /** Inputs changed here: a refresh that began earlier leaves them alone. */
  countInputEvent(): void
  inputEvents(): number
  /** The next refresh reads the turns too. */
  requireReload(): void
  acknowledgeRead(): void
  openRunStream(runId: string): void
  closeRunStreams(isOver: (runId: string) => boolean): void
  /** Follows a run that the service reports as active, in the way that suits it. */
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
  /** The sender deals with a refused login itself. */
  throwsUnauthorized?: boolean
}

export interface TurnPageOptions {
  isOlder?: boolean
  /** The page takes the place of whatever section is shown. */
  forceLatest?: boolean
  /** The active run, where the session does not name it yet. */
  activeRunId?: string
}

export interface BusyOptions {
  /** How the session is read again afterwards. */
  full?: boolean
  rethrow?: boolean
}

export interface WatchedOperation {
  runId: string
  sourceSessionId: string
  kind: SessionOperationKind
  targetSessionId?: string
  /** Tells whether the page still is where the operation began. */
  isHere: () => boolean
  after?: number
  routeKey?: string
}

/** State and life of one controller, shared by its parts. */
export class SessionCore {
  readonly state: SessionState = createState()
  readonly derived: DerivedState = deriveState(this.state)
  readonly turnWindow = new TurnHistoryWindow(100)
  /** Filled once all parts exist. */
  operations!: Operations & InternalOperations

  private generation = 0
  private accountEpoch = 0
  private token = readToken()
  private isDisposed = false
  private readonly resetters: (() => void)[] = []
  private readonly clearers: (() => void)[] = []

  constructor(readonly page: ConversationPage) {}

  get userId(): string | null {
    const id = this.page.user.value?.id
    return id === undefined || id === null || id === '' ? null : String(id)
  }

  /** A part forgets here what it knows of the conversation that is left. */
  onReset(forget: () => void): void {
    this.resetters.push(forget)
  }

  /** And here what it knows of the account. */
  onClear(forget: () => void): void {
    this.clearers.push(forget)
  }

  /** Another conversation begins: every answer for the one before is late from now on. */
  reset(): void {
    this.generation++
    for (const forget of this.resetters) forget()
  }

  forgetAccount(): void {
    this.accountEpoch++
    this.token = readToken()
    for (const forget of this.clearers) forget()
  }

  dispose(): void {
    this.isDisposed = true
    this.reset()
  }

  /** Asked after every wait: does the answer still belong to what is shown? */
  capture(): () => boolean {
    const { generation } = this
    return () => !this.isDisposed && generation === this.generation && readToken() === this.token
  }

  /** The same, and the open session is still this one. */
  captureSession(): () => boolean {
    const isCurrent = this.capture()
    const id = this.state.session?.id
    return () => isCurrent() && this.state.session?.id === id
  }

  /** For work that goes on when the page moves to another conversation, but not to another user. */
  captureAccount(): () => boolean {
    const { accountEpoch, userId } = this
    return () => !this.isDisposed && accountEpoch === this.accountEpoch && userId === this.userId
  }

  /** Another number for each login. */
  get account(): number {
    return this.accountEpoch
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
  return userErrorText(error, sentence('notCompleted'))
}

/** The session as the service tells it, with the activity that is known to be newer. */
export function withNewerActivity(session: ResearchSession, held: ResearchSession | null | undefined): ResearchSession {
  const isHeldNewer = (held?.activity?.revision ?? 0) > (session.activity?.revision ?? 0)
  return held?.id === session.id && isHeldNewer ? { ...session, activity: held.activity } : session
}
