/*
 * Builds the client for conversations: listing, starting and changing sessions, sending messages,
 * answering questions, and following context and costs. Ids are put into escaped paths, requests
 * go through sessionsRequest, and many replies then pass through readers that shape them for the
 * page. Snapshots and turns get a second pass that drops entries without an id and fills in null
 * texts. Renaming, pinning and deleting are confirmed by reading the snapshot again. The groups
 * are merged into one flat object with configurationApi, so a name used twice would be taken from
 * the later group.
 */
import { isRecord } from '@/renderer/utils/values'
import type { SessionCosts } from '../records/costs'
import type { SessionResources } from '../records/resources'
import type {
  AnsweredUserInput,
  ConversationTurn,
  DeliveryMode,
  SessionActivity,
  SessionListPage,
  SessionSnapshot,
  Submission,
  TurnPage,
  TurnProcessPage,
  UserInputRequest,
} from '../records/sessions'
import { invalidResponseError } from '../requests/core'
import { sessionsRequest } from '../requests/request-variants'
import { configurationApi } from './configuration-api'
import { confirmWrite, holds, isGone } from './confirm-write'
import { DELETE, patch, path, post, put, query } from './endpoint-helpers'
import { anyRecord } from './readers/reader'
import {
  readBill,
  readContext,
  readContextJob,
  readQueuedMessage,
  readResource,
  readResourceTask,
  readSegment,
  readSession,
  readSnapshot,
  readStarted,
  readTurn,
  readUserInput,
} from './readers/sessions'
import { expectLists, expectRecord, recordList } from './responses'

interface MessageOptions {
  model_id?: string
  thinking_level?: string
  workspace_references?: readonly object[]
  asset_references?: readonly { kind: string; id: string }[]
}

/** A message's options as a request body; empty ones are omitted. */
function messageOptionsBody(options: MessageOptions = {}) {
  // model_id is passed on as given and disappears from the JSON only when undefined. An empty
  // thinking_level or reference list adds no key at all. Asset references are cut down to kind and
  // id, so further fields on the caller's objects are not sent.
  const { model_id, thinking_level, workspace_references = [], asset_references = [] } = options
  return {
    model_id,
    ...(thinking_level && { thinking_level }),
    ...(workspace_references.length > 0 && { workspace_references }),
    ...(asset_references.length > 0 && { asset_references: asset_references.map(({ kind, id }) => ({ kind, id })) }),
  }
}

/**
 * Both fields go into the request body unchanged, so the caller must know the current revision
 * before asking for a change.
 */
interface ContextChange {
  request_id: string
  expected_revision: number
}

/**
 * The loose comparison rejects null and undefined but accepts 0 and an empty string.
 */
const hasId = ({ id }: { id?: string }) => id != null

/** The conversation page renders these parts directly, so a null among them must not reach it. */
function checkSnapshot(snapshot: SessionSnapshot): SessionSnapshot {
  const { session, queue, user_inputs: inputs } = snapshot
  // A snapshot without a session cannot be shown, so it counts as an invalid response. The queue
  // and the questions may be absent and are filled in below.
  if (!isRecord(session)) throw invalidResponseError()
  // Queued messages are cancelled and steered by id, so one without an id could not be acted on
  // and is dropped.
  const queued = recordList(queue?.messages, readQueuedMessage).filter(hasId)
  // The result has a queue and user_inputs even if the reply had neither: messages and requests
  // are then empty and blocked is false. Requests without questions are left out, as there is
  // nothing to answer.
  return {
    ...snapshot,
    queue: { ...queue, messages: queued.map((message) => ({ ...message, text: message.text ?? '' })) },
    user_inputs: {
      blocked: Boolean(inputs?.blocked),
      requests: recordList(inputs?.requests, readUserInput).filter(({ questions }) => questions),
    },
  }
}

/**
 * Shared by the public snapshot call and by the checks after update and remove, so all of them see
 * the same normalized session.
 */
const readSnapshotOf = (sessionId: string, signal?: AbortSignal) =>
  expectRecord(sessionsRequest(path`/sessions/${sessionId}`, { signal }), readSnapshot).then(checkSnapshot)

const sessions = {
  sessions: (cursor?: string | null, search?: string, signal?: AbortSignal) =>
    expectLists<SessionListPage>(
      sessionsRequest(`/sessions${query({ limit: 30, cursor, q: search?.trim() })}`, { signal }),
      { sessions: readSession, pinned_sessions: readSession },
    ),
  sessionActivity: (sessionIds: string[], signal?: AbortSignal) =>
    expectLists<{ sessions: { id: string; activity: SessionActivity }[] }>(
      sessionsRequest('/sessions/activity', {
        ...post({ session_ids: sessionIds }),
        signal,
      }),
      { sessions: anyRecord },
    ),
  acknowledgeSessionActivity: (sessionId: string, completionSeq: number, signal?: AbortSignal) =>
    expectRecord<{ activity: SessionActivity }>(
      sessionsRequest(path`/sessions/${sessionId}/read`, {
        ...post({ completion_seq: completionSeq }),
        signal,
      }),
    ),
  // No session id is needed, as the session is created by this call. The request id comes from the
  // caller, and nothing here looks up the outcome if the reply is lost, unlike update and remove.
  start: (text: string, requestId: string, options?: MessageOptions, deliveryMode: DeliveryMode = 'queue') =>
    expectRecord(
      sessionsRequest(
        '/sessions/start',
        post({ text, request_id: requestId, delivery_mode: deliveryMode, ...messageOptionsBody(options) }),
      ),
      readStarted,
    ),
  snapshot: readSnapshotOf,
  sessionResources: (sessionId: string, signal?: AbortSignal) =>
    expectLists<SessionResources>(sessionsRequest(path`/sessions/${sessionId}/resources`, { signal }), {
      resources: readResource,
      tasks: readResourceTask,
    }),
  // The second argument reads the session afresh and holds it against the requested changes, so a
  // lost reply need not mean a failed rename or pin.
  update: (sessionId: string, changes: { title?: string; pinned?: boolean }) =>
    confirmWrite(sessionsRequest<unknown>(path`/sessions/${sessionId}`, patch(changes)), async () =>
      holds((await readSnapshotOf(sessionId)).session, changes),
    ),
  /** Succeeds also when the session is gone already. */
  remove: (sessionId: string) => {
    // Used for both the DELETE and the look-up: an error saying the session is gone becomes true,
    // and any other error is thrown again.
    const ifGone = (error: unknown) => {
      if (isGone(error)) return true
      throw error
    }
    // Caught before confirmWrite sees it, so deleting a session that is already gone succeeds
    // without a second request.
    const request = sessionsRequest<unknown>(path`/sessions/${sessionId}`, DELETE).catch(ifGone)
    // A snapshot that can still be read gives undefined, meaning the session was not removed. Only
    // a gone error gives true; other read errors are thrown again by ifGone.
    return confirmWrite(request, () => readSnapshotOf(sessionId).then(() => undefined, ifGone))
  },
}

/**
 * The default lists apply when the field is undefined. Messages and runs without an id are
 * dropped, and null content becomes an empty string, so the text can be rendered directly.
 */
const checkTurn = ({ messages = [], runs = [], ...turn }: ConversationTurn): ConversationTurn => ({
  ...turn,
  messages: messages.filter(hasId).map((message) => ({ ...message, content: message.content ?? '' })),
  runs: runs.filter(hasId),
})

/**
 * Fixes the action first and returns the actual call, so resend and retry share one signature.
 * messageAction('retry') posts to the message's path ending in /retry. Unlike send, the body has
 * no delivery_mode.
 */
const messageAction =
  (action: 'resend' | 'retry') =>
  (sessionId: string, messageId: string, text: string, requestId: string, options?: MessageOptions) =>
    sessionsRequest<Submission>(
      path`/sessions/${sessionId}/messages/${messageId}/${action}`,
      post({ text, request_id: requestId, ...messageOptionsBody(options) }),
    )

const messages = {
  turns: async (
    sessionId: string,
    { before, around, limit }: { before?: string | null; around?: string | null; limit?: number } = {},
    signal?: AbortSignal,
  ): Promise<TurnPage> => {
    // The method is async, so this arrives as a rejected promise before any request is made. Null
    // and empty cursors count as not given.
    if (before && around) throw new Error('before and around cursors are mutually exclusive')
    // The `||` also replaces a limit of 0 with 20, which a default parameter would not do.
    const page = query({ before, around, limit: limit || 20 })
    // The query is appended outside the template because `path` escapes what is inserted; inside
    // it, the question mark would become %3F.
    const request = sessionsRequest(path`/sessions/${sessionId}/turns` + page, { signal })
    const body = await expectLists<TurnPage>(request, { turns: readTurn })
    return { ...body, turns: body.turns.filter(hasId).map(checkTurn) }
  },
  // path_revision has no default, so the options object is required here, unlike in turns. The
  // limit falls back to 100 segments.
  turnProcess: (
    sessionId: string,
    turnId: string,
    { path_revision, limit = 100, cursor }: { path_revision: number | string; limit?: number; cursor?: string | null },
    signal?: AbortSignal,
  ) =>
    expectLists<TurnProcessPage>(
      sessionsRequest(path`/sessions/${sessionId}/turns/${turnId}/process` + query({ path_revision, limit, cursor }), {
        signal,
      }),
      { segments: readSegment },
    ),
  // Messages are queued unless another delivery mode is given. The mode comes after the options,
  // so passing one means passing options as well, even if undefined.
  send: (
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
  // A null rating is sent as null in the JSON body and not left out, so it differs from sending no
  // rating.
  feedback: (sessionId: string, rating: { run_id: string; rating: 'up' | 'down' | null }) =>
    sessionsRequest<unknown>(path`/sessions/${sessionId}/feedback`, put(rating)),
  // through_turn_id is optional and drops out of the JSON when undefined; the same endpoint serves
  // both clone and fork, told apart by action.
  sessionOperation: (
    sessionId: string,
    operation: { action: 'clone' | 'fork'; request_id: string; through_turn_id?: string },
  ) => sessionsRequest<Submission>(path`/sessions/${sessionId}/operations`, post(operation)),
}

const inputsAndRuns = {
  // Returns the reply without the clean-up that checkSnapshot gives to the same kind of data, so
  // the declared type is not enforced here.
  userInputs: (sessionId: string, signal?: AbortSignal) =>
    sessionsRequest<{ requests: UserInputRequest[]; blocked: boolean }>(path`/sessions/${sessionId}/user-inputs`, {
      signal,
    }),
  // The answer carries the version of the question and a request id, both chosen by the caller.
  // The signal is added after the spread so that the method and body from post are kept.
  answerUserInput: (
    sessionId: string,
    inputId: string,
    answer: { version: number; request_id: string; answers: unknown },
    signal?: AbortSignal,
  ) =>
    sessionsRequest<AnsweredUserInput>(path`/sessions/${sessionId}/user-inputs/${inputId}/answer`, {
      ...post(answer),
      signal,
    }),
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
  sessionContext: (sessionId: string, signal?: AbortSignal) =>
    expectRecord(sessionsRequest(path`/sessions/${sessionId}/context`, { signal }), readContext),
  // Replies with a job and not with the finished context. Its progress can be read through
  // sessionContextJob, and the context itself through sessionContext.
  ensureSessionContext: (sessionId: string, change: ContextChange, signal?: AbortSignal) =>
    expectRecord(
      sessionsRequest(path`/sessions/${sessionId}/context/ensure`, { ...post(change), signal }),
      readContextJob,
    ),
  // Takes the same body and gives the same kind of job as ensureSessionContext; only the path
  // differs.
  restoreSessionContext: (sessionId: string, change: ContextChange, signal?: AbortSignal) =>
    expectRecord(
      sessionsRequest(path`/sessions/${sessionId}/context/restore`, { ...post(change), signal }),
      readContextJob,
    ),
  // Jobs are addressed by their own id, outside the session's path, so the caller must keep the
  // job id but needs no session id.
  sessionContextJob: (jobId: string, signal?: AbortSignal) =>
    expectRecord(sessionsRequest(path`/session-context-jobs/${jobId}`, { signal }), readContextJob),
  sessionCosts: (sessionId: string, signal?: AbortSignal) =>
    expectLists<SessionCosts>(sessionsRequest(path`/sessions/${sessionId}/costs`, { signal }), { runs: readBill }),
}

/** The account, its conversations and their runs. */
export const sessionsApi = { ...configurationApi, ...sessions, ...messages, ...inputsAndRuns, ...contextAndCosts }
