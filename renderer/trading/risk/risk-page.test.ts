/*
 * Drives the risk page and the threshold form against a fake backend, after two checks of the pure
 * text functions. `respond` sets the answer for a path, `later` lets time pass, and `toasts` and
 * `writes()` show what the user was told and what was sent. Several tests replace an answer
 * between two steps, so the order of `respond` and the calls is part of what they check. Calls
 * that are started with `void` are meant to be under way while the next step runs.
 */
import { expect, test, vi } from 'vitest'
import {
  after,
  cellsOf,
  figuresOf,
  later,
  ok,
  onPage,
  refused,
  respond,
  toasts,
  writes,
} from '@/renderer/trading/testing/fake-backend'
import { readConfiguration, readRiskOverview } from '@/renderer/trading/api/risk/records'
import { CONFIGURATION_COLUMNS, eventHandling, eventType, riskCounters, scopeName } from './risk-texts'
import { useRiskPage } from './use-risk-page'
import { useThresholdForm } from './use-threshold-form'

/**
 * The two ids differ so that a request path shows which one was used: 4 belongs in it, not 9. It
 * has no limits, so the threshold form has to fill in its own.
 */
const account = { scopeType: 'REAL_ACCOUNT', objectId: 9, realAccountId: 4, configurationEnabled: true } as const

test('each figure shows its own field', () => {
  const counts = { stoppedStrategyCount: 1, nearThresholdCount: '2', todayInterceptCount: 3, pendingDifferenceCount: 4 }
  expect(figuresOf(riskCounters(readRiskOverview(counts)))).toBe(
    '已停止策略 1 | 临近阈值 2 | 今日拦截 3 | 待处理差值 4',
  )
  // The sign is dropped and trailing zeros are cut: -0.125 becomes 12.5%, and 1 becomes 100%
  // rather than 100.000000000000%.
  const row = readConfiguration({ ...account, dailyLossLimit: '-0.125', marginRatioLimit: 1, accountName: '主力 88' })
  expect(cellsOf(CONFIGURATION_COLUMNS, row)).toBe('单日止损线 12.5% | 保证金上限 100%')
  // A code is added only when the name does not contain it already: 88 is part of "主力 88", 99 is
  // not.
  expect(['88', '99'].map((accountCode) => scopeName({ ...row, accountCode }))).toEqual(['主力 88', '主力 88 · 99'])
})

// Several rows fit more than one rule, which pins the order of the checks. A self-trade difference
// is a difference, a self-trade reject is an interception, and a rejected order stays one although
// its severity is WARNING.
test.each([
  [{ eventType: 'self_trade_difference' }, '差值', '待放行'],
  [{ eventCategory: 'INVARIANT', handlingStatus: 'resolved' }, '差值', '已处理'],
  [{ eventType: 'SELF_TRADE_REJECT', decision: 'reject' }, '拦截', '已拦下'],
  [{ eventType: 'ORDER_REJECTED', severity: 'WARNING', decision: 'REJECT' }, '拒单', '拒单'],
  [{ severity: 'WARNING', handlingStatus: 'ACKNOWLEDGED', decision: 'REJECT' }, '预警', '待处理'],
  [{ severity: 'CRITICAL', handlingStatus: 'PENDING' }, '急停', '待确认'],
  [{}, '拦截', '已记录'],
])('the event %o is "%s", "%s"', (event, type, handling) => {
  expect({ eventType: eventType(event), text: eventHandling(event).text }).toEqual({ eventType: type, text: handling })
})

test('reads that succeed apply beside failed ones, which do not pass for empty lists, and the emergency stop no longer trusts an old zero', async () => {
  const page = onPage(useRiskPage)
  respond('/overview', () => ok({ runningStrategyCount: 0, stoppedStrategyCount: 5 }))
  await page.load()
  expect(page.runningCount.value).toBe(0)

  respond('/overview', () => refused())
  respond('/events', () => refused('第二个失败'))
  respond('/configurations', () => after(100, ok({ records: [account] })))
  // The two are awaited together because the refresh cannot end before the 100 ms of the
  // configurations have passed.
  await Promise.all([page.refresh(), later(100)])
  // Two reads failed but one message is shown; the second failure is kept with the events, where
  // it tells a failed list from an empty one.
  expect(toasts).toEqual(['error: 概览失败'])
  expect({ total: page.events.total.value, failure: page.events.reads.failure }).toEqual({
    total: 0,
    failure: '第二个失败',
  })
  // The count of 5 comes from the first read: a failed read leaves the older overview in place.
  expect({
    total: page.configurations.total.value,
    stoppedStrategyCount: page.overview.data.value?.stoppedStrategyCount,
  }).toEqual({ total: 1, stoppedStrategyCount: 5 })
  // The same old overview says that 0 strategies run, but a stop must not rely on that. The count
  // becomes undefined, and the question speaks of all running strategies.
  expect({ runningCount: page.runningCount.value, stopSentence: page.stopSentence.value }).toEqual({
    runningCount: undefined,
    stopSentence: expect.stringContaining('全部运行中'),
  })
})

test('a toggle is sent once and changes the row only when it is accepted', async () => {
  const page = onPage(useRiskPage)
  // Stands for what the backend has stored; only an accepted toggle changes it.
  let configurationEnabled = true
  respond('/configurations', () => ok([{ ...account, configurationEnabled }]))
  await page.load()
  // Read before the change, and received after it.
  respond('/configurations', () => after(configurationEnabled ? 500 : 0, ok([{ ...account, configurationEnabled }])))
  // This read takes the old status along and arrives 500 ms later, when the toggle has long been
  // accepted.
  void page.refresh()
  respond('/configurationStatus', ({ enabled }) => {
    configurationEnabled = enabled === true
    return ok(configurationEnabled)
  })
  const isEnabled = () => page.configurations.rows.value[0]?.configurationEnabled
  // Both calls come before any response, so the second finds the row changing and sends nothing.
  await Promise.all([page.toggle(account), page.toggle(account)])
  expect(writes()).toEqual([
    ['/api/v1/riskAlerts/realAccounts/4/configurationStatus', { enabled: false, operator: '7' }],
  ])
  expect(isEnabled()).toBe(false)
  // The slow read has now arrived with the old status, which must not switch the row back on.
  await later(500)
  expect(isEnabled()).toBe(false)
  respond('/configurationStatus', () => refused())
  await page.toggle(page.configurations.rows.value[0]!)
  expect(isEnabled()).toBe(false)
  expect(toasts.at(-1)).toBe('error: 账号级：更新风控配置状态失败')
})

test('thresholds are edited as percents and sent as exact fractions', async () => {
  const [onSaved, reload] = [vi.fn(), vi.fn(async () => undefined)]
  const { form, save } = onPage(() =>
    useThresholdForm({ ...account, dailyLossLimit: 0.07, nearThresholdRatio: -0.7 }, { onSaved, reload }),
  )
  // In floating point 0.07 * 100 is 7.000000000000001, yet the field has to show 7. The margin is
  // missing from the record, so the form starts with 60.
  expect({ loss: form.loss, margin: form.margin }).toEqual({ loss: '7', margin: '60' })
  // The first two pairs are refused, one for an empty field and one for 100.1. The last is
  // accepted: 100 itself is still allowed.
  for (const [loss, margin] of [
    ['', '60'],
    ['1', '100.1'],
    ['1.1', '100'],
  ]) {
    Object.assign(form, { loss, margin })
    await save()
  }
  expect(toasts).toEqual([
    'warning: 单日止损线必须大于 0 且不超过 100%',
    'warning: 保证金占比上限必须大于 0 且不超过 100%',
    'success: 风控配置已保存',
  ])
  // 1.1 percent is sent as exactly 0.011, and the negative ratio of the record as 0.7. The status
  // travels with the limits, which is why a save and a toggle of one row must not overlap.
  const body = { dailyLossLimit: 0.011, marginRatioLimit: 1, nearThresholdRatio: 0.7, enabled: true, operator: '7' }
  expect(writes()).toEqual([['/api/v1/riskAlerts/realAccounts/4/thresholds', body]])
  // Once each for three attempts: a refused save neither reports success nor reads again.
  expect(onSaved).toHaveBeenCalledOnce()
  expect(reload).toHaveBeenCalledOnce()
})

test('the thresholds, which are sent with the old status, do not undo a change of status under way', async () => {
  const page = onPage(useRiskPage)
  respond('/configurations', () => ok([account]))
  respond('/thresholds', () => after(100, ok(null)))
  await page.load()
  const { save } = onPage(() => useThresholdForm(account, { onSaved: vi.fn(), reload: page.reloadThresholds }))
  void save()
  // Resolves without a request, because the save of the thresholds holds the row. The single write
  // counted below is that save.
  await page.toggle(account)
  expect(page.isChanging(account)).toBe(true)
  await later(100)
  expect(writes()).toHaveLength(1)
  expect(page.isChanging(account)).toBe(false)
})

test('the question of the emergency stop names what runs now, not what ran when the page was read', async () => {
  const page = onPage(useRiskPage)
  // The count is taken from the names, so the two cannot disagree.
  const running = (...names: string[]) =>
    ok({ runningStrategyCount: names.length, runningStrategies: names.map((name) => ({ name })) })
  respond('/overview', () => running('甲'))
  await page.load()
  respond('/overview', () => after(100, running('甲', '乙')))
  // Asking starts a new read of the overview. Until it arrives the sentence gives no number, as
  // the one strategy known so far may be out of date.
  page.askStop()
  expect(page.stopSentence.value).toContain('将立即急停全部运行中的策略，')
  await later(100)
  expect(page.stopSentence.value).toContain('将立即急停 2 个运行中的策略（甲、乙），')
  respond('/overview', () => running())
  // Nothing asks for this read: the page repeats it by itself within ten seconds.
  await later(10_000)
  expect(page.runningCount.value).toBe(0)
})

test('the events follow the counters, on the page that the user has turned to', async () => {
  const page = onPage(useRiskPage)
  let day = 1
  // The id tells both the day and the page: 202 is new data on page 2, while 102 would be stale
  // and 201 would mean that the user was sent back to page 1.
  respond('/events', (query) => ok({ items: [{ riskEventId: day * 100 + Number(query.page) }], totalPages: 3 }))
  await page.load()
  await page.turnEvents(2)
  day = 2
  await later(10_000)
  expect(page.events.rows.value).toMatchObject([{ riskEventId: 202 }])
})

test('an emergency stop that hangs can be sent again after ten seconds; its late response closes no new question', async () => {
  const page = onPage(useRiskPage)
  respond('/stopAll', () => after(20_000, ok(null)))
  page.askStop()
  void page.stopAll()
  // Dropped, since the first stop is still under way.
  void page.stopAll()
  await later(10_000)
  expect({ writeCount: writes().length, isStopping: page.isStopping.value }).toEqual({
    writeCount: 1,
    isStopping: false,
  })
  respond('/stopAll', () => ok(null))
  await page.stopAll()
  expect({ writeCount: writes().length, stopQuestion: page.stopQuestion.value }).toEqual({
    writeCount: 2,
    stopQuestion: undefined,
  })
  // A new question, ten seconds before the response to the first stop comes in. That response must
  // neither close it nor add a second message of success.
  page.askStop()
  await later(10_000)
  expect(page.stopQuestion.value).toBeDefined()
  expect(toasts.filter((text) => text.startsWith('success'))).toEqual(['success: 全部策略停止任务已提交'])
})

test('a stop whose outcome is unknown says so until the overview shows it; one that succeeds closes any open question', async () => {
  const page = onPage(useRiskPage)
  const running = (runningStrategyCount: number) => () => ok({ runningStrategyCount })
  respond('/overview', running(6))
  respond('/stopAll', () => after(60_000, ok(null)))
  page.askStop()
  void page.stopAll()
  await later(10_000)
  expect(page.stopSentence.value).toMatch(/^尚未确认停止/)
  // 45 seconds have passed and the overview still counts 6 running strategies, so the doubt stays
  // in the sentence.
  await later(35_000)
  expect(page.stopSentence.value).toMatch(/^尚未确认停止/)
  // The user closes the question and opens another. No second stop was sent, so the success that
  // arrives after 60 seconds answers this question too and closes it.
  page.stopQuestion.value = undefined
  page.askStop()
  await later(15_000)
  expect({ question: page.stopQuestion.value, last: toasts.at(-1) }).toEqual({
    question: undefined,
    last: 'success: 全部策略停止任务已提交',
  })
})
