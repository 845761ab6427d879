/*
 * Checks the functions that decide what the panels show: the state and actions of a queued
 * message, the ways to recover an unsent one, the reason for a lost context and the fade at the
 * end of a scroll container. Each test varies a small fixture by a few fields and compares only
 * those results that matter to it. The expected labels are the first text of each triple.
 */
import { expect, test } from 'vitest'
import type { QueuedMessage } from '@/renderer/research/foundation/records/sessions'
import type { MessageSnapshot } from '@/renderer/research/conversation-engine/session/contract'
import { contextFailure } from './context-state'
import { queueItem } from './queue-item'
import { scrollFade } from '../scroll-fade'
import { recoveryOf } from './send-recovery'

/**
 * A run is active here, which steering needs; one row below sets it to null.
 */
const queue = { messages: [], paused: false, active_run_id: 'r1' }
const queued = (part: Partial<QueuedMessage>): QueuedMessage => ({
  id: 'q',
  text: 't',
  model_id: 'm',
  delivery_mode: 'queue',
  status: 'pending',
  created_at: '',
  ...part,
})

// The first row meets all conditions for steering, and the next ones break them one at a time: the
// active run, the source, the delivery mode, the status. A pending message has no label, hence the
// explicit undefined.
test.each([
  [queued({}), queue, { canSteer: true, isOpen: true, status: undefined }],
  [queued({}), { ...queue, active_run_id: null }, { canSteer: false, isOpen: true }],
  [queued({ source: 'schedule' }), queue, { canSteer: false, isScheduled: true }],
  [queued({ delivery_mode: 'steer' }), queue, { canSteer: false, isSteering: true }],
  [queued({ status: 'accepted' }), queue, { isOpen: false, status: '已接收' }],
  [queued({ status: 'uncertain' }), queue, { isOpen: false, statusHint: '服务端状态尚未确认，请等待队列轮询结果' }],
  [
    queued({ status: 'rejected', error_code: 'session_path_changed' }),
    queue,
    { isOpen: true, status: '已拒绝', refusal: expect.any(String), statusHint: '会话路径已变化，请取消此条后重新发送' },
  ],
])('a queued message offers the actions its status allows: %#', (message, within, item) => {
  expect(queueItem(message, within)).toMatchObject(item)
})

const unsent: MessageSnapshot = {
  request_id: 'q',
  text: 't',
  model_id: 'm',
  created_at: '',
  delivery_mode: 'queue',
  status: 'uncertain',
}
/**
 * Nothing here blocks an action: the composer is empty, nothing is being sent and the conversation
 * has begun.
 */
const situation = { snapshots: [unsent], hasDraft: false, sending: false, draftStart: false, currentRunId: 'r1' }

test('the first message of a conversation can be corrected once it is known to be refused', () => {
  const atStart = { ...situation, draftStart: true }
  expect(recoveryOf(unsent, atStart)).toMatchObject({ restore: '首发待确认', canRestore: false })
  // The failed status settles the outcome, so restoring becomes possible although draftStart is
  // still true.
  expect(recoveryOf({ ...unsent, status: 'failed' }, atStart)).toMatchObject({
    restore: '恢复到输入框',
    canRestore: true,
    restoreHint: undefined,
  })
})

test('the message after an unconfirmed first one cannot begin the conversation in its place', () => {
  const next: MessageSnapshot = { ...unsent, request_id: 'next', status: 'failed' }
  // Both snapshots are passed, because the second is held back only in view of the first.
  const atStart = { ...situation, snapshots: [unsent, next], draftStart: true }
  expect([unsent, next].map((snapshot) => recoveryOf(snapshot, atStart).canRetry)).toEqual([true, false])
  expect(recoveryOf(next, { ...atStart, draftStart: false }).canRetry).toBe(true)
})

test('an unsent steering message cannot go to a run that has ended', () => {
  const snapshot: MessageSnapshot = { ...unsent, target_run_id: 'r1', delivery_mode: 'steer' }
  // An uncertain status alone stops neither action once the conversation has begun.
  expect(recoveryOf(snapshot, situation)).toMatchObject({ retry: '重试原发送', canRetry: true, canRestore: true })
  expect(recoveryOf(snapshot, { ...situation, currentRunId: 'r2' })).toMatchObject({
    retry: '目标运行已结束',
    canRetry: false,
    restore: '恢复原文另发',
    canRestore: true,
  })
})

test('a message taken back from the queue can only be restored, and only once it is known to be out of the queue', () => {
  // The queue_id is what marks the message as taken back. While the status is uncertain, neither
  // button has a label.
  const takenBack: MessageSnapshot = { ...unsent, queue_id: 'q1' }
  expect(recoveryOf(takenBack, situation)).toMatchObject({ retry: undefined, restore: undefined })
  expect(recoveryOf({ ...takenBack, status: 'failed' }, situation)).toMatchObject({
    heading: '已从队列取回',
    retry: undefined,
    restore: '恢复到输入框',
    canRestore: true,
  })
})

test('the most specific reason for a lost context is shown', () => {
  // The job has no error_code of its own, so the code inside its error is taken before the
  // context's reason, 'unknown'.
  const job = { id: 'j', status: 'failed', error: { code: 'WORKSPACE_GRANT_REJECTED', message: 'x' } }
  const context = { state: 'recovery_required', revision: 1, reason: 'unknown', job }
  expect(contextFailure(context, '')).toBe('工作区执行许可已失效，本轮已停止。')
  expect(contextFailure(context, '网络断开')).toBe('网络断开')
})

test.each([
  [30, 0.5],
  [56, 1],
  [4, 0],
])('%s pixels from the end, the fade is %s', (left, bottom) => {
  // The scroll range is 700 - 200 = 500, so this scrollTop leaves exactly the given number of
  // pixels. The last 4 do not count, and 52 more bring the full fade: (30 - 4) / 52 = 0.5.
  expect(scrollFade({ scrollTop: 500 - left, scrollHeight: 700, clientHeight: 200 }).bottom).toBe(bottom)
})
