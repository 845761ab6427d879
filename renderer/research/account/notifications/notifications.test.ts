/*
 * Checks the notification texts, the polled unread count and the notification centre against a
 * stubbed service. The composables run inside an effect scope from `stubService`, which also
 * records the requests, and `wait` moves time forward so that slow replies, polls and marks can be
 * made to overlap. The centre tests compare the rows, the counts reported to the owner and the
 * bodies sent.
 */
import { expect, test } from 'vitest'
import { shallowRef } from 'vue'
import { FeedbackStore } from '@/renderer/research/foundation/kit/notices/feedback-store'
import { later, stubService, wait } from '../testing/stub-service'
import { notificationCharge, notificationLines, notificationTitle } from './notification-texts'
import type { NotificationItem } from './notifications-api'
import { useNotificationCentre } from './use-notification-centre'
import { useUnreadNotifications } from './use-unread-notifications'

const sandbox = { category: 'sandbox', active_ms: 60_000, online_ms: 9000, billed_minutes: 3, amount: '4' }

// Each row gives the fields of a record and its expected heading, detail lines and charge, joined
// by bars. The last row uses an inherited object member as its category, to prove that the text
// tables are not searched through the prototype.
test.each<[Partial<NotificationItem>, string]>([
  [
    {
      category: 'conversation',
      model_name: 'M',
      request_count: 2,
      model_amount: '1.5',
      amount: '9',
      search_count: 0,
      search_amount: '0.000',
      fetch_count: 6,
      fetch_amount: '0.25',
      amount_compute: '1.75',
      usage: { input: 10_000, cacheRead: 20_000, cacheWrite: 0, output: 5000 },
    },
    '会话运行扣费|模型：M · 2 轮|模型消耗：输入 3 万 · 输出 0.5 万 · 1.5 算力|网页读取：6 · 0.25 算力|1.75 算力',
  ],
  [sandbox, '沙箱运行扣费|在线时长：9 秒 · 计费 3 分钟|4 算力'],
  [
    { ...sandbox, minute_billing_policy: 'active_aggregate_v2' },
    '沙箱运行扣费|实际使用时长：1 分钟 · 计费 3 分钟|4 算力',
  ],
  [{ category: 'strategy_backtest' }, '策略回测|策略回测任务已结算|—'],
  [{ category: 'constructor', title: '其他' }, '其他|—'],
])('texts of notification %#', (fields, expected) => {
  const item = { id: '1', ...fields }
  // `flatMap` puts the single strings and the array of lines into one flat list, so a category
  // without lines leaves no gap between the bars.
  const texts = [notificationTitle, notificationLines, notificationCharge].flatMap((write) => write(item, 'zh-CN'))
  expect(texts.join('|')).toBe(expected)
})

test('a count set by hand beats the poll under way; signing out clears it and stops polling', async () => {
  const { scope, requests } = stubService(() => later(100, { unread_count: 5 }))
  const userId = shallowRef<string | undefined>('7')
  const { unreadCount, setUnreadCount } = scope.run(() => useUnreadNotifications(() => userId.value))!
  // The first poll is still waiting for its reply, due after 100 ms with a count of 5. That reply
  // must be dropped, or the 2 set here would be overwritten.
  setUnreadCount(2)
  await wait(100)
  expect(unreadCount.value).toBe(2)
  // Long enough for the 30-second delay and the 100 ms reply of the second poll, which nothing
  // overrides, so its 5 is shown.
  await wait(30_100)
  expect(unreadCount.value).toBe(5)
  // A count that is not a finite number leaves the shown value alone.
  setUnreadCount(undefined as never)
  expect(unreadCount.value).toBe(5)
  userId.value = undefined
  // Three polling periods pass after the sign-out, yet the total stays at the two requests made
  // before it.
  await wait(90_000)
  expect({ unreadCount: unreadCount.value, requestCount: requests.length }).toEqual({ unreadCount: 0, requestCount: 2 })
})

test('marks an item once, keeps it unread on failure, and marks all up to the first page', async () => {
  const bodies: unknown[] = []
  const { scope, requests } = stubService((request, { body }) => {
    if (body) bodies.push(JSON.parse(body as string))
    // The older page carries another watermark, `w2`. The body expected further down still holds
    // `w1`, since only the first page may set it.
    if (request.includes('before=')) return { notifications: [{ id: 'c' }], read_watermark: 'w2', unread_count: 3 }
    if (request.includes('/b/')) return Promise.reject(new TypeError('Failed to fetch'))
    if (request.startsWith('POST')) return later(10, { unread_count: body ? 0 : 2 })
    return { notifications: [{ id: 'a/1' }, { id: 'b' }], next_cursor: 'n', read_watermark: 'w1', unread_count: 3 }
  })
  const feedback = new FeedbackStore().forScope('centre')
  const counts: number[] = []
  const options = { userId: () => '7', feedback, onUnreadCount: (count: number) => counts.push(count) }
  const centre = scope.run(() => useNotificationCentre(options))!
  const { state } = centre.pages
  const readStates = () => state.items.map((item) => !!item.read_at)
  await wait()
  centre.pages.loadMore()
  await wait()

  // The second call for item 0 comes while its first request is under way and is ignored. Item `b`
  // fails, which gives the one feedback entry and leaves the item unread.
  for (const at of [0, 0, 1]) void centre.markOneRead(state.items[at])
  await wait(10)
  // Item 0 now has a `read_at`, so this call sends nothing either.
  void centre.markOneRead(state.items[0])
  expect({ states: readStates(), itemCount: feedback.items.length }).toEqual({
    states: [true, false, false],
    itemCount: 1,
  })

  void centre.markAllRead()
  void centre.markAllRead()
  await wait(10)
  // The counts come from the first page (3), the older page (3), the single mark (2) and the mark
  // of all (0). The failed mark reports none, and the second call to mark all is ignored.
  expect({ states: readStates(), counts, bodies }).toEqual({
    states: [true, true, true],
    counts: [3, 3, 2, 0],
    bodies: [{ through: 'w1' }],
  })
  // The first two requests are the page loads. What remains is one request for each mark that was
  // really sent.
  expect(requests.slice(2)).toEqual([
    'POST /notifications/a%2F1/read',
    'POST /notifications/b/read',
    'POST /notifications/read-all',
  ])
})

test('what came after the list was read appears on top, unread, and can then be marked', async () => {
  const old = Array.from({ length: 3 }, (_, index) => ({ id: `old ${index}` }))
  const bodies: string[] = []
  let notifications: { id: string; read_at?: string }[] = old.slice(0, 2)
  const { scope } = stubService((request, { body }) => {
    if (body) bodies.push(body as string)
    if (request.startsWith('POST')) return { unread_count: bodies.length > 1 ? 0 : 1 }
    if (request.includes('before=')) return { notifications: old.slice(2), unread_count: 1 }
    return { notifications, next_cursor: 'n', read_watermark: notifications[0].id, unread_count: 1 }
  })
  const feedback = new FeedbackStore().forScope('centre')
  const centre = scope.run(() => useNotificationCentre({ userId: () => '7', feedback, onUnreadCount: () => {} }))!
  await wait()
  centre.pages.loadMore()
  await wait()
  // A newer notification reaches the service after the list was loaded, so the held watermark,
  // `old 0`, does not cover it.
  notifications = [{ id: 'new' }, { ...old[0], read_at: '2024' }]
  const rows = () => centre.pages.state.items.map(({ id, read_at }) => `${id}${read_at ? '' : ' unread'}`)
  // The reply still counts 1 unread, which makes the centre refresh. That puts `new` on top and
  // keeps `old 2`, which came from the second page.
  await centre.markAllRead()
  expect(rows()).toEqual(['new unread', 'old 0', 'old 1', 'old 2'])
  // The refresh moved the watermark to `new`, so this mark covers the new row, and a reply of 0
  // needs no further refresh.
  await centre.markAllRead()
  expect({ rows: rows(), bodies }).toEqual({
    rows: ['new', 'old 0', 'old 1', 'old 2'],
    bodies: ['{"through":"old 0"}', '{"through":"new"}'],
  })
})

test('a slow page does not bring back the count from before a mark', async () => {
  const page = { notifications: [{ id: 'a' }], next_cursor: 'n', read_watermark: 'w', unread_count: 3 }
  const { scope } = stubService((request) =>
    request.startsWith('POST') ? { unread_count: 0 } : later(request.includes('before=') ? 100 : 0, page),
  )
  const counts: number[] = []
  const feedback = new FeedbackStore().forScope('centre')
  const options = { userId: () => '7', feedback, onUnreadCount: (count: number) => counts.push(count) }
  const centre = scope.run(() => useNotificationCentre(options))!
  await wait(1)
  centre.pages.loadMore()
  await wait(1)
  // The older page was requested before this mark and arrives after it with a count of 3.
  // Reporting that count would undo the 0 from the mark.
  await centre.markAllRead()
  await wait(100)
  expect(counts).toEqual([3, 0])
})
