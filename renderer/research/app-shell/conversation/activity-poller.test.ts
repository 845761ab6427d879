/*
 * Checks on fake time that a return to the window leads to one delayed reading of the session
 * list, however many returns follow closely on each other.
 */
import { afterEach, expect, test, vi } from 'vitest'
import type { ConversationSession } from '@/renderer/research/conversation-engine/session/contract'
import { openWindow } from '@/renderer/research/conversation-engine/session/testing/helpers'
import { startActivityPoller } from './activity-poller'

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('the list is read once a press in the window has ended, and once for several quick changes of the window', async () => {
  const { focus } = await openWindow()
  const refreshSessions = vi.fn()
  const conversation = { sessions: [], refreshSessions } as unknown as ConversationSession
  const poller = startActivityPoller(conversation, () => true)
  focus(true)
  await vi.advanceTimersByTimeAsync(300)
  focus(true)
  await vi.advanceTimersByTimeAsync(300)
  // By now 600 ms have passed since the first focus but 300 since the second, which restarted the
  // 500 ms wait.
  expect(refreshSessions).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1000)
  expect(refreshSessions).toHaveBeenCalledTimes(1)
  poller.dispose()
})
