import { computed, reactive, shallowReactive } from 'vue'
import { randomUuid } from '@/renderer/research/foundation/random-uuid'
import type { ModelInfo, UserConfig } from '@/renderer/research/foundation/records/user'
import type { ComposerPlace, MessageSnapshot, UploadDraft } from '../drafts/composer-draft'
import { changeComposer, composerAt } from '../drafts/composer-store'
import type {
  ConversationMessage,
  ConversationTurn,
  Rating,
  ResearchSession,
  SessionContext,
  SessionQueue,
  UserInputRequest,
} from '@/renderer/research/foundation/records/sessions'
import { buildConversationEntries, type Runs } from '../runs/logical-turns'
import {
  isRunActive,
  isTerminalRunStatus,
  type ConversationRun,
} from '@/renderer/research/foundation/records/conversation-run'
import type { BusyAction, OpenedPages, SessionOperationProgress } from './contract'
import { isOpenInput } from './input-rules'
import { isQueued } from './messages/read-back'

/** The controller's state. Values are immutable, so that every change is observed. */
export interface SessionState extends ComposerView {
  sessions: readonly ResearchSession[]
  listCursor: string | null
  listPages: OpenedPages
  listHasMore: boolean
  search: string

  session: ResearchSession | null
  composerSessionId: string | null
  draftId: string
  composerId: string
  turns: readonly ConversationTurn[]
  /** How many logical turns had ended when these were read. The session's own activity may be newer. */
  endedTurns: number
  messages: readonly ConversationMessage[]
  runs: Runs
  queue: SessionQueue
  context: SessionContext | null
  inputs: readonly UserInputRequest[]
  /** The session is blocked until the user answers. */
  isHeldForInput: boolean
  feedback: ReadonlyMap<string, Rating>

  models: readonly ModelInfo[]
  config: UserConfig

  loading: boolean
  loadingOlder: boolean
  loadingLatest: boolean
  hasOlder: boolean
  hasNewer: boolean
  error: string
  /** A requested stop; the run id is set once the service has accepted it. */
  stopRequest: { runId: string | null } | null
  connectionFailure: { runId: string; message: string } | null
  contextWorking: boolean
  operationProgress: SessionOperationProgress | null
}

/** What the composer holds. Another conversation brings its own. */
interface ComposerView {
  draft: string
  snapshots: readonly MessageSnapshot[]
  uploadDrafts: readonly UploadDraft[]
}

/** Per-conversation state. */
export const emptyConversation = () =>
  ({
    session: null,
    turns: [],
    endedTurns: 0,
    messages: [],
    runs: new Map(),
    queue: { messages: [], paused: false, active_run_id: null },
    context: null,
    inputs: [],
    isHeldForInput: false,
    feedback: new Map(),
    loadingOlder: false,
    loadingLatest: false,
    hasOlder: false,
    hasNewer: false,
    error: '',
  }) satisfies Partial<SessionState>

export const emptyState = (): Omit<SessionState, keyof ComposerView> => ({
  ...emptyConversation(),
  sessions: [],
  listCursor: null,
  listPages: { search: '', count: 1 },
  listHasMore: false,
  search: '',
  composerSessionId: null,
  draftId: randomUuid(),
  composerId: '',
  models: [],
  config: { model_id: '' },
  loading: false,
  stopRequest: null,
  connectionFailure: null,
  contextWorking: false,
  operationProgress: null,
})

export const createState = (place: () => ComposerPlace | null): SessionState =>
  shallowReactive({
    ...emptyState(),
    get draft() {
      return composerAt(place()).draft
    },
    set draft(draft) {
      changeComposer(place(), () => ({ draft }))
    },
    get snapshots() {
      return composerAt(place()).snapshots
    },
    set snapshots(snapshots) {
      changeComposer(place(), () => ({ snapshots }))
    },
    get uploadDrafts() {
      return composerAt(place()).workspace_uploads
    },
    set uploadDrafts(uploads) {
      changeComposer(place(), () => ({ workspace_uploads: uploads }))
    },
  })

const BLOCKING_CONTEXTS = ['recovering', 'recovery_required', 'unavailable']

/** A session copy or branch is followed separately and does not block the page. */
export const isSessionOperation = (run: Pick<ConversationRun, 'session_operation'> | undefined): boolean =>
  Boolean(run?.session_operation)

export const isRunning = (run: ConversationRun | undefined): boolean =>
  run !== undefined && !isTerminalRunStatus(run.status)

/** A run whose event stream the page is following. */
export function isWatched({ session, queue, runs }: SessionState, runId: string): boolean {
  const run = runs.get(runId)
  const activeId = session?.active_run_id || queue.active_run_id
  if (!session || !run || !isRunning(run) || isSessionOperation(run)) return false
  return activeId ? activeId === runId : isRunActive(run)
}

/**
 * What each session or draft is busy with. It belongs to the conversation, whose page may be left and opened again while
 * the request runs.
 */
export const busyActions = shallowReactive(new Map<string, { name: BusyAction }>())

export type DerivedState = ReturnType<typeof deriveState>

export function deriveState(state: SessionState) {
  const openInputs = computed(() => state.inputs.filter(isOpenInput))
  const blocked = computed(() => state.isHeldForInput || openInputs.value.length > 0)
  return reactive({
    sessionUnavailable: computed(() => state.composerSessionId !== null && state.session === null),
    entries: computed(() => buildConversationEntries(state.messages, state.runs)),
    failedSnapshots: computed(() => state.snapshots.filter((snapshot) => isUnsent(snapshot, state))),
    blocked,
    busyAction: computed(() => busyActionOf(state)),
    busy: computed(() => blocked.value || hasRunAtWork(state)),
    needsInputAnswer: computed(
      () =>
        state.inputs.some(({ status }) => status === 'pending') ||
        (state.isHeldForInput && openInputs.value.length === 0),
    ),
    contextBlocked: computed(() => BLOCKING_CONTEXTS.includes(state.context?.state ?? '')),
    stopping: computed(() => isStopping(state)),
    connectionError: computed(() => {
      const failure = state.connectionFailure
      return failure && isWatched(state, failure.runId) ? failure.message : ''
    }),
    operationBusy: computed(() => {
      const progress = state.operationProgress
      return isOperationOpen(progress) && progress?.sourceSessionId === state.composerSessionId
    }),
  })
}

/** The response to a message that the conversation holds already is not awaited. */
function busyActionOf({ composerSessionId, draftId, snapshots }: SessionState): BusyAction | '' {
  const name = busyActions.get(composerSessionId ?? draftId)?.name ?? ''
  return name === 'send' && !snapshots.some(({ status }) => status === 'sending') ? '' : name
}

const isUnsent = (snapshot: MessageSnapshot, state: SessionState): boolean =>
  !['waiting', 'sending', 'accepted'].includes(snapshot.status) && !isQueued(snapshot, state)

function hasRunAtWork({ session, runs }: SessionState): boolean {
  if (session?.active_run_id && !isSessionOperation(runs.get(session.active_run_id))) return true
  for (const run of runs.values()) {
    if (isRunActive(run) && !isSessionOperation(run)) return true
  }
  return false
}

function isStopping({ stopRequest, session, runs }: SessionState): boolean {
  if (!stopRequest?.runId) return stopRequest !== null
  const run = runs.get(stopRequest.runId)
  return stopRequest.runId === session?.active_run_id && (run === undefined || isRunning(run))
}

/** A new command ends what the conversation says of earlier ones that failed. */
export function forgetFailures(state: SessionState): void {
  state.error = ''
  const progress = state.operationProgress
  if (progress?.sourceSessionId === state.composerSessionId && !isOperationOpen(progress))
    state.operationProgress = null
}

/** It may still be running, so no other operation can start until its outcome is known. */
export const isOperationOpen = (progress: SessionOperationProgress | null): boolean =>
  progress !== null && ['starting', 'running', 'unavailable'].includes(progress.state)
