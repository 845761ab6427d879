/*
 * Drives the page state without a view, against a partial conversation that holds only the fields
 * a test needs. Changing those fields sets off the page's watchers, much as a real session would.
 * The tests cover what depends on timing: scrolling on before the end is loaded, failures that
 * arrive late, reads that recover and edits that outlive their page.
 */
import { expect, test, vi } from 'vitest'
import { effectScope, shallowReactive } from 'vue'
import type { ConversationSession } from '@/renderer/research/conversation-engine/session/contract'
import { useConversationPage } from './use-conversation-page'

function openPage(part: Partial<ConversationSession>) {
  const shown: Partial<ConversationSession> = {
    composerSessionId: null,
    draftId: 'd',
    busyAction: '',
    snapshots: [],
    queue: { messages: [], paused: false, active_run_id: null },
    ...part,
  }
  // Reactive, because the page's watchers must notice the fields that the tests assign later.
  const conversation = shallowReactive(shown)
  // Stopping the scope stands for closing the page: it runs the dispose hook that puts an open
  // edit aside.
  const scope = effectScope()
  const options = { conversation: conversation as ConversationSession, userId: () => 1 }
  const page = scope.run(() => useConversationPage(options))!
  const show = (composerSessionId: string) => Object.assign(conversation, { composerSessionId })
  return { conversation, page, show, close: () => scope.stop() }
}

test('sending from far back leads to the end, unless the reader has scrolled before that is loaded', async () => {
  const anchor = { places: [], scrollTop: 5 }
  // The second place is a different object, which stands for a reader who has scrolled. The page
  // compares anchors by identity.
  for (const place of [anchor, { ...anchor, scrollTop: 9 }]) {
    const { conversation, page } = openPage({
      hasNewer: true,
      async jumpLatest(isWanted) {
        // A message that was sent before this one has already loaded the end.
        await Promise.resolve()
        Object.assign(conversation, { hasNewer: false })
        return isWanted!()
      },
    })
    page.place.anchor = anchor
    page.showEnd()
    // Set after showEnd has noted the anchor but before the load ends, so isWanted sees the change
    // only in the second round.
    page.place.anchor = place
    await new Promise((done) => setTimeout(done))
    expect(page.place.anchor).toBe(place === anchor ? null : place)
  }
})

test('the line shows the newest failure, and none of a conversation that was left', async () => {
  const { conversation, page } = openPage({ composerId: 's', error: '', connectionError: '' })
  const fail = (text: string) => page.attempt(async () => Promise.reject(new Error(text)))
  await fail('第一个失败')
  await fail('第二个失败')
  expect(conversation.error).toBe('第二个失败')
  Object.assign(conversation, { connectionError: '连接已断开' })
  // No waiting is needed, because the watcher that clears the older failure is synchronous.
  expect(conversation.error).toBe('')

  // The attempt notes its conversation at once and rejects later, so the switch on the next line
  // comes in between.
  const late = fail('迟到的失败')
  Object.assign(conversation, { composerId: 'other' })
  await late
  expect(conversation.error).toBe('')
})

test('a read that nobody asked for fails twice before it says so, and is made good once the service is back', async () => {
  const { conversation, page } = openPage({ error: '', session: null })
  const read = vi.fn<() => Promise<void>>().mockRejectedValue(new Error('服务不可用'))
  // The first call fails and the immediate second one succeeds, so nothing is shown.
  await page.attemptRead(read.mockRejectedValueOnce(new Error('偶然的失败')).mockResolvedValueOnce())
  expect(page.readFailure).toBe('')
  await page.attemptRead(read)
  expect({ said: page.readFailure, error: conversation.error }).toEqual({ said: '服务不可用', error: '' })
  const refresh = async () => {
    // A new object counts as a refresh even when its id is the same. The timeout then lets the
    // repeated read finish.
    Object.assign(conversation, { session: { id: 's' } })
    await new Promise((done) => setTimeout(done))
  }
  // The service still fails here, so the notice stays and the page waits for another refresh.
  await refresh()
  expect(page.readFailure).toBe('服务不可用')
  read.mockResolvedValue()
  await refresh()
  expect(page.readFailure).toBe('')
})

test('an edit waits in its conversation, also while the page is closed, until it is sent', async () => {
  const message = { id: 'm', role: 'user', content: 'old' } as const
  const first = openPage({ composerSessionId: 's' })
  // The edit is set directly, which skips the checks that starting one would make.
  Object.assign(first.page, { editing: message, editText: 'new' })
  first.show('other')
  expect(first.page.editing).toBeNull()
  first.show('s')
  expect(first.page.editText).toBe('new')
  first.close()

  // The service takes its time, and a second press changes nothing.
  const edit = vi.fn(async () => false).mockReturnValueOnce(new Promise(() => {}))
  // A new page begins with draft 'd' and finds the edit only when it shows 's', since left edits
  // are kept per user and conversation outside any page.
  const later = openPage({ edit })
  later.show('s')
  expect(later.page).toMatchObject({ editing: message, editText: 'new' })
  void later.page.submitMessageEdit()
  // The first request never settles. If this second press sent another, its result of false would
  // unmark the edit as sent, and it would come back below.
  await later.page.submitMessageEdit()
  // Leaving does not put aside an edit that is being sent, so returning to 's' finds none.
  for (const id of ['other', 's']) later.show(id)
  expect(later.page.editing).toBeNull()
})
