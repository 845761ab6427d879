/*
 * Runs the polling, the saving and the texts of the sandbox against a fake service and fake
 * timers. Time starts at zero, so the recorded reads are seconds since the start and can be
 * compared with exact schedules. start() sets up the composable with reactive props, which the
 * tests change to imitate a run, a hidden workbench or another user. The last two tests cover the
 * wording alone.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { effectScope, reactive } from 'vue'
import { showLocale } from '@/renderer/research/foundation/i18n'
import { sandboxApi } from '@/renderer/research/foundation/sandbox/sandbox-api'
import type { SandboxInfo } from '@/renderer/research/foundation/sandbox/sandbox-info'
import { stubPage } from '@/renderer/research/foundation/testing/helpers'
import { resourceRows } from './resource-texts'
import { countdownText, informationLines } from './sandbox-texts'
import { useSandboxStatus } from './use-sandbox-status'

/** The service's clock is two minutes behind the local one. */
const serverTime = (seconds: number) => new Date((seconds - 120) * 1000).toISOString()
/**
 * Lets pending promises settle along with the timers, so pass(0) is enough for a first read to
 * finish.
 */
const pass = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000)

/**
 * Billing fields have their own parameter, because a billing object among the fields would replace
 * the defaults as a whole. The server time is taken at the call, so each response carries the
 * service's current clock.
 */
const sandbox = (fields: Partial<SandboxInfo> = {}, billing: Partial<SandboxInfo['billing']> = {}): SandboxInfo => ({
  state: 'idle',
  configuration: { cpu_cores: 2, memory_bytes: 1024 ** 3 },
  metrics: null,
  idle_seconds: 60,
  idle_deadline_at: null,
  server_time: serverTime(Date.now() / 1000),
  billing: {
    mode: 'enforced',
    state: 'active',
    rate_per_minute: '0.25',
    rounding: 'ceil_minute',
    billed_minutes: 63,
    active_ms: 3_725_000,
    amount: '15.75',
    started_at: serverTime(0),
    paid_until: null,
    ...billing,
  },
  ...fields,
})

beforeEach(() => void vi.useFakeTimers({ now: 0 }))
// One test switches to English; without the reset the Chinese texts expected after it would not
// match.
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  showLocale('zh-CN')
})

/** A number as the response is a failure with that status. */
function start(respond: (count: number) => SandboxInfo | number) {
  const { page } = stubPage()
  const reads: number[] = []
  vi.spyOn(sandboxApi, 'get').mockImplementation(async () => {
    // push returns the new length, so respond receives the number of the read, counted from 1.
    const response = await Promise.resolve(respond(reads.push(Date.now() / 1000)))
    if (typeof response === 'number') throw Object.assign(new Error(), { status: response })
    return response
  })
  const props = reactive({ userId: 'a', visible: true, activeRunId: '' })
  // The scope stands in for a component: it owns the watchers, and stopping it after the test ends
  // their polling.
  const scope = effectScope()
  onTestFinished(() => scope.stop())
  return { ...scope.run(() => useSandboxStatus(props))!, props, reads, page }
}

// With the deadline at 61 s, the reads at 0 and 30 wait the usual 30 s, and the one at 60 waits
// just 1 s. From 61 on the deadline is spent, so the next read comes at 91. The run starts at 100,
// which reads at once and then after 5 s. Hiding at 106 ends the polling, yet the last known state
// stays.
test('an idle sandbox is read when its deadline falls due, then every 30 s; a run reads every 5 s', async () => {
  const { reads, props, info, serverNow } = start(() => sandbox({ idle_deadline_at: serverTime(61) }))
  await pass(0)
  expect(countdownText(info.value, serverNow.value)).toMatch(/^空闲关闭倒计时 1 分钟 1 秒 · \d\d?:\d\d$/)
  await pass(1)
  expect(countdownText(info.value, serverNow.value)).toMatch(/^空闲关闭倒计时 1 分钟 · /)
  await pass(99)
  expect(countdownText(info.value, serverNow.value)).toMatch(/^空闲沙箱即将关闭 · /)
  props.activeRunId = 'run'
  await pass(6)
  props.visible = false
  await pass(600)
  expect(reads).toEqual([0, 30, 60, 61, 91, 100, 105])
  expect({ state: info.value?.state, timerCount: vi.getTimerCount() }).toEqual({ state: 'idle', timerCount: 0 })
})

// Five failures wait 10, 20, 40, 60 and 60 s, which puts the sixth read at 190. That one fails
// with 404, so the quiet pace of 30 s returns and the next comes at 220. The focus at 5 s adds no
// read.
test('server failures back off, even on focus; any other failure ends the back-off', async () => {
  const { reads, page, statusError } = start((count) => (count <= 5 ? 500 : 404))
  await pass(5)
  page.dispatchEvent(new Event('focus'))
  await pass(220)
  expect(reads).toEqual([0, 10, 30, 70, 130, 190, 220])
  expect(statusError.value).not.toBe('')
})

test('a saved delay is sent once and outlasts two disagreeing reads, but not a third', async () => {
  const status = start(() => sandbox({ idle_deadline_at: serverTime(900) }))
  const save = vi.spyOn(sandboxApi, 'updateIdleSeconds').mockResolvedValue({ idle_seconds: 300 })
  await pass(0)
  // Of three calls in a row, 60 equals the current delay and 600 arrives while 300 is still being
  // saved, so a single request goes out.
  await Promise.all([60, 300, 600].map(status.saveSandboxIdleSeconds))
  expect(save.mock.calls.map(([seconds]) => seconds)).toEqual([300])
  const seen = []
  // The save triggers a read at once, and two more follow at 30 s intervals. The service answers
  // 60 each time: the first two answers are overridden, the third is believed and reported as out
  // of sync.
  for (const seconds of [0, 30, 30]) {
    await pass(seconds)
    seen.push([status.info.value?.idle_seconds, status.info.value?.idle_deadline_at !== null, status.outOfSync.value])
  }
  expect(seen).toEqual([
    [300, false, false],
    [300, false, false],
    [60, true, true],
  ])
})

test('another user sees nothing of the last one, not even a save that ends late', async () => {
  const status = start((count) => (count === 1 ? sandbox() : 404))
  // Resolves after a second and ignores the abort signal, so the composable itself has to discard
  // the result.
  const late = new Promise<{ idle_seconds: number }>((resolve) => setTimeout(resolve, 1000, { idle_seconds: 600 }))
  vi.spyOn(sandboxApi, 'updateIdleSeconds').mockReturnValue(late)
  await pass(0)
  void status.saveSandboxIdleSeconds(600)
  status.props.userId = 'b'
  await pass(2)
  expect({ info: status.info.value, saving: status.saving.value }).toEqual({ info: undefined, saving: false })
})

// The time passed in is 0 on the service's clock, and serverTime(500) lies 380 s after it, so that
// sandbox is still prewarming. The cases differ from the defaults only in the fields that select
// the sentence.
test.each<[Partial<SandboxInfo>, Partial<SandboxInfo['billing']>, string]>([
  [{}, { minute_billing_policy: 'active_minute_v1' }, 'Usage is 0.25 Credits per minute'],
  [{}, { minute_billing_policy: 'active_minute_v1' }, 'Actual usage time: 1 hr 2 min 5 sec · Billed minutes: 63'],
  [{}, { started_at: null }, 'Pi prewarming and idle time are free.'],
  [{ state: 'running', prewarm_until: serverTime(500) }, {}, 'Pi prewarming is free until'],
  [{}, { mode: 'off' }, 'No sandbox charges apply'],
  [{}, { mode: 'shadow' }, 'rounded up. No Credits are charged.'],
  [{}, {}, 'Sandbox usage is charged at 0.25 Credits per minute'],
])('billing of %j %j says "%s"', (fields, billing, text) => {
  showLocale('en')
  expect(informationLines(sandbox(fields, billing), 0).join('\n')).toContain(text)
})

// The values all differ, so a row that read a neighbouring field would fail. The used memory is
// one byte short of 1 GiB and covers the edge between the units.
test('each resource row shows its own field', () => {
  const memory = { memory_percent: 40, memory_used_bytes: 1024 ** 3 - 1, memory_limit_bytes: 2.5 * 1024 ** 3 }
  const rows = resourceRows(
    sandbox({
      metrics: { cpu_percent: 12.345, ...memory, sampled_at: null, stale: false },
      storage: { state: 'stale', used_bytes: 1536, sampled_at: null },
    }),
  )
  expect(rows.map(({ name, value }) => `${name} ${value}`)).toEqual([
    '配置 2核 / 1 GiB',
    'CPU 12.3%',
    '内存 40%',
    '存储 1.5 KiB（已过期）',
  ])
  expect(rows[2].note).toContain('1024 MiB / 2.5 GiB')
})
