/*
 * Tests how changes of rules are queued, replaced, reported and rolled back, through the global
 * and the unit dialog. A change to a rule waits for the one sent before it, and a newer change
 * takes the place of one that still waits. The tests therefore fix response times with `after`,
 * step through them with `later`, and compare what was sent with the messages and fields that
 * remain. Changes outlive their page, so time is run on after each test to let them end.
 */
import { afterEach, expect, test } from 'vitest'
import {
  after,
  later,
  leavePage,
  noResponse,
  ok,
  onPage,
  refused,
  respond,
  signOut,
  takeRequests,
  toasts,
  writes,
} from '@/renderer/trading/testing/fake-backend'
import { addToast, toasts as shownToasts } from '@/renderer/ui/overlays/toast-store'
import { useGlobalRules } from './use-global-rules'
import { useUnitRules } from './use-unit-rules'

const rule = (ruleKey: string, unit: string, ruleValue: number) => ({ ruleKey, unit, ruleValue, enabled: true })
// A change outlives its page, and also its test.
afterEach(() => later(100_000))

/**
 * In the order of sending and in stored units, across all rules that were written.
 */
const sentValues = () => writes().map(([, body]) => (body as { ruleValue: number }).ruleValue)

/**
 * The items come in another order than the dialog shows. The order count is listed first there,
 * which makes the quantity limit entry 1.
 */
async function openGlobalRules() {
  const guard = rule('SELF_TRADE_GUARD', 'BOOLEAN', 1)
  const hidden = rule('NON_TRADING_TIME_GUARD_ENABLED', 'BOOLEAN', 1)
  const items = [
    rule('MAX_ORDER_QUANTITY', 'LOT', 300),
    guard,
    hidden,
    rule('DAILY_ORDER_COUNT_LIMIT', 'COUNT_PER_DAY', 5),
  ]
  // The guard is in both lists but must be shown once; the other built-in rule must not be shown.
  respond('/globalRules', () => ok({ items, builtInRules: [guard, hidden] }))
  const dialog = onPage(useGlobalRules)
  await dialog.open()
  return { ...dialog, quantity: dialog.frequencyRules.value[1]! }
}

test('an empty global field is refused and restored, also by the toggle; a typed 0 is stored', async () => {
  const { frequencyRules, builtInRules, quantity, save, toggle } = await openGlobalRules()
  expect(frequencyRules.value.map(({ text }) => text)).toEqual(['5', '300'])
  expect(builtInRules.value).toHaveLength(1)
  // The toggle saves the field along with the switch, so an empty field stops it too and the
  // switch stays on.
  for (const commit of [save, toggle]) {
    quantity.text = ''
    await commit(quantity)
    expect(quantity).toMatchObject({ text: '300', enabled: true })
  }
  quantity.text = '0'
  await save(quantity)
  // The single 0 also proves that the two empty attempts sent nothing.
  expect(sentValues()).toEqual([0])
})

test('a refused global toggle rolls back and keeps the typed value', async () => {
  const { quantity, toggle } = await openGlobalRules()
  respond('/MAX_ORDER_QUANTITY', () => refused())
  quantity.text = '12'
  await toggle(quantity)
  // Only the switch goes back. The typed 12 stays for another try, while the message names the 300
  // that is still in force.
  expect({ enabled: quantity.enabled, text: quantity.text, toasts }).toEqual({
    enabled: true,
    text: '12',
    toasts: ['error: 单笔委托手数上限未保存，仍为 300 手'],
  })
})

test('a global toggle that was turned back at once is as before when both changes are refused', async () => {
  const { quantity, toggle } = await openGlobalRules()
  respond('/MAX_ORDER_QUANTITY', () => after(100, refused()))
  // The switch goes from on to off and on again. A rollback to the state just before the last
  // press would leave it off, which was never accepted.
  void toggle(quantity)
  void toggle(quantity)
  await later(200)
  expect(quantity.enabled).toBe(true)
})

test('of a limit that is stepped while it is being saved, only the newest value is sent on and reported', async () => {
  const { frequencyRules, quantity, save, toggle } = await openGlobalRules()
  const other = frequencyRules.value[0]!
  let requestCount = 0
  // Each response takes a second; the one in the middle is a refusal.
  respond('/MAX_ORDER_QUANTITY', () => after(1000, ++requestCount === 2 ? refused() : ok(null)))
  const step = async (text: string) => {
    quantity.text = text
    void save(quantity)
    await later(400)
  }
  // It speaks of an earlier value.
  addToast('success', '全局规则已保存')
  // The values are set at 0, 400, 800 and 1200 ms. 301 goes out at once; when it ends at 1000 ms,
  // 303 has replaced 302 and is sent. 304 then waits in turn, until 300 replaces it.
  for (const text of ['301', '302', '303', '304']) await step(text)
  expect(shownToasts.size).toBe(0)
  // Another rule has its own queue, so its 5 is sent while the quantity limit still waits.
  void save(other)
  // What was in force at first is a change as well.
  await step('300')
  // This success belongs to the other rule. Taking it out leaves the list empty for the checks
  // that follow.
  expect(toasts.splice(0)).toEqual(['success: 全局规则已保存'])
  await later(900)
  // Neither 302 nor 304 was sent, and the refusal of 303 is not reported because a newer value had
  // followed it.
  expect({ sent: sentValues(), toasts }).toEqual({ sent: [301, 303, 5, 300], toasts: [] })
  // Pressed while 300 is still being saved, so this becomes the newest change, and the one message
  // of success is for it.
  void toggle(quantity)
  await later(2000)
  expect({ sent: writes().at(-1)![1], toasts }).toMatchObject({
    sent: { ruleValue: 300, enabled: false },
    toasts: ['success: 全局规则已保存'],
  })
})

test('when the newest global change is refused, the switch shows what an earlier one has set', async () => {
  const { quantity, save, toggle } = await openGlobalRules()
  respond('/MAX_ORDER_QUANTITY', ({ ruleValue }) => after(100, ruleValue === 50 ? refused() : ok(null)))
  void toggle(quantity)
  // Gives the first change time to go out. Otherwise the next one would replace it, and nothing
  // would have been set.
  await later()
  quantity.text = '50'
  void toggle(quantity)
  await later(200)
  // The first press turned the rule off and was accepted; the second, with 50, was refused. So the
  // switch goes back to off, not to the state the dialog was opened with.
  expect(quantity).toMatchObject({ enabled: false, text: '50' })
  quantity.text = ''
  void save(quantity)
  // An emptied field falls back to the stored 300, not to the refused 50.
  expect({ text: quantity.text, toasts }).toEqual({
    text: '300',
    toasts: ['error: 单笔委托手数上限未保存，仍为关闭', 'warning: 请输入有效数值'],
  })
})

test('the global dialog that is opened again shows the limit that is being saved, and its switch keeps it', async () => {
  const { frequencyRules, quantity, save, toggle, open, close } = await openGlobalRules()
  respond('/MAX_ORDER_QUANTITY', () => after(1000, ok(null)))
  quantity.text = '12'
  void save(quantity)
  close()
  // The backend still answers with 300 here, while 12 is on its way.
  await open()
  // The entry is taken from the list anew after the reopening. Its switch has to send 12; sending
  // the 300 that was read would undo the save.
  void toggle(frequencyRules.value[1]!)
  await later(2000)
  expect(writes().map(([, body]) => body)).toMatchObject([
    { ruleValue: 12, enabled: true },
    { ruleValue: 12, enabled: false },
  ])
})

test.each([
  ['before the change', 0, 300],
  ['after the change', 100, 100],
])('the global dialog of the next page, read %s, shows how a change ends', async (_when, writeMs, readMs) => {
  // The new value is stored after 100 or 200 ms. A read answers with what was stored when it was
  // asked for, 300 or 100 ms later, so an old 300 can arrive on either side of the save's end.
  const { quantity, save } = await openGlobalRules()
  let stored = 300
  respond('/MAX_ORDER_QUANTITY', async ({ ruleValue }) => {
    await after(writeMs + 100, undefined)
    stored = Number(ruleValue)
    return ok(null)
  })
  respond('/globalRules', () => after(readMs, ok({ items: [rule('MAX_ORDER_QUANTITY', 'LOT', stored)] })))
  quantity.text = '12'
  void save(quantity)
  await later()
  leavePage()
  const { open, frequencyRules } = onPage(useGlobalRules)
  void open()
  await later(1000)
  // This answer holds a single rule, hence index 0 here.
  expect(frequencyRules.value[0]!.text).toBe('12')
})

test('a change that hangs keeps the next one back for ten seconds only, and does not undo it in the end', async () => {
  const { quantity, save } = await openGlobalRules()
  respond('/MAX_ORDER_QUANTITY', ({ ruleValue }) => (ruleValue === 12 ? after(30_000, ok(null)) : ok(null)))
  quantity.text = '12'
  void save(quantity)
  await later()
  quantity.text = '1'
  void save(quantity)
  await later(9000)
  // After nine seconds 1 still waits for the response to 12; the next second brings the limit of
  // the wait.
  expect(sentValues()).toEqual([12])
  await later(1000)
  expect(sentValues()).toEqual([12, 1])
  quantity.text = '5'
  void save(quantity)
  await later(20_000)
  // The response to 12 arrives after 30 seconds. It may have overwritten the 5 that was stored
  // since, so 5 is sent once more.
  expect(sentValues()).toEqual([12, 1, 5, 5])
})

test('a limit that was refused is not sent again when an earlier one is carried out late, which the user hears of', async () => {
  const { quantity, save } = await openGlobalRules()
  // 12 takes 50 seconds. After 15 seconds the wait for it is over, so 1 is sent at once and
  // refused.
  respond('/MAX_ORDER_QUANTITY', ({ ruleValue }) => (ruleValue === 12 ? after(50_000, ok(null)) : refused()))
  for (const text of ['12', '1']) {
    quantity.text = text
    void save(quantity)
    await later(15_000)
  }
  toasts.length = 0
  await later(50_000)
  // 1 was refused and the user knows it, so there is nothing to send again. The late 12 is what
  // applies now: the field shows it and a warning tells of it.
  expect({ sent: sentValues(), text: quantity.text, toasts }).toEqual({
    sent: [12, 1],
    text: '12',
    toasts: ['warning: 较早的单笔委托手数上限保存请求刚刚完成，可能影响之后的操作，请核对当前状态'],
  })
})

test('a limit that waits for its turn is sent as the user who set it, who has signed out since', async () => {
  const { quantity, save } = await openGlobalRules()
  respond('/MAX_ORDER_QUANTITY', () => after(1000, ok(null)))
  for (const text of ['12', '13']) {
    quantity.text = text
    void save(quantity)
    await later()
  }
  // 13 still waits for the response to 12. Its operator was fixed when it was saved, so signing
  // out does not change whose change it is.
  signOut()
  await later(1000)
  expect(writes().at(-1)![1]).toMatchObject({ ruleValue: 13, operator: '7' })
})

test('once the response to a limit was lost, no message says what is in force', async () => {
  const { frequencyRules, save } = await openGlobalRules()
  const count = frequencyRules.value[0]!
  respond('/DAILY_ORDER_COUNT_LIMIT', noResponse)
  count.text = '12'
  void save(count)
  await later(40_000)
  // No response came, so the change is neither a success nor a refusal: the field is marked as
  // unconfirmed.
  expect({ pending: count.pending, toast: toasts.at(-1) }).toEqual({
    pending: '未确认',
    toast: 'warning: 单合约日内报单上限是否已保存未知，请重新打开“全局规则”核对',
  })
  respond('/DAILY_ORDER_COUNT_LIMIT', () => refused('数据库繁忙'))
  await save(count)
  // The refusal settles only the second attempt. The first may have been carried out, so the
  // message sends the user to check instead of naming a limit in force.
  expect({ pending: count.pending, toast: toasts.at(-1) }).toEqual({
    pending: '未保存',
    toast: 'error: 单合约日内报单上限未保存：数据库繁忙，较早的修改可能已生效，请重新打开“全局规则”核对',
  })
})

/**
 * The ids 1, 2 and 3 come under three different names, and one entry has none. Of the four rules
 * three are shown, in the dialog's order: 0.07 as 7, 500000 as 50 in units of ten thousand, and
 * 900 as it is.
 */
async function openUnitRules() {
  respond('/configurations', () =>
    ok([{ objectName: '无编号' }, { assetUnitId: 1 }, { scopeId: '2' }, { objectId: 3 }]),
  )
  respond('/1/rules', () =>
    ok([
      rule('ACCOUNT_DAILY_LOSS_AMOUNT_LIMIT', 'CNY', 900),
      rule('SINGLE_SYMBOL_POSITION_MARKET_VALUE_LIMIT', 'CNY', 500_000),
      rule('ASSET_UNIT_MARGIN_RATIO_LIMIT', 'RATIO', 0.5),
      rule('CONTINUOUS_BLOCK_OPEN_LOSS_RATIO', 'RATIO', 0.07),
    ]),
  )
  const dialog = onPage(useUnitRules)
  await dialog.open()
  return { ...dialog, texts: () => dialog.rules.value.map(({ text }) => text) }
}

// A percent is divided by 100 and a market value multiplied by 10000, so 60 is sent as 600000. A
// minus sign is dropped. Above 100 percent, 0 and an empty field send nothing; a 0 is refused here
// although the global dialog stores it.
test.each([
  [0, '0.05', [0.0005]],
  [0, '100', [1]],
  [0, '150', []],
  [1, '60', [600_000]],
  [2, '-3', [3]],
  [2, '0', []],
  [2, '', []],
])('unit rule %i with the text "%s" sends %j and is read again', async (index, text, sent) => {
  const { rules, save, texts } = await openUnitRules()
  // Sets the requests of the opening aside, so that the last one found below belongs to the save.
  takeRequests()
  await save(Object.assign(rules.value[index]!, { text }))
  await later()
  expect(sentValues()).toEqual(sent)
  expect(takeRequests().at(-1)).toBe('rules')
  // The fake backend keeps its first values, so the read that follows puts the typed text back
  // even where a value was sent.
  expect(texts()).toEqual(['7', '50', '900'])
})

test('the switch beside a unit limit that is being saved is its next change, which an earlier read does not hide', async () => {
  const { rules, save, toggle, choose } = await openUnitRules()
  respond('_LOSS_RATIO', () => after(100, ok(null)))
  rules.value[0]!.text = '5'
  void save(rules.value[0]!)
  await later()
  void toggle(rules.value[0]!)
  // Leaving the unit and coming back reads its rules again, with 7 and the switch on. The change
  // under way has to show through that answer.
  void choose(2)
  void choose(1)
  await later(100)
  expect(rules.value[0]).toMatchObject({ text: '5', enabled: false })
  // Both requests carry 0.05: the switch takes the new limit along. The first success is not
  // reported, since the second change had followed it.
  expect({ sent: sentValues(), toasts }).toEqual({ sent: [0.05, 0.05], toasts: [] })
  await later(100)
  expect({ last: takeRequests().at(-1), toasts }).toEqual({
    last: 'rules',
    toasts: ['success: 资金单元 1：资金单元单日止损线已保存'],
  })
})

test('the unit dialog can be left during a save, whose failure is still reported, and shows the unit chosen last', async () => {
  const { rules, unitId, toggle, close, choose, texts } = await openUnitRules()
  respond('_LOSS_RATIO', () => after(100, refused('规则已锁定')))
  void toggle(rules.value[0]!)
  close()
  // Just past the response at 100 ms. The closed dialog stays empty, but the refusal is still
  // told, with the unit's name and the 7% that remains.
  await later(101)
  expect({ unitId: unitId.value, rules: rules.value, toasts }).toEqual({
    unitId: undefined,
    rules: [],
    toasts: ['error: 资金单元 1：资金单元单日止损线未保存：规则已锁定，仍为 7%'],
  })

  respond('/2/rules', () => after(100, ok([rule('ACCOUNT_MARGIN_RATIO_LIMIT', 'RATIO', 0.2)])))
  respond('/3/rules', () => ok([rule('ACCOUNT_MARGIN_RATIO_LIMIT', 'RATIO', 0.3)]))
  // Unit 3 answers at once and unit 2 after 100 ms. The late answer must not replace the rules of
  // the unit chosen last.
  await Promise.all([choose(2), choose(3), later(100)])
  expect(texts()).toEqual(['30'])
  void choose(1)
  // The rules of unit 3 are gone before those of unit 1 arrive, so they cannot be edited under the
  // wrong unit.
  expect(texts()).toEqual([])
})

test('a unit beyond the first page of the list can be chosen', async () => {
  const units = Array.from({ length: 325 }, (_, at) => ({ assetUnitId: at + 1 }))
  respond('/configurations', ({ page, pageSize }) => {
    // Serves the page that was asked for: page 2 of size 100 would be entries 100 to 199. All 325
    // units, in order, can be found only by reading on to the end of the list.
    const end = Number(page) * Number(pageSize)
    return ok({ items: units.slice(end - Number(pageSize), end), total: units.length })
  })
  const dialog = onPage(useUnitRules)
  await dialog.open()
  expect(dialog.units.value.map(({ id }) => id)).toEqual(units.map(({ assetUnitId }) => assetUnitId))
})
