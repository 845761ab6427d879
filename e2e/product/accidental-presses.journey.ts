/*
 * Checks that a press aimed at one button does not trigger another that has just taken its place.
 * The steps share a pattern: `placeOf` records where a button is, then `pressReplaced` gets that
 * place and the change that puts something else there. The place must be taken before the change,
 * because afterwards the locator finds a different element or none. The trading test ends by
 * counting the commands that reached the backend.
 */
import { expect, test } from 'vitest'
import { demoAssetId } from '@/simulator/research/assets/ids'
import { startJourney } from '../journey'
import { button, chooseOption, sendMessage } from '../steps/controls'
import { placeOf, pressReplaced } from '../steps/hand'
import { selectedUnit } from '../steps/trading'

const API = '/velkoApi/yune/api'

test('a press is refused where a trading button has just replaced another one', async () => {
  const { client, page } = await startJourney({ route: '/live-trading' })
  await client.control('backend', 'world', { autoSignals: false, marketOpen: false })
  const unit = selectedUnit(page)

  const setRun = (run: string) => client.control('backend', 'world', { units: [{ id: 3001, run }] })
  for (const place of [unit, page.getByRole('article').filter({ hasText: '沪铜趋势一号' })]) {
    // The round before left the unit STOPPED, so each round has to start it again before 停止 can be
    // located.
    await setRun('RUNNING')
    await pressReplaced(page, await placeOf(button(place, '停止')), () => setRun('STOPPED'))
  }

  // A dialog closes by itself.
  await client.setFaults('backend', [{ path: '/api/v1/liveTrading/', method: 'POST', delayMs: 1000 }])
  // Taken before the deposit dialog opens. Enter then submits the 1000, and the delayed answer
  // comes before the dialog goes and uncovers this place.
  const start = await placeOf(button(unit, '启动'))
  await button(unit, '入金 / 出金').click()
  await page.keyboard.type('1000')
  await pressReplaced(page, start, () => page.keyboard.press('Enter'))

  // A decision moves the next row up.
  await client.setFaults('backend', [])
  await page.getByRole('tab', { name: '交易' }).click()
  await page.getByRole('tab', { name: '信号与柜台持仓对账' }).click()
  // A locator is resolved anew at each use. Once the first row is decided, this one means the next
  // row, which is why its place is read beforehand.
  const ignore = button(unit, '忽略').first()
  await pressReplaced(page, await placeOf(ignore), async () => {
    await ignore.click()
    await button(page.getByRole('dialog'), '确认').click()
  })

  // A signal expires; at the end of the scrolled list, the rows above then move down.
  interface Signal {
    id: number
    signalId: number
  }
  // Raises `count` signals in one request but returns a single one.
  const raise = async (count = 1) =>
    (await client.control<{ data: Signal }>('backend', 'signals', { assetUnitId: 3005, count })).data
  const expire = ({ id }: Signal) => client.control('backend', 'world', { signalLegs: [{ id, status: 'CANCELLED' }] })
  // Both ids are needed to name one row: signalId 7 with id 12 gives `7-12`. The pattern fixes
  // just the start of the label.
  const confirm = ({ signalId, id }: Signal) => button(page.locator(`[data-means="${signalId}-${id}"]`), /^确认下单/)
  // The awaits run one after the other, so `first` exists before `second`, and the batch of 20
  // comes after both.
  const [first, second, last] = [await raise(), await raise(), await raise(20)]
  await client.open('/signal-monitor')
  await chooseOption(page, '资产单元', '贵金属对冲')
  await pressReplaced(page, await placeOf(confirm(second)), () => expire(first))
  await confirm(last).scrollIntoViewIfNeeded()
  await pressReplaced(page, await placeOf(confirm(last)), () => expire(last))

  expect(await client.commands('/startTrade')).toEqual([])
  // The one acknowledgement is the deliberate 忽略 and 确认 above. A second would mean that the press
  // on the row that moved up had got through, just as a start or a confirmation would in the lines
  // around.
  expect(await client.commands('/acknowledgeMismatch')).toHaveLength(1)
  expect(await client.commands('/confirm')).toEqual([])
})

test('a press is refused where a research button has just replaced another one', async () => {
  const { client, page } = await startJourney({ route: '/chat' })
  // The composer glides to its place after the first message.
  await page.emulateMedia({ reducedMotion: 'reduce' })
  const setSpeed = (speed: number) => client.control('site', 'research/corvane/chat', { speed })

  // An answer ends.
  await setSpeed(0.02)
  await sendMessage(page, '你好')
  // Read while the slow answer still runs. The text typed next stays unsent in the composer when
  // the higher speed ends the answer.
  const stop = await placeOf(button(page, '停止运行'))
  await page.keyboard.type('继续')
  await pressReplaced(page, stop, () => setSpeed(50))

  // The user takes a message out of the queue.
  await setSpeed(0.02)
  for (const text of ['一', '二', '三']) await sendMessage(page, text)
  const cancel = button(page.locator('[data-means]').filter({ hasText: '三' }), '取消排队消息')
  await pressReplaced(page, await placeOf(cancel), () => cancel.click())

  // The agent asks.
  await setSpeed(50)
  await button(page, '新增会话').click()
  await sendMessage(page, '先挂起，向我提问')
  // The first conversation runs fast merely to learn where the option appears. The second asks the
  // same at low speed, so the press can be aimed at that place before the question is there.
  const answer = await placeOf(page.getByRole('radio', { name: /近一年/ }))
  await button(page, '新增会话').click()
  await setSpeed(0.02)
  await sendMessage(page, '先挂起，向我提问')
  await pressReplaced(page, answer, () => setSpeed(50))

  await client.open('/schedules')
  const task = page.getByRole('article').first()
  await pressReplaced(page, await placeOf(button(task, '立即运行')), async () => {
    await button(task, '删除任务').click()
    await button(page.getByRole('dialog'), '确认').click()
  })

  // A failure to save becomes a conflict.
  const factor = demoAssetId('factor', 1)
  await client.open(`/factors/${factor}`)
  await client.setFaults('site', [{ path: `${API}/factors/${factor}/source`, method: 'PUT', status: 503 }])
  await page.getByRole('textbox', { name: '代码编辑器' }).fill('# mine')
  const retry = await placeOf(button(page, '重试'))
  // The source changes on the server while the draft is unsaved. The fault must be gone before the
  // retry, or it would meet the 503 again instead of the conflict.
  await client.control('site', 'research/corvane/lab', { edit: { id: factor, code: '# other' } })
  await client.setFaults('site', [])
  await pressReplaced(page, retry, () => button(page, '重试').click(), '用草稿覆盖')
})
