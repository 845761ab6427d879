/*
 * Runs the CLI entry gate inside a mounted page, with the HTTP call and the clock replaced, and
 * checks what the gate allows. Storage holds the login, `get` supplies the backend's answer, and
 * advancing the fake clock drives retries, polling and the login check. The gate's state lives in
 * its module and outlasts a page, so each test starts with a new token. The tests cover the
 * decision itself, the retry schedule, a login change and the signed-out case.
 */
import axios from 'axios'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-vue'
import { defineComponent, h } from 'vue'
import { useCliEntryGate } from './use-cli-entry-gate'

let gate: ReturnType<typeof useCliEntryGate>
/**
 * The gate registers mount and unmount hooks, so it has to be created in a component's setup; the
 * variable hands it to the tests.
 */
const Page = defineComponent(() => {
  gate = useCliEntryGate()
  return () => h('div')
})

const get = vi.spyOn(axios, 'get')
const requestCount = () => get.mock.calls.length
const respond = (data: object, code = 200) => get.mockResolvedValue({ status: 200, data: { code, data } })
const later = (ms = 0) => vi.advanceTimersByTimeAsync(ms)

let page: ReturnType<typeof render>
let logins = 0
beforeEach(() => {
  vi.useFakeTimers()
  get.mockReset()
  // A token not used before makes the gate drop the decision left by the previous test.
  localStorage.setItem('token', `token-${++logins}`)
  localStorage.setItem('userid', '7')
})
afterEach(() => {
  void page.unmount()
  vi.useRealTimers()
  localStorage.clear()
})

test.each([
  [{ cliEntryVisible: true }, 200, true],
  [{ cliEntryVisible: true, cliEntryStatus: 'allowed' }, 200, true],
  [{ cliEntryVisible: false, cliEntryStatus: 'allowed' }, 200, false],
  [{ cliEntryVisible: true, cliEntryStatus: 'denied' }, 200, false],
  [{ cliEntryVisible: true }, 0, false],
])('%j with code %i lets the user in: %s', async (data, code, isVisible) => {
  respond(data, code)
  page = render(Page)
  await later()
  expect({ cliEntryVisible: gate.cliEntryVisible.value, canUseCliEntry: gate.canUseCliEntry() }).toEqual({
    cliEntryVisible: isVisible,
    canUseCliEntry: isVisible,
  })
})

test('without a decision it retries after 3, 10 and 30 seconds, then once a minute', async () => {
  get.mockRejectedValue(new Error('no connection'))
  page = render(Page)
  const counts = []
  // The waits add up: failures at 0, 3 and 13 seconds lead to requests at 3, 13 and 43 seconds.
  // The retries are then used up, and the fifth request comes from the polling at 60 seconds.
  for (const ms of [0, 2999, 1, 10_000, 30_000, 16_999, 1]) {
    await later(ms)
    counts.push(requestCount())
  }
  expect(counts).toEqual([1, 1, 2, 3, 4, 4, 5])
})

test('a decision survives failed probes, but not a change of login', async () => {
  respond({ cliEntryVisible: true })
  page = render(Page)
  await later()
  const isSameLogin = gate.captureSessionGuard()
  get.mockRejectedValue(new Error('no connection'))
  await later(60_000)
  expect({ canUseCliEntry: gate.canUseCliEntry(), isSameLogin: isSameLogin() }).toEqual({
    canUseCliEntry: true,
    isSameLogin: true,
  })

  get.mockReset()
  // A request that never settles stays in flight, so its abort signal can be inspected after the
  // next login change.
  get.mockImplementation(() => new Promise(() => {}))
  localStorage.setItem('userid', '8')
  // The order of the properties matters: `canUseCliEntry()` notices the new user and resets the
  // decision before `cliEntryVisible` is read.
  expect({
    canUseCliEntry: gate.canUseCliEntry(),
    cliEntryVisible: gate.cliEntryVisible.value,
    isSameLogin: isSameLogin(),
  }).toEqual({ canUseCliEntry: false, cliEntryVisible: false, isSameLogin: false })
  const signal = get.mock.calls[0][1]?.signal
  localStorage.setItem('userid', '7')
  // One second is the interval of the login check, which aborts the request for user 8 and sends a
  // second one.
  await later(1000)
  expect({ aborted: signal?.aborted, requestCount: requestCount() }).toEqual({ aborted: true, requestCount: 2 })
  // The first user is back, but another login interrupted the action.
  expect(isSameLogin()).toBe(false)
})

test('no request is sent without a login', async () => {
  localStorage.clear()
  page = render(Page)
  await later(120_000)
  expect({ requestCount: requestCount(), cliEntryVisible: gate.cliEntryVisible.value }).toEqual({
    requestCount: 0,
    cliEntryVisible: false,
  })
})
