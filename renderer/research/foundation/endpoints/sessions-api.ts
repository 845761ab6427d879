import { sessionsRequest } from '../requests/request-variants'
import { DELETE, patch, path, post, put, query } from './endpoint-helpers'

export type DeliveryMode = 'queue' | 'steer'

export interface MessageOptions {
  model_id?: string
  thinking_level?: string
  workspace_references?: readonly object[]
  asset_references?: readonly { kind: string; id: string }[]
}

/** The configuration of a message as the service takes it: empty parts are not sent. */
export function messageOptionsBody(options: MessageOptions = {}) {
  const { model_id, thinking_level, workspace_references = [], asset_references = [] } = options
  return {
    model_id,
    ...(thinking_level && { thinking_level }),
    ...(workspace_references.length > 0 && { workspace_references }),
    ...(asset_references.length > 0 && { asset_references: asset_references.map(({ kind, id }) => ({ kind, id })) }),
  }
}

export interface CompactionSettings {
  threshold_percent: number
  uses_default: boolean
  default_threshold_percent: number
}

export interface UserConfig {
  model_id: string
  thinking_level?: string | null
  locale?: string | null
  compaction?: CompactionSettings
}

export interface ContextChange {
  request_id: string
  expected_revision: number
}

const configuration = {
  capabilities: (signal?: AbortSignal) => sessionsRequest<unknown>('/capabilities', { signal }),
  homepageCards: <Card = unknown>(locale: string, signal?: AbortSignal) =>
    sessionsRequest<{ cards: Card[] }>(`/homepage-cards${query({ locale })}`, { signal }),
  /** A refused login raises no sign-out event here: the caller settles it. */
  me: <User extends { id: string | number } = { id: string; username?: string }>(signal?: AbortSignal) =>
    sessionsRequest<{ user: User }>('/auth/me', { signal }),
  models: <Model extends { id: string } = { id: string }>(signal?: AbortSignal) =>
    sessionsRequest<{ models: Model[]; default_model_id: string }>('/models', { signal }),
  userConfig: (signal?: AbortSignal) => sessionsRequest<UserConfig>('/user/config', { signal }),
  updateUserConfig: (config: { model_id: string; thinking_level?: string }) =>
    sessionsRequest<unknown>('/user/config', put(config)),
  updateUserLocale: (locale: string, signal?: AbortSignal) =>
    sessionsRequest<{ locale: string }>('/user/config/locale', { ...put({ locale }), signal }),
  /** Null goes back to the service's own threshold. */
  updateCompaction: (thresholdPercent: number | null) =>
    sessionsRequest<CompactionSettings>('/user/config/compaction', put({ threshold_percent: thresholdPercent })),
}

const sessions = {
  sessions: <Page = unknown>(cursor?: string | null, search?: string, signal?: AbortSignal) =>
    sessionsRequest<Page>(`/sessions${query({ limit: 30, cursor, q: search?.trim() })}`, { signal }),
  sessionActivity: <Activity = unknown>(sessionIds: string[], signal?: AbortSignal) =>
    sessionsRequest<{ sessions: { id: string; activity: Activity }[] }>('/sessions/activity', {
      ...post({ session_ids: sessionIds }),
      signal,
    }),
  acknowledgeSessionActivity: <Activity = unknown>(sessionId: string, completionSeq: number, signal?: AbortSignal) =>
    sessionsRequest<{ activity: Activity }>(path`/sessions/${sessionId}/read`, {
      ...post({ completion_seq: completionSeq }),
      signal,
    }),
  start: <Started = unknown>(
    text: string,
    requestId: string,
    options?: MessageOptions,
    deliveryMode: DeliveryMode = 'queue',
  ) =>
    sessionsRequest<Started>(
      '/sessions/start',
      post({ text, request_id: requestId, delivery_mode: deliveryMode, ...messageOptionsBody(options) }),
    ),
  snapshot: <Snapshot = unknown>(sessionId: string, signal?: AbortSignal) =>
    sessionsRequest<Snapshot>(path`/sessions/${sessionId}`, { signal }),
  sessionResources: <Resources = unknown>(sessionId: string, signal?: AbortSignal) =>
    sessionsRequest<Resources>(path`/sessions/${sessionId}/resources`, { signal }),
  update: (sessionId: string, changes: { title?: string; pinned?: boolean }) =>
    sessionsRequest<unknown>(path`/sessions/${sessionId}`, patch(changes)),
  remove: (sessionId: string) => sessionsRequest<unknown>(path`/sessions/${sessionId}`, DELETE),
}

const messageAction =
  (action: 'resend' | 'retry') =>
  <Submission = { run_id?: string; target_session_id?: string }>(
    sessionId: string,
    messageId: string,
    text: string,
    requestId: string,
    options?: MessageOptions,
  ) =>
    sessionsRequest<Submission>(
      path`/sessions/${sessionId}/messages/${messageId}/${action}`,
      post({ text, request_id: requestId, ...messageOptionsBody(options) }),
    )

const messages = {
  turns: async <Page = unknown>(
    sessionId: string,
    { before, around, limit }: { before?: string | null; around?: string | null; limit?: number } = {},
    signal?: AbortSignal,
  ) => {
    if (before && around) throw new Error('before and around cursors are mutually exclusive')
    const page = query({ before, around, limit: limit || 20 })
    return sessionsRequest<Page>(path`/sessions/${sessionId}/turns` + page, { signal })
  },
  turnProcess: <Process = unknown>(
    sessionId: string,
    turnId: string,
    { path_revision, limit = 100, cursor }: { path_revision: number | string; limit?: number; cursor?: string | null },
    signal?: AbortSignal,
  ) =>
    sessionsRequest<Process>(
      path`/sessions/${sessionId}/turns/${turnId}/process` + query({ path_revision, limit, cursor }),
      { signal },
    ),
  send: <Submission = { run_id?: string; command?: string }>(
    sessionId: string,
    text: string,
    requestId: string,
    options?: MessageOptions,
    deliveryMode: DeliveryMode = 'queue',
  ) =>
    sessionsRequest<Submission>(
      path`/sessions/${sessionId}/messages`,
      post({ text, request_id: requestId, delivery_mode: deliveryMode, ...messageOptionsBody(options) }),
    ),
  resend: messageAction('resend'),
  retry: messageAction('retry'),
  feedback: (sessionId: string, rating: { run_id: string; rating: 'up' | 'down' | null }) =>
    sessionsRequest<unknown>(path`/sessions/${sessionId}/feedback`, put(rating)),
  sessionOperation: <Started = { run_id?: string; target_session_id?: string; command?: string }>(
    sessionId: string,
    operation: { action: 'clone' | 'fork'; request_id: string; through_turn_id?: string },
  ) => sessionsRequest<Started>(path`/sessions/${sessionId}/operations`, post(operation)),
}

const inputsAndRuns = {
  userInputs: <Request = unknown>(sessionId: string, signal?: AbortSignal) =>
    sessionsRequest<{ requests: Request[]; blocked: boolean }>(path`/sessions/${sessionId}/user-inputs`, { signal }),
  answerUserInput: <Answered = unknown>(
    sessionId: string,
    inputId: string,
    answer: { version: number; request_id: string; answers: unknown },
    signal?: AbortSignal,
  ) =>
    sessionsRequest<Answered>(path`/sessions/${sessionId}/user-inputs/${inputId}/answer`, { ...post(answer), signal }),
  cancelQueued: (sessionId: string, queuedId: string) =>
    sessionsRequest<unknown>(path`/sessions/${sessionId}/queue/${queuedId}`, DELETE),
  steerQueued: (sessionId: string, queuedId: string) =>
    sessionsRequest<unknown>(path`/sessions/${sessionId}/queue/${queuedId}/steer`, post()),
  resumeQueue: (sessionId: string) => sessionsRequest<unknown>(path`/sessions/${sessionId}/queue/resume`, post()),
  /** Stops the active run or, with an input, withdraws that one question. */
  abort: (sessionId: string, input?: { user_input_id: string; version: number }) =>
    sessionsRequest<unknown>(path`/sessions/${sessionId}/abort`, post(input)),
}

const contextAndCosts = {
  sessionContext: <Context = unknown>(sessionId: string, signal?: AbortSignal) =>
    sessionsRequest<Context>(path`/sessions/${sessionId}/context`, { signal }),
  ensureSessionContext: <Job = unknown>(sessionId: string, change: ContextChange, signal?: AbortSignal) =>
    sessionsRequest<Job>(path`/sessions/${sessionId}/context/ensure`, { ...post(change), signal }),
  restoreSessionContext: <Job = unknown>(sessionId: string, change: ContextChange, signal?: AbortSignal) =>
    sessionsRequest<Job>(path`/sessions/${sessionId}/context/restore`, { ...post(change), signal }),
  sessionContextJob: <Job = unknown>(jobId: string, signal?: AbortSignal) =>
    sessionsRequest<Job>(path`/session-context-jobs/${jobId}`, { signal }),
  sessionCosts: <Costs = unknown>(sessionId: string, signal?: AbortSignal) =>
    sessionsRequest<Costs>(path`/sessions/${sessionId}/costs`, { signal }),
}

/** The account, its conversations and their runs. */
export const sessionsApi = { ...configuration, ...sessions, ...messages, ...inputsAndRuns, ...contextAndCosts }
