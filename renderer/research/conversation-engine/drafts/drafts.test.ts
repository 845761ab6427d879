/*
 * Tests that drafts, unsent messages and resend intents survive a reload, a closed window and
 * missing storage. Storage is a plain map that outlives the modules, so `reload` can discard what
 * the stores hold in memory and make them read everything back. The tests write through the store,
 * reload where needed, and then compare either what the store returns or the raw keys in the map.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { storageOver } from '@/renderer/research/foundation/testing/helpers'
import type { ComposerDraft, ComposerPlace, MessageSnapshot } from './composer-draft'

/**
 * Backs `sessionStorage`; tests also fill or clear it directly.
 */
let stored: Map<string, string>
let store: typeof import('./composer-store')
let intents: typeof import('./message-intents')

/** Simulates a reload: memory is lost, session storage is kept. */
async function reload() {
  // Without this the imports would return the cached modules, with their records still in memory.
  vi.resetModules()
  store = await import('./composer-store')
  intents = await import('./message-intents')
}

beforeEach(async () => {
  stored = new Map()
  vi.stubGlobal('sessionStorage', storageOver(stored))
  vi.stubGlobal('localStorage', storageOver(new Map()))
  await reload()
})

const snapshot = (request_id: string, status: MessageSnapshot['status'] = 'sending'): MessageSnapshot => ({
  request_id,
  text: `text of ${request_id}`,
  model_id: 'm',
  delivery_mode: 'queue',
  status,
  created_at: '2025-03-01T01:00:00.000Z',
})
const inSession = (sessionId: string, userId = 'u') => ({ userId, sessionId, draftId: null })
const inDraft = (draftId: string) => ({ userId: 'u', sessionId: null, draftId })
/**
 * Looks up `store` on each call, so it writes to the modules of the latest reload.
 */
const write = (place: ComposerPlace, content: Partial<ComposerDraft>) => store.changeComposer(place, () => content)
const config = (model_id: string) => ({ model_id, workspace_references: [], asset_references: [] })

test('a message interrupted by a reload becomes uncertain and keeps its request id', async () => {
  // The colon in the user id is encoded. Otherwise user "u:1" with session "s" and user "u" with
  // session "1:s" would share a key.
  write(inSession('s', 'u:1'), { draft: 'next', snapshots: [snapshot('a'), snapshot('b', 'failed')] })
  expect([...stored.keys()]).toEqual(['yune-next.composer.v1:u%3A1:s'])
  await reload()
  const read = store.composerAt(inSession('s', 'u:1'))
  expect(read).toMatchObject({
    draft: 'next',
    snapshots: [{ request_id: 'a', status: 'uncertain' }, { status: 'failed' }],
  })
  // Reading stores nothing, so the entry still says "sending" and a second reload must derive the
  // same result from it.
  await reload()
  expect(store.composerAt(inSession('s', 'u:1'))).toEqual(read)
  expect(store.composerAt(inSession('1:s')).draft).toBe('')
})

test('stored entries are validated one by one', () => {
  // Progress 700 is cut to 100 and the unknown media kind is dropped, but a size of -1 costs the
  // second upload its whole entry.
  const upload = { request_id: 'r', name: 'a.csv', size: 3, status: 'uploading', progress: 700, media_kind: 'video' }
  const record = { draft: 5, workspace_uploads: [upload, { ...upload, size: -1 }], snapshots: [{ request_id: 'x' }] }
  stored.set('yune-next.composer.v1:u:s', JSON.stringify(record))
  stored.set('yune-next.composer.v1:u:t', '{"draft":')
  const { media_kind: _, ...kept } = { ...upload, progress: 100 }
  expect(store.composerAt(inSession('s'))).toMatchObject({ draft: '', workspace_uploads: [kept], snapshots: [] })
  expect(store.composerAt(inSession('t')).draft).toBe('')
})

test('a draft hands its content over to the session that its first message created', async () => {
  write(inDraft('d'), { draft: 'typed since', snapshots: [snapshot('start', 'failed')] })
  store.linkDraftToSession('u', 'd', 's')
  // Shows that the handover reached storage and not just memory.
  await reload()
  expect(store.composerAt(inSession('s'))).toMatchObject({ draft: 'typed since', snapshots: [{ request_id: 'start' }] })
  expect(store.readDraftLink('u', 'd')).toBe('s')
  expect(store.composerAt(inDraft('d'))).toMatchObject({ draft: '', snapshots: [] })
})

test('resending the same text reuses the request until the service responds', async () => {
  const place = { mode: 'resend', sessionId: 's', messageId: 'm1' } as const
  const intentFor = (text: string, model = 'm') =>
    intents.messageIntentFor('u', { ...place, text, config: config(model) })
  const first = intentFor('again')
  await reload()
  // The first attempt's model wins over the new choice, because the same request id must stand for
  // the same request.
  expect(intentFor('again', 'other')).toEqual(first)
  const changed = intentFor('changed')
  expect(changed.requestId).not.toBe(first.requestId)
  // Clearing the replaced intent must leave the newer one pending.
  intents.clearMessageIntent('u', first)
  expect(intentFor('changed')).toEqual(changed)
  intents.clearMessageIntent('u', changed)
  expect(intentFor('changed').requestId).not.toBe(changed.requestId)
  intents.messageIntentFor('u2', { ...place, mode: 'retry', text: 'theirs', config: config('m') })
  // The prefix ends with a colon after the user id, so clearing "u" does not touch "u2".
  intents.clearUserMessageIntents('u')
  expect([...stored.keys()]).toEqual(['yune-next.message-intent.v1:u2:s:retry:m1'])
})

test('an unsent message comes back in the next window, which knows nothing else', async () => {
  vi.stubGlobal('window', new EventTarget())
  vi.stubGlobal('localStorage', storageOver(new Map([['userid', '1']])))
  write(inSession('s'), { draft: 'typed', snapshots: [snapshot('a')] })
  write(inSession('t'), { draft: 'sent' })
  // Emptying the composer drops the copy kept for the next window, so this session must not come
  // back.
  write(inSession('t'), { draft: '' })
  write(inDraft('d'), { draft: 'new' })
  write(inDraft('delivered meanwhile'), { draft: '' })
  const texts = await import('@/renderer/research/foundation/unsaved-texts')
  // Gives the reloaded store the same module instance, so the kept texts outlast the reload while
  // session storage is cleared.
  vi.doMock('@/renderer/research/foundation/unsaved-texts', () => texts)
  onTestFinished(() => void vi.doUnmock('@/renderer/research/foundation/unsaved-texts'))
  stored.clear()
  await reload()

  await store.restoreUnsentMessages('another user')
  expect(stored.size).toBe(0)
  await store.restoreUnsentMessages('u')
  expect(store.composerAt(inSession('s'))).toMatchObject({ draft: 'typed', snapshots: [{ status: 'uncertain' }] })
  // Just session "s" and draft "d" had something unsent. The list below names new conversations,
  // so "s" is not in it.
  expect([...stored.keys()]).toHaveLength(2)
  expect(store.unsentDrafts('u')).toEqual(['d'])
})

test('without storage, drafts are kept in memory', () => {
  // Storage disappears after the modules have loaded; both the draft and the link must still be
  // readable.
  vi.stubGlobal('sessionStorage', undefined)
  write(inSession('s'), { draft: 'kept' })
  expect(store.composerAt(inSession('s')).draft).toBe('kept')
  store.linkDraftToSession('u', 'd', 's')
  expect(store.readDraftLink('u', 'd')).toBe('s')
})
