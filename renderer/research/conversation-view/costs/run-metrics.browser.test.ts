/*
 * Mounts the metrics inside their costs provider and checks the rendered text against a mocked
 * costs endpoint. Requests stay pending until a test answers them by index, and fake timers drive
 * polling and timeouts, so the order of answers and of elapsed time is fully under the test's
 * control.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-vue'
import { h, nextTick, shallowReactive } from 'vue'
import { sessionsApi } from '@/renderer/research/foundation/endpoints/sessions-api'
import type { RunBillingRecord, SessionCosts } from '@/renderer/research/foundation/records/costs'
import NextCustomerCostsProvider from './NextCustomerCostsProvider.vue'
import RunMetrics from './RunMetrics.vue'
import { bill, runOf } from './testing/fixtures'

// Just the timer functions are faked, so Vue's promise-based updates still run by themselves.
beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] }))
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

async function show(isVisible = true) {
  // Holds the resolver of each request in the order of the calls; one that is not called stays a
  // request without an answer.
  const requests: ((body: SessionCosts) => void)[] = []
  vi.spyOn(sessionsApi, 'sessionCosts').mockImplementation(() => new Promise((resolve) => requests.push(resolve)))
  const run = runOf()
  // Changing this object renders the tree again, which lets a test switch the session or show the
  // metrics later.
  const state = shallowReactive({ sessionId: 's1', isVisible })
  const scope = { userId: 1, pathId: 'p1', runs: () => new Map([[run.id, run]]) }
  const { container } = await render(() =>
    h(
      NextCustomerCostsProvider,
      { ...scope, sessionId: state.sessionId },
      () => state.isVisible && h(RunMetrics, { run }),
    ),
  )
  async function respond(at: number, record: RunBillingRecord, current_path_id = 'p1') {
    requests[at]({ session_id: 's1', current_path_id, runs: [bill(record)] })
    // Lets the promise callbacks and the updates they cause run without moving the clock.
    await vi.advanceTimersByTimeAsync(0)
  }
  return { container, state, requests, respond }
}

test('every figure stands beside its own label', async () => {
  const { container, respond } = await show()
  // The three parts, 8.25 + 1.5 + 0.25, match the fixture's billed total of 10.
  const web = { search_count: 2, search_amount_compute: '1.5', fetch_count: 3, fetch_amount_compute: '0.25' }
  await respond(0, { ...web, model_amount_compute: '8.25' })
  const rows = Array.from(
    container.querySelectorAll('dt'),
    (label) => `${label.textContent}=${label.nextElementSibling?.textContent}`,
  )
  expect(rows).toEqual([
    ...['输入（含缓存）=170 万', '输出=10 万', '合计=180 万', '非缓存输入=100 万', '缓存命中=20 万', '缓存写入=50 万'],
    ...['模型费用=8.25 算力', '联网搜索费用 · 2 次=1.5 算力', '网页读取费用 · 3 次=0.25 算力', '合计=10 算力'],
  ])
  expect(container.textContent).toMatch(/运行耗时 12\.3 秒.*模型回复 7 次/)
})

test('bills load only while shown, and again only while unsettled; a timeout keeps the last ones', async () => {
  const { container, state, requests, respond } = await show(false)
  // Time passes while the metrics are hidden, so a poll that ignored visibility would show up as a
  // request.
  await vi.advanceTimersByTimeAsync(6000)
  expect(requests).toHaveLength(0)

  state.isVisible = true
  await nextTick()
  // Billed 10 with nothing settled keeps the bill open, so polling has to go on. The second
  // request is left unanswered in order to time out.
  await respond(0, { settled_amount_compute: '0' })
  await vi.advanceTimersByTimeAsync(21_000)
  expect(container.textContent).toContain('读取账单超时，稍后可重试。 已保留上次读取的数据。')

  await vi.advanceTimersByTimeAsync(5000)
  // The third answer is settled in full, so another 30 seconds must bring no fourth request, and
  // the timeout message must go.
  await respond(2, {})
  await vi.advanceTimersByTimeAsync(30_000)
  expect(requests).toHaveLength(3)
  expect(container.textContent).not.toContain('超时')
})

test('a bill of an earlier session or another path is never shown', async () => {
  const { container, state, respond } = await show()
  state.sessionId = 's2'
  await nextTick()
  // Answers the first session's request after the switch to 's2'; the late bill must not end the
  // loading state.
  await respond(0, {})
  expect(container.textContent).toContain('正在读取算力账单。')
  state.sessionId = 's1'
  await nextTick()
  // The session matches again here, so the path alone is what makes this answer unacceptable.
  await respond(2, {}, 'p2')
  expect(container.textContent).toContain('账单数据与当前会话路径不匹配')
  expect(container.textContent).not.toContain('10 算力')
})
