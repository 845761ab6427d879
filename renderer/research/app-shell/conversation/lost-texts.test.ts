/*
 * Checks what becomes of text the user was still writing when the conversation changed elsewhere.
 * Each test serves one state of the conversation, opens a page on it, begins an edit or an answer,
 * then serves a newer state and reads again. The text must end up in the composer or among the
 * unsent messages, or be dropped if it was sent already or says nothing new.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { effectScope } from 'vue'
import type { ConversationTurn, UserInputRequest } from '@/renderer/research/foundation/records/sessions'
import {
  openWindow,
  sessionOf,
  settle,
  snapshotOf,
  turnOf,
  type Service,
} from '@/renderer/research/conversation-engine/session/testing/helpers'
import { mountReady, unsent } from '@/renderer/research/conversation-engine/session/testing/messages'
import { useUserInputForm } from '@/renderer/research/conversation-view/questions/use-user-input-form'
import { useConversationPage } from './use-conversation-page'

let service: Service
beforeEach(async () => {
  ;({ service } = await openWindow())
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

/**
 * Both responses carry the same path revision, so the snapshot and its turns agree. Calling this
 * again alters what the next read receives, not what the page already shows.
 */
function serve(path_revision: string, turn: ConversationTurn, requests: UserInputRequest[] = []): void {
  service
    .on('GET /sessions/a', snapshotOf(sessionOf('a', { path_revision }), { user_inputs: { requests, blocked: false } }))
    .on('GET /sessions/a/turns', { path_revision, turns: [turn] })
}

/**
 * The message has a new id, so the one being edited is no longer found in the conversation, which
 * is what marks the edit as lost.
 */
const resentAs = (content: string): ConversationTurn =>
  turnOf(2, { messages: [{ id: 'other', role: 'user', content, run_id: 'r2' }] })

/**
 * The scope keeps the page's watchers alive outside a component, and stopping it afterwards ends
 * them. Reading also waits for things to settle, so that expectations see what the watchers did.
 */
async function openPage() {
  const { session } = await mountReady('a')
  const scope = effectScope()
  onTestFinished(() => scope.stop())
  const page = scope.run(() => useConversationPage({ conversation: session, userId: () => 'u1' }))!
  const read = async () => {
    await session.refresh(true)
    await settle()
  }
  return { session, page, scope, read }
}

test('an edit whose message was sent again elsewhere goes to the composer, or to the unsent messages', async () => {
  // An empty composer receives the text. One in use keeps its own draft, and the edit joins the
  // unsent messages as failed.
  for (const draft of ['', 'in use']) {
    serve('1', turnOf(1))
    const { session, page, read } = await openPage()
    session.draft = draft
    Object.assign(page, { editing: session.messages[0], editText: 'my change' })
    await read()
    // Reading an unchanged conversation must not end the edit.
    expect(page.editing).not.toBeNull()
    serve('2', resentAs('their change'))
    await read()
    expect({ editing: page.editing, draft: session.draft, unsent: unsent(session) }).toEqual({
      editing: null,
      draft: draft || 'my change',
      unsent: draft ? ['my change failed'] : [],
    })
  }
})

// Both texts are trimmed before they are judged: the first is empty, and the second equals the
// original "user 1". The edit is still closed, but no notice appears.
test.each(['', ' user 1 '])('an edit that holds nothing new is not kept: "%s"', async (editText) => {
  serve('1', turnOf(1))
  const { session, page, read } = await openPage()
  Object.assign(page, { editing: session.messages[0], editText })
  await read()
  serve('2', resentAs('their change'))
  await read()
  expect({ editing: page.editing, error: session.error }).toEqual({ editing: null, error: '' })
})

test('an edit that was sent although its response was lost is not kept', async () => {
  serve('1', turnOf(1))
  const { session, page, read } = await openPage()
  Object.assign(page, { editing: session.messages[0], editText: 'my change' })
  // The handler first makes the resent message part of the conversation and then fails the
  // request, as when the connection breaks after the server has acted. The next read finds a
  // message with the very text of the edit and takes it as sent.
  service.on('POST /sessions/a/messages/u1/resend', () => {
    serve('2', resentAs('my change'))
    return new TypeError('Failed to fetch')
  })
  await page.submitMessageEdit()
  await read()
  expect({ editing: page.editing, draft: session.draft, error: session.error }).toEqual({
    editing: null,
    draft: '',
    error: '',
  })
})

// The columns are the case, the answer the server ends up with and the draft expected. The user
// types the same text in both cases, so only an answer that differs from it leaves something to
// keep.
test.each([
  ['answered elsewhere', '近三年', '我想看五年'],
  ['answered here, although the response was lost', '我想看五年', ''],
])('an answer that is being written to a question %s', async (_, custom_text, draft) => {
  // The id comes from the answer, which gives the two cases different questions.
  const question: UserInputRequest = {
    id: custom_text,
    session_id: 'a',
    path_id: 'p',
    run_id: 'r1',
    version: 1,
    status: 'pending',
    questions: [{ id: 'x', header: '', question: '', multi_select: false, options: [] }],
  }
  serve('1', turnOf(1), [question])
  const { session, scope, read } = await openPage()
  const options = { request: () => question, isParentBusy: () => false, onSubmit: async () => {} }
  scope.run(() => useUserInputForm(options))!.write('我想看五年')
  await read()
  // While the question is pending, the typed text belongs to its form and must not be copied to
  // the composer.
  expect(session.draft).toBe('')
  const answers = { x: { selected_option_ids: [], custom_text } }
  serve('1', turnOf(1), [{ ...question, status: 'answered', delivery_state: 'consumed', answers }])
  await read()
  await read()
  expect({ draft: session.draft, isSaid: session.error !== '' }).toEqual({ draft, isSaid: draft !== '' })
})
