/*
 * Checks the life of a command from the press to its outcome: what the user is told, how long the
 * record stays blocked, and whether a repetition carries the same id, a new one or isn't sent at
 * all. The tests press through `run` of `onRecord`, move a fake clock with `later`, and compare
 * the collected toasts, outcomes and sent ids. Intents and the last words on starts and stops live
 * in modules and aren't reset between tests, so each record gets a key of its own.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { LOCK_MS } from '@/renderer/ui/overlays/use-global-loading'
import { confirmDialog } from '@/renderer/ui/overlays/confirm'
import { toast } from '@/renderer/ui/overlays/toast'
import { addToast, toasts, type ToastType } from '@/renderer/ui/overlays/toast-store'
import { runCommand, type Command } from './run-command'
import { commandsUnderWay, isBusy, isLocked, isSwitching, isUnconfirmed, isUnderWay } from './under-way'

vi.mock('@/renderer/ui/overlays/toast', () => ({
  toast: { success: vi.fn(), error: vi.fn(), warning: vi.fn(), info: vi.fn() },
}))
vi.mock('@/renderer/ui/overlays/confirm', () => ({ confirmDialog: vi.fn() }))

/**
 * Without an argument no time passes, but promises that are ready get to run their callbacks.
 */
const later = (ms = 0) => vi.advanceTimersByTimeAsync(ms)
const ok = { code: 0 }
const refused = { code: 1, message: '柜台繁忙' }
/**
 * A function, so that the rejection is made only when the command asks for it; a rejected promise
 * lying around would be reported as unhandled.
 */
const lost = () => Promise.reject(Object.assign(new Error(), { isAxiosError: true, outcome: 'unknown' }))
const unsent = () => Promise.reject(Object.assign(new Error(), { isAxiosError: true, outcome: 'not sent' }))
/**
 * The backend answered with an error. Unlike a refusal, this leaves open whether the command was
 * carried out.
 */
const broken = (data: object) => () =>
  Promise.reject(Object.assign(new Error(), { isAxiosError: true, outcome: 'broke', response: { data } }))
const never = () => new Promise<never>(() => undefined)
/** The state never shows the effect. */
const notShown = async () => false

/**
 * Each expected text begins with the kind of its toast, as the mocks record it in `said`.
 */
const HANGS = 'info: 请求仍在处理，收到结果后会通知您'
const CHECKED = 'warning: 沪铜：改单结果未知，正在核对实际状态'
const UNKNOWN = 'warning: 沪铜：改单结果未知，可能已经生效，请核对后再操作'
const LATE = 'warning: 沪铜：较早的改单请求刚刚完成，可能影响之后的操作，请核对当前状态'
const said: string[] = []

beforeEach(() => {
  vi.useFakeTimers()
  said.length = 0
  toasts.clear()
  // The mocked toasts note their text and still enter the real store, so a test can see both what
  // was ever said and what is left on screen.
  for (const [kind, show] of Object.entries(toast)) {
    vi.mocked(show).mockImplementation((text) => {
      said.push(`${kind}: ${text}`)
      addToast(kind as ToastType, text)
    })
  }
})
// Some commands here never get a response; they would still count as under way in the next test.
afterEach(() => {
  vi.useRealTimers()
  commandsUnderWay.clear()
})

let count = 0
/** Runs commands on a record of its own. `outcomes` are those that have ended, in their order. */
function onRecord(common: Partial<Command> = {}) {
  // All these keys begin with the word "change", so a stop with `ends: 'change'` covers every
  // record, while "change unit 1" doesn't cover "change unit 12": `isEndedBy` compares whole
  // words.
  const key = `change unit ${++count}`
  const outcomes: string[] = []
  const ids: string[] = []
  const run = (options: Partial<Command> = {}) => {
    const { send = async () => ok, ...others } = { ...common, ...options }
    const command: Command = {
      key,
      // The two texts show how the success became known: there is no message when the state has
      // shown it instead of a response.
      done: (message) => (message === undefined ? '状态已改变' : '已完成'),
      failed: '改单失败',
      subject: { name: '沪铜', isShown: () => true },
      ...others,
      // Notes the id just when a request leaves. A press that is held back adds none, so the
      // length of `ids` is the number of requests sent.
      send: (intent) => {
        ids.push(intent.id)
        return send(intent)
      },
    }
    // Not awaited, so a test can press again meanwhile. A command that is still open has no entry
    // in `outcomes`.
    void runCommand(command).then((outcome) => outcomes.push(outcome))
  }
  return { key, outcomes, ids, run }
}

/** A request that is answered by hand. */
function held() {
  // The promise runs its function at once, so `answer` is the real resolver before `held` returns.
  // Every call of `send` gets the same response.
  let answer = (_response: object) => {}
  const response = new Promise<never>((resolve) => (answer = resolve as never))
  return { send: () => response, answer: (body: object) => answer(body) }
}

describe('how a command ends', () => {
  // Each row holds the case, the options, the toasts in their order and the outcome. Only a
  // refusal, a request that never left or a reason given by the state makes a command "failed";
  // wherever it may have been carried out unseen, it is "unknown".
  test.each<[string, Partial<Command>, string[], string]>([
    ['with a response of success', {}, ['success: 已完成'], 'done'],
    ['with a refusal', { send: async () => refused }, ['error: 沪铜：改单失败，柜台繁忙'], 'failed'],
    ['without having left', { send: unsent }, ['error: 沪铜：改单失败：本地服务没有响应'], 'failed'],
    ['with a lost response', { send: lost }, [UNKNOWN], 'unknown'],
    ['with a backend that breaks', { send: broken({}) }, [UNKNOWN], 'unknown'],
    ['with a backend that says why it breaks', { send: broken(refused) }, [`${UNKNOWN}（柜台繁忙）`], 'unknown'],
    [
      'with a lost response and a state that shows it',
      { send: lost, check: async () => true },
      [CHECKED, 'info: 状态已改变'],
      'done',
    ],
    [
      'with a lost response and a state that never shows it',
      { send: lost, check: notShown },
      [CHECKED, UNKNOWN],
      'unknown',
    ],
    ['with a lost response and a read that hangs', { send: lost, check: never }, [CHECKED, UNKNOWN], 'unknown'],
    ['with a lost response and a read that fails', { send: lost, check: lost }, [CHECKED, UNKNOWN], 'unknown'],
    ['without a response', { send: never }, [HANGS, UNKNOWN], 'unknown'],
    [
      'without a response, though the state shows it',
      { send: never, check: async () => true },
      [HANGS, 'info: 状态已改变'],
      'done',
    ],
    [
      'without a response, and the state says why it failed',
      { send: never, check: async () => '缺少行情' },
      [HANGS, 'error: 沪铜：改单失败，缺少行情'],
      'failed',
    ],
    ['accepted, but never shown', { check: notShown, late: { text: '超时' } }, ['warning: 沪铜：超时'], 'unknown'],
    [
      'accepted, and the state says why it failed',
      { check: async () => '缺少行情', late: { text: '超时' } },
      ['error: 沪铜：改单失败，缺少行情'],
      'failed',
    ],
  ])('%s', async (_case, options, texts, outcome) => {
    const { key, run, outcomes } = onRecord(options)
    run()
    // Longer than the lock of ten seconds and the wait of about thirty, so even a request that
    // hangs has its outcome by now.
    await later(40_000)
    expect({ said, outcomes, isBusy: isBusy(key), isUnderWay: isUnderWay(key) }).toEqual({
      said: texts,
      outcomes: [outcome],
      isBusy: false,
      isUnderWay: false,
    })
  })
})

// A message that already names the action stands alone, and one that ends in "失败" gets only the
// action in front, so the failure isn't said twice. Anything else follows the command's own
// sentence. A full stop at the end is dropped before `goesOn` is added, so "柜台繁忙." gives a single
// "。".
test.each([
  ['', '改单失败'],
  ['改单数量无效', '改单数量无效'],
  ['撤单失败', '改单：撤单失败'],
  ['柜台繁忙', '改单失败，柜台繁忙。策略仍在交易', '策略仍在交易'],
  ['柜台繁忙.', '改单失败，柜台繁忙。策略仍在交易', '策略仍在交易'],
])('the refusal "%s" reads "%s"', async (message, text, goesOn?: string) => {
  onRecord({ send: async () => ({ code: 1, message }), goesOn }).run()
  await later()
  expect(said).toEqual([`error: 沪铜：${text}`])
})

test('a command locks its dialog for ten seconds and its record until it ends, and is not sent twice', async () => {
  const { send, answer } = held()
  const { key, run, ids, outcomes } = onRecord({ send })
  run()
  // One millisecond before the end of the lock; the next millisecond frees the dialog, but not the
  // record.
  await later(LOCK_MS - 1)
  expect(isLocked(key)).toBe(true)
  await later(1)
  run()
  expect({ isLocked: isLocked(key), isBusy: isBusy(key), sent: ids.length }).toEqual({
    isLocked: false,
    isBusy: true,
    sent: 1,
  })
  answer(ok)
  await later()
  // The second press ends first, as "over" and without a request; the first one ends with its
  // response.
  expect({ isBusy: isBusy(key), outcomes }).toEqual({ isBusy: false, outcomes: ['over', 'done'] })
})

// The read of the page never returns here. The user still gets the success and the caller its
// outcome at once, while the record is freed after thirty seconds at the latest.
test('a success is told before the page is read again, and keeps the record busy until then, but not for good', async () => {
  const { key, run, outcomes } = onRecord({ refresh: never })
  run()
  await later()
  expect({ said, outcomes, isBusy: isBusy(key) }).toEqual({
    said: ['success: 已完成'],
    outcomes: ['done'],
    isBusy: true,
  })
  await later(30_000)
  expect(isBusy(key)).toBe(false)
})

// Unlike after a success, the record doesn't wait for the page, so the user can correct the order
// and press again.
test('a refusal frees the record at once, also while the page cannot be read', async () => {
  const { key, run } = onRecord({ send: async () => refused, refresh: never })
  run()
  await later()
  expect(isUnderWay(key)).toBe(false)
})

test('an outcome takes away the earlier warnings about its command, which would wait for an absent user', async () => {
  const { run } = onRecord()
  run({ send: async () => refused })
  await later()
  run({ send: lost, check: async () => true })
  await later()
  expect(said.slice(0, 2)).toEqual(['error: 沪铜：改单失败，柜台繁忙', CHECKED])
  // The store is keyed by text. Both the refusal of the first press and the warning of the second
  // are gone, and only the outcome is left.
  expect([...toasts.keys()]).toEqual(['状态已改变'])
})

test("a system clock that is set back doesn't prolong the wait", async () => {
  const { key, run } = onRecord({ send: lost, check: notShown })
  run()
  await later(5000)
  // A deadline compared with `Date.now()` would now lie an hour further off. 5 and 26 seconds have
  // passed in all, just more than the wait of thirty.
  vi.setSystemTime(Date.now() - 3600_000)
  await later(26_000)
  expect(isBusy(key)).toBe(false)
})

describe('a response that comes after the end', () => {
  test.each([
    ['is told with the name of the record', ok, LATE],
    ['is told when it is a refusal', refused, 'warning: 沪铜：较早的改单请求未成功：柜台繁忙'],
  ])('%s', async (_case, body, text) => {
    const { send, answer } = held()
    vi.spyOn(console, 'error').mockImplementation(() => undefined)
    // A page that cannot be read says nothing about the command.
    const refresh = vi.fn(() => Promise.reject(new Error('读取失败')))
    const { run } = onRecord({ send, refresh })
    run()
    await later(40_000)
    // Forgets the reads made before the outcome; only those caused by the late response count.
    refresh.mockClear()
    answer(body)
    await later()
    // A late success may have changed what the page shows, so it is read again once. A refusal
    // changed nothing and causes no read.
    expect({ last: said.at(-1), reads: refresh.mock.calls.length }).toEqual({ last: text, reads: body === ok ? 1 : 0 })
  })

  // The user already knows of the success, so the response brings no news, and even a refusal
  // isn't told against what the state has shown.
  test.each([ok, refused])('says nothing when the state has shown the success: %j', async (body) => {
    const { send, answer } = held()
    const { run } = onRecord({ send, check: async () => true })
    run()
    await later(LOCK_MS)
    answer(body)
    await later()
    expect(said).toEqual([HANGS, 'info: 状态已改变'])
  })
})

describe('a stop', () => {
  // Two records, as a start and its stop have different keys; `ends` ties the stop to the start.
  const stops = () => {
    const start = onRecord()
    return { start, stop: onRecord({ ends: start.key }) }
  }

  test.each([0, 1])('is sent again after ten seconds; response %i of success tells it, once', async (first) => {
    const { start, stop } = stops()
    const requests = [held(), held()]
    stop.run(requests[0])
    await later(LOCK_MS - 1)
    // Still within the lock: this press isn't sent and ends as "over".
    stop.run(requests[1])
    expect(stop.ids).toHaveLength(1)
    await later(1)
    // With true it asks for a running strategy, whose next press is a stop, with false for the
    // next start. After the lock the stop may be repeated, but a start has to wait for the open
    // stop.
    const isBlocked = (isRunning: boolean) => isSwitching(start.key, stop.key, isRunning)
    expect({ nextStop: isBlocked(true), nextStart: isBlocked(false) }).toEqual({ nextStop: false, nextStart: true })
    stop.run(requests[1])
    await later()
    requests[first]!.answer(ok)
    await later()
    // Of the two stops that were sent, one ends as "over" and one as "done", whichever request is
    // answered first. So the success is told once.
    expect(stop.outcomes).toEqual(['over', 'over', 'done'])
    // The other request is refused because the stop has already worked; that must not be told as a
    // failure.
    requests[1 - first]!.answer(refused)
    await later(60_000)
    expect({ said, isUnderWay: isUnderWay(stop.key) }).toEqual({ said: [HANGS, 'success: 已完成'], isUnderWay: false })
  })

  // No time passes here: a stop does no harm twice, so the record doesn't stay blocked while the
  // state is still being checked.
  test('can be sent again as soon as its response is lost', async () => {
    const { stop } = stops()
    stop.run({ send: lost, check: notShown })
    await later()
    expect(isBusy(stop.key)).toBe(false)
  })

  // An order with a payload would become doubtful after these two answers. `noteAnswer` exempts a
  // stop from that, and a start without a payload is never stored by `intentOf`, so each press of
  // it is a new intent.
  test.each(['stop', 'start'] as const)(
    'or a start is sent again without a question after a lost response and a refusal: %s',
    async (action) => {
      const { run, outcomes } = stops()[action]
      for (const send of [lost, async () => refused, async () => ok]) {
        run({ send })
        await later()
      }
      expect(outcomes).toEqual(['unknown', 'failed', 'done'])
    },
  )

  // After a refused stop the user has to learn that trading goes on, even if the refusal comes
  // after the outcome.
  test('that is refused only after its end says what goes on', async () => {
    const { send, answer } = held()
    stops().stop.run({ send, goesOn: '策略仍在交易' })
    await later(40_000)
    answer(refused)
    await later()
    expect(said.at(-1)).toBe('warning: 沪铜：较早的改单请求未成功：柜台繁忙。策略仍在交易')
  })

  // The key "change" is shorter than what this stop ends, so the start goes on waiting and its
  // success is told. The stop itself is silent, as its text is empty.
  test('of one record does not concern a start of everything', async () => {
    const { send, answer } = held()
    onRecord({ key: 'change' }).run({ send })
    stops().stop.run({ done: () => '' })
    answer(ok)
    await later()
    expect(said).toEqual(['success: 已完成'])
  })

  // The second value is what the hanging stop ends. A new start takes back the stop's last word in
  // both directions: that of "start 1" after a stop of all, and that of "start" after a stop of
  // one.
  test.each<[string, string, (stop: ReturnType<typeof onRecord>, answer: () => void) => void]>([
    ['its late response', 'start', (_stop, answer) => answer()],
    ['another one that succeeds', 'start', (stop) => stop.run()],
    ['a new start of one record', 'start', () => onRecord({ key: 'start 1' }).run()],
    ['a new start of everything', 'start 1', () => onRecord({ key: 'start' }).run()],
  ])('without a response is unconfirmed until %s', async (_case, ends, confirm) => {
    const { send, answer } = held()
    const stop = onRecord({ ends })
    stop.run({ send })
    await later(40_000)
    expect(isUnconfirmed(stop.key)).toBe(true)
    confirm(stop, () => answer(ok))
    await later()
    expect(isUnconfirmed(stop.key)).toBe(false)
  })

  test('that is answered only after its end still ends the wait for a start', async () => {
    const { start, stop } = stops()
    const { send, answer } = held()
    // Accepted, but the state would be watched for 60 seconds; the stop's response after 40 has to
    // end that early.
    start.run({ check: notShown, late: { text: '超时', afterMs: 60_000 } })
    await later()
    stop.run({ send })
    await later(40_000)
    answer(ok)
    await later()
    expect(start.outcomes).toEqual(['over'])
  })

  test('ends the wait for a start, whose late response is still told', async () => {
    const { start, stop } = stops()
    const { send, answer } = held()
    start.run({ send })
    stop.run()
    await later(60_000)
    // Only the stop is told. The start is no longer waited for, although its request is still
    // open.
    expect({ said, isUnderWay: isUnderWay(start.key) }).toEqual({ said: ['success: 已完成'], isUnderWay: false })
    answer(ok)
    await later()
    // The start took effect after the stop, so the strategy may be running against the user's last
    // word; hence the warning.
    expect(said.slice(1)).toEqual([LATE])
  })

  // A late success of a stop matters only if something was started since, which it may have
  // stopped as well.
  test.each([
    ['only after a later start, warns', 1, [LATE]],
    ['and nothing was started since, says nothing', 0, []],
  ])('that is answered late, %s', async (_case, starts, texts) => {
    const { start, stop } = stops()
    const { send, answer } = held()
    stop.run({ send, check: async () => true })
    await later(LOCK_MS)
    for (let time = 0; time < starts; time++) start.run()
    await later()
    // Drops the texts of the stop and of the new start; what remains comes from the late response.
    said.length = 0
    answer(ok)
    await later()
    expect(said).toEqual(texts)
  })

  // `intentOf` forgets the stop once its record is started again. The second stop is therefore
  // another intent, and the first one's response must not end it: `outcomes` keeps a single
  // "done".
  test('of what was started again is not told by the late response to an earlier stop', async () => {
    const { start, stop } = stops()
    const { send, answer } = held()
    stop.run({ send, check: async () => true })
    await later(LOCK_MS)
    start.run()
    await later()
    stop.run({ send: never })
    answer(ok)
    await later()
    expect(stop.outcomes).toEqual(['done'])
  })

  test('of everything ends the wait for all starts that were sent before it, and for no later one', async () => {
    const requests = [held(), held(), held()]
    const [slow, unconfirmed, next] = requests.map(({ send }) => onRecord({ send }))
    const { send, answer } = held()
    slow!.run()
    // This start is accepted and waits only for the state to show it, while `slow` has no response
    // at all. The stop has to end both waits.
    unconfirmed!.run({ send: async () => ok, check: notShown, late: { text: '超时' } })
    await later()
    onRecord({ key: 'emergency', ends: 'change', send }).run()
    // Pressed after the stop but before its response. The order of the presses counts, so this
    // start goes on.
    next!.run()
    answer(ok)
    await later()
    const underWay = [slow, unconfirmed, next].map((start) => isUnderWay(start!.key))
    expect({ underWay, outcomes: unconfirmed!.outcomes }).toEqual({
      underWay: [false, false, true],
      outcomes: ['over'],
    })
    requests[0]!.answer(ok)
    requests[2]!.answer(ok)
    await later(60_000)
    // In order: the stop, the late response to `slow`, and the ordinary success of `next`. Nothing
    // more is said of the unconfirmed start.
    expect(said).toEqual(['success: 已完成', LATE, 'success: 已完成'])
  })

  // What counts is that the stop was asked for, not that it was answered, so the start's success
  // is told as a warning.
  test('is the last word, also while it has no response: a start that is done by then warns', async () => {
    const { start, stop } = stops()
    const { send, answer } = held()
    start.run({ send })
    stop.run({ send: never })
    answer(ok)
    await later()
    expect(said).toEqual([LATE])
  })

  // The start of `next` concerns only its own key. In `isStopWanted` the stop of "change"
  // therefore stays the last word on `earlier`; a single flag for all records would lose that.
  test('of everything concerns each start that was sent before it, also once another one follows', async () => {
    const [earlier, next] = [onRecord(), onRecord()]
    const { send, answer } = held()
    earlier.run({ send })
    onRecord({ key: 'emergency', ends: 'change' }).run({ send: never })
    next.run({ send: never })
    answer(ok)
    await later()
    expect(said).toEqual([LATE])
  })

  describe('of everything', () => {
    const AGAIN = 'warning: 沪铜：较早的改单请求刚刚完成，正在再次叫停'
    const stopAll = { key: 'emergency', ends: 'change', done: () => '' }
    // A read of the state that takes five seconds, so that a stop can fall between its beginning
    // and its end.
    const slow = () => new Promise((resolve) => setTimeout(resolve, 5000))
    function stoppable(options: Partial<Command>) {
      const start = onRecord(options)
      const ownStop = vi.fn(async () => ok)
      // The stop of this one record, sent without a press when it runs in spite of the stop of
      // everything. Its text of success is empty, so only the announcement shows up in `said`.
      const stoppedBy = { ...stopAll, key: `stop ${start.key}`, ends: start.key, send: ownStop, failed: '停止失败' }
      return { start: () => start.run({ stoppedBy }), ownStop }
    }

    test('is followed by the own stop of what the backend starts only later, also when something else is started', async () => {
      const { send, answer } = held()
      const { start, ownStop } = stoppable({ send })
      start()
      onRecord(stopAll).run()
      await later()
      // Another record's start must not count as taking back the stop for this one.
      onRecord().run({ done: () => '' })
      await later(60_000)
      answer(ok)
      await later(60_000)
      expect({ said, stops: ownStop.mock.calls.length }).toEqual({ said: [AGAIN], stops: 1 })
    })

    test('is followed by the own stop of what runs later, though its start was accepted before', async () => {
      let isRunning = false
      const { start, ownStop } = stoppable({ check: async () => isRunning, late: { text: '超时' } })
      start()
      await later()
      onRecord(stopAll).run()
      // The stop has ended the start's wait for the user, but the state is watched on: the
      // strategy begins to run 20 seconds later.
      await later(20_000)
      isRunning = true
      await later(1000)
      // It runs for a second only, which must be enough to be noticed, and must lead to one stop,
      // not several.
      isRunning = false
      await later(60_000)
      expect({ said, stops: ownStop.mock.calls.length }).toEqual({ said: [AGAIN], stops: 1 })
    })

    test('is followed by the own stop of what began to run during a slow read that had begun before', async () => {
      let isRunning = false
      // Gives the state at the end of the read. The first read begins before the stop and ends
      // after it, but `isRunning` stays true, so a read begun after the stop shows it too.
      const check = () => slow().then(() => isRunning)
      const { start, ownStop } = stoppable({ check, done: () => '' })
      start()
      await later(1000)
      onRecord(stopAll).run()
      await later(1000)
      isRunning = true
      await later(60_000)
      expect({ said, stops: ownStop.mock.calls.length }).toEqual({ said: [AGAIN], stops: 1 })
    })

    test('is followed by no other stop because of a read that had begun before its response', async () => {
      let isRunning = true
      const check = async () => {
        // Takes the state at the beginning of the read and delivers it five seconds later, so a
        // result can be out of date when it arrives.
        const state = isRunning
        await slow()
        return state
      }
      const { start, ownStop } = stoppable({ check, done: () => '' })
      start()
      await later(1000)
      const { send, answer } = held()
      onRecord({ ...stopAll, send }).run()
      // A read that began while the strategy was running is still open when the stop is answered.
      // Its "running" is older than the stop and must not cause another one.
      await later(6000)
      isRunning = false
      answer(ok)
      await later(60_000)
      expect({ said, stops: ownStop.mock.calls.length }).toEqual({ said: [], stops: 0 })
    })

    test('is followed by one own stop of what was started twice, while reads are slow', async () => {
      let isRunning = false
      const check = async () => {
        const state = isRunning
        await slow()
        return state
      }
      const { start, ownStop } = stoppable({ check, done: () => '' })
      ownStop.mockImplementation(async () => {
        isRunning = false
        return ok
      })
      // Start and stop of everything, twice, two seconds apart while a read takes five. Both
      // starts are watched, but together they may send one own stop only.
      for (const _time of [1, 2]) {
        start()
        await later(2000)
        onRecord(stopAll).run()
        await later()
      }
      // The own stop sets this back to false, yet reads begun earlier still deliver true
      // afterwards; they must not set off a second stop.
      isRunning = true
      await later(60_000)
      expect({ said, stops: ownStop.mock.calls.length }).toEqual({ said: [AGAIN], stops: 1 })
    })

    test('is followed by one own stop at a time, though a late response and the state both ask for it', async () => {
      const { send, answer } = held()
      // The state shows the strategy as soon as the late response has been announced, so both ask
      // for the stop almost together.
      const { start, ownStop } = stoppable({ send, check: async () => said.length > 0 })
      // Never answered, so the first own stop is still under way when the second reason turns up.
      ownStop.mockImplementation(never)
      start()
      onRecord(stopAll).run()
      await later()
      answer(ok)
      await later(2000)
      expect({ said, stops: ownStop.mock.calls.length }).toEqual({ said: [AGAIN], stops: 1 })
    })

    test('does not concern what was started again since', async () => {
      const { send, answer } = held()
      let isRunning = false
      const { start, ownStop } = stoppable({ send, check: async () => isRunning })
      start()
      onRecord(stopAll).run()
      await later()
      // The user's last word is a start again, so neither the late response nor the running state
      // may lead to a stop.
      start()
      isRunning = true
      answer(ok)
      await later(60_000)
      expect(ownStop).not.toHaveBeenCalled()
    })
  })

  test('of everything is overtaken by any start', async () => {
    const { send, answer } = held()
    const everything = onRecord({ key: 'emergency', ends: 'change', send, check: async () => true })
    everything.run()
    await later(LOCK_MS)
    // A different record is enough here: the late stop of everything may have stopped this one as
    // well, so the user is warned.
    onRecord().run()
    await later()
    answer(ok)
    await later()
    expect(said.at(-1)).toBe(LATE)
  })
})

describe('an order', () => {
  // With a payload an intent is stored, so a repetition can find it and carry its id.
  const payload = { lots: 2 }

  test.each<[string, Partial<Command>, boolean]>([
    ['lost', { send: lost }, true],
    ['missing', { send: never }, true],
    ['a refusal', { send: async () => refused }, false],
    ['a success', {}, false],
    ['lost, but the state shows the success', { send: lost, check: async () => true }, false],
    ['missing, but the state shows the success', { send: never, check: async () => true }, false],
  ])('is repeated with the same id when the response was %s: %s', async (_case, options, isKept) => {
    const { run, ids } = onRecord({ payload })
    run(options)
    await later(40_000)
    // Other figures make another order with an id of its own, and leave the first intent as it is.
    run({ payload: { lots: 3 } })
    await later()
    run()
    expect(ids[1]).not.toBe(ids[0])
    // The third press has the first one's payload. It gets the old id only if the first order may
    // still have been carried out unseen; a refusal or a success that became known has removed the
    // intent.
    expect(ids[2] === ids[0]).toBe(isKept)
  })

  test('keeps its id while a repetition is unanswered, so that a third press orders nothing twice', async () => {
    const { send, answer } = held()
    const { run, ids, outcomes } = onRecord({ payload })
    run({ send })
    await later(40_000)
    run({ send: never })
    answer(ok)
    await later()
    // The late answer to the first request ends the second press, as both want the same thing.
    expect(outcomes).toEqual(['unknown', 'done'])
    run()
    // In `noteAnswer` the accepted attempt is neither the latest nor the last one open, so the
    // intent stays. The third press carries the same id, by which the backend can know it as a
    // repetition.
    expect(new Set(ids).size).toBe(1)
  })

  test('is another one after a repetition that succeeded, also while the first request still hangs', async () => {
    const { run, ids } = onRecord({ payload })
    for (const send of [never, async () => ok, async () => ok]) {
      run({ send })
      await later(40_000)
    }
    // Each number is the first press with that id. The success belongs to the latest attempt,
    // which settles the intent although one request is still open: press 3 is a new order.
    expect(ids.map((id) => ids.indexOf(id))).toEqual([0, 0, 2])
  })

  test('keeps its id when a repetition is refused while the first request may still be carried out', async () => {
    const { send, answer } = held()
    const { run, ids } = onRecord({ payload })
    run({ send })
    await later(40_000)
    for (const _press of [2, 3]) {
      // The first request is still open, so these refusals speak only for themselves and the id is
      // kept.
      run({ send: async () => refused })
      await later()
    }
    answer(ok)
    await later()
    run()
    // The late success leaves no attempt open and settles the intent, so only the fourth press
    // gets a new id.
    expect(ids.map((id) => id === ids[0])).toEqual([true, true, true, false])
  })

  test('keeps its id when the first request is refused, but its lost repetition may have been carried out', async () => {
    const { send, answer } = held()
    const { run, ids } = onRecord({ payload })
    run({ send })
    await later(40_000)
    run({ send: lost })
    answer(refused)
    await later()
    run()
    // The refusal belongs to the first attempt, not the latest, and the latest was lost. Dropping
    // the id here could order twice.
    expect(new Set(ids).size).toBe(1)
  })

  test('keeps its id when its response was lost and the backend was away at the repetition', async () => {
    const { run, ids } = onRecord({ payload })
    // A request that never left says nothing about the lost one, so the third press still has to
    // repeat its id.
    for (const send of [lost, unsent, async () => ok]) {
      run({ send })
      await later()
    }
    expect(new Set(ids).size).toBe(1)
  })

  test('that may have been carried out, although its repetition was refused, gets a new id only if the user wants it', async () => {
    const { run, ids, outcomes } = onRecord({ payload })
    const press = async (send: Command['send']) => {
      run({ send })
      await later()
    }
    await press(lost)
    // Lost, then refused: the intent becomes doubtful, and the next press asks the user first.
    await press(async () => refused)
    for (const isSure of [false, true]) {
      vi.mocked(confirmDialog).mockResolvedValueOnce(isSure)
      await press(async () => refused)
    }
    await press(async () => ok)
    expect(outcomes).toEqual(['unknown', 'failed', 'over', 'failed', 'done'])
    // Five presses but four requests, as the declined question sent nothing. The confirmed press
    // gets a new id. Its refusal is plain, with nothing lost before it, so the last press gets
    // another one without a question.
    expect(ids.map((id) => ids.indexOf(id))).toEqual([0, 0, 2, 3])
    expect(confirmDialog).toHaveBeenCalledTimes(2)
  })

  test('keeps its id when the backend breaks, and is asked about before another one when that goes on', async () => {
    // Forgets the calls and answers of the test before, which would count below.
    vi.mocked(confirmDialog).mockReset().mockResolvedValue(true)
    const { run, ids } = onRecord({ payload, send: broken(refused) })
    for (const _press of [1, 2, 3]) {
      run()
      await later()
    }
    // The first break only marks the order as perhaps done, and the second press repeats its id.
    // That one breaks too, which makes the order doubtful, so the third press is confirmed and
    // gets a new id.
    expect(ids.map((id) => ids.indexOf(id))).toEqual([0, 0, 2])
    expect(confirmDialog).toHaveBeenCalledTimes(1)
  })

  test('with other figures is asked about while an earlier one for the same may be carried out', async () => {
    vi.mocked(confirmDialog).mockReset().mockResolvedValue(false)
    const { run, ids } = onRecord({ occasion: 'opened at 9' })
    const press = async (options: Partial<Command>) => {
      run(options)
      await later(40_000)
    }
    // Refused, so it is settled and causes no question. The next one hangs and does.
    await press({ payload: 1, send: async () => refused })
    await press({ payload: 2, send: never })
    await press({ payload: 3 })
    // The third press was asked about and declined, so two requests were sent.
    expect({ sent: ids.length, asked: vi.mocked(confirmDialog).mock.calls.length }).toEqual({ sent: 2, asked: 1 })
    // Another occasion is another order, so it is sent without a question although the second
    // press is still open.
    await press({ payload: 3, occasion: 'opened at 10' })
    vi.mocked(confirmDialog).mockResolvedValue(true)
    for (const _press of [1, 2]) await press({ payload: 3 })
    // Three more were sent, but only one was asked about: once the user has agreed, the hanging
    // order raises no further question for the same occasion.
    expect({ sent: ids.length, asked: vi.mocked(confirmDialog).mock.calls.length }).toEqual({ sent: 5, asked: 2 })
  })

  test('is asked about once, however often it is pressed meanwhile', async () => {
    // The question stays open, so the press with payload 3 comes while that for payload 2 still
    // waits. It ends as "over" instead of opening a second dialog.
    vi.mocked(confirmDialog).mockReset().mockReturnValue(never())
    const { run, outcomes } = onRecord({ occasion: 'deposit' })
    run({ payload: 1, send: lost })
    await later(40_000)
    for (const payload of [2, 3]) {
      run({ payload })
      await later()
    }
    expect({ outcomes, asked: vi.mocked(confirmDialog).mock.calls.length }).toEqual({
      outcomes: ['unknown', 'over'],
      asked: 1,
    })
  })
})

test.each([
  ['exists by now', true, 1],
  ['does not exist', false, 2],
  ['cannot be looked up', undefined, 1],
])('a creation without a response is sent again only if its record %s', async (_case, isFound, times) => {
  const { run, ids, outcomes } = onRecord({ creates: {} })
  // Finds nothing until two texts are out, that the request hangs and that its result is unknown;
  // so the first press ends as "unknown". After that it answers as the case says, and `lost()`
  // stands for a failing look-up.
  run({ send: never, check: async () => (ids.length > 0 && said.length > 1 ? (isFound ?? lost()) : false) })
  await later(40_000)
  // This check never finds anything, so it can only be the first press's own check that finds the
  // record and keeps the second from being sent. If the look-up fails, nothing is sent either, as
  // the record might exist.
  run({ check: notShown })
  await later(40_000)
  expect({ sent: ids.length, last: outcomes.at(-1) }).toEqual({
    sent: times,
    last: isFound === undefined ? 'unknown' : 'done',
  })
})

test('a creation that was changed after a lost response is not called done when only the first one is', async () => {
  const { run, ids } = onRecord()
  // True once the check and the unknown result have been told, which is after the first press has
  // ended.
  const check = async () => said.length > 1
  run({ creates: { capital: 1000 }, send: lost, check })
  await later(40_000)
  run({ creates: { capital: 2000 }, check })
  await later()
  // The record that exists has a capital of 1000, not 2000. The second press isn't sent, and the
  // user is warned of the earlier one instead of being told of a success.
  expect({ sent: ids.length, last: said.at(-1) }).toEqual({ sent: 1, last: LATE })
})

test('after a creation that was told late, the next one is another', async () => {
  const { send, answer } = held()
  // The state shows the record from the moment its late success is told. The next press must not
  // take it for its own result and has to send a second request.
  const { run, ids, outcomes } = onRecord({ creates: {}, check: async () => said.includes(LATE) })
  run({ send })
  await later(40_000)
  answer(ok)
  await later()
  run()
  await later()
  expect({ sent: ids.length, outcomes, last: said.at(-1) }).toEqual({
    sent: 2,
    outcomes: ['unknown', 'done'],
    last: 'success: 已完成',
  })
})

test('after a lost creation that was repeated with success, each next one is sent', async () => {
  let exists = false
  const { run, ids } = onRecord({ creates: {}, check: async () => exists })
  for (const send of [lost, async () => ok, async () => ok, async () => ok]) {
    run({ send })
    await later(40_000)
    // Still false after the lost request, so the second press is sent; true from then on.
    exists = ids.length > 1
  }
  // The success of the second press settles the doubt about the first. Otherwise presses 3 and 4
  // would find the existing record and be held back.
  expect(ids).toHaveLength(4)
})
