/*
 * Walks through trading and research at the pace of a user who knows the way, with the presses
 * made by the hand from `quickHand`. There are no expectations: a lost press shows when the next
 * target, or a text that is waited for, does not appear. The order of the steps therefore matters,
 * as each one relies on what the one before has opened, closed or changed.
 */
import type { Page } from 'playwright-core'
import { test } from 'vitest'
import { startJourney } from '../journey'
import { button, sendMessage } from '../steps/controls'
import { quickHand } from '../steps/hand'
import { selectedUnit } from '../steps/trading'

const card = (page: Page, name: string) => page.getByRole('article').filter({ hasText: name })

test('every press of a practised user has its effect in trading', async () => {
  const { client, page } = await startJourney()
  await client.control('backend', 'world', { autoSignals: false, marketOpen: false })
  const press = quickHand(page)
  // These locators are resolved at each press, so `dialog` means whichever dialog is open at that
  // moment.
  const dialog = page.getByRole('dialog')
  const row = (text: string) => page.getByRole('row').filter({ hasText: text }).first()
  const tab = (name: string) => page.getByRole('tab', { name })

  await press(button(page, '策略运行'))
  await press(button(card(page, '能化期限结构'), '能化期限结构'))
  await press(button(selectedUnit(page), '启动'))
  await press(button(dialog, '立即启动'))
  await page.getByText('策略已启动').waitFor()
  await press(button(card(page, '沪铜趋势一号'), '沪铜趋势一号'))
  await press(tab('交易'))
  await press(tab('持仓明细'))
  // Each dialog is cancelled, which leaves the positions as they are and the table free for the
  // next row.
  await press(button(row('NI2603'), '平仓'))
  await press(button(dialog, '取消'))
  await press(button(row('AL2603'), '平仓'))
  await press(button(dialog, '取消'))
  await press(tab('信号与柜台持仓对账'))
  await press(button(row('AL2603'), /^补差/))
  await press(button(dialog, '取消'))

  await press(button(page, '风控管理'))
  await press(button(row('88120052'), '编辑'))
  await press(button(dialog, '取消'))
  await press(row('88120037').getByRole('switch'))
  await page.getByText('风控配置已停用').waitFor()

  await press(button(page, '账户管理'))
  await press(button(card(page, '策略验证'), '连接'))
  await press(button(dialog, '确认'))
  await press(button(card(page, '商品对冲账户'), '编辑'))
  await press(button(dialog, '取消'))
  await press(tab('轧差汇总'))
  await press(button(row('RB2605'), '去处理'))
  await press(button(dialog, '保持待确认'))

  await press(button(page, /^通知/))
  await press(button(page, '展开详情').first())
  // The same line again opens another notice: an opened one now offers 收起详情, so the first 展开详情
  // belongs to the next.
  await press(button(page, '展开详情').first())
  await press(button(page, '收起详情').first())
})

test('every press of a practised user has its effect in research', async () => {
  const { client, page } = await startJourney()
  // At this speed the answers last long enough for messages to queue and for 停止运行 to be pressed.
  await client.control('site', 'research/corvane/chat', { speed: 0.02 })
  const press = quickHand(page)
  const queued = (text: string) => page.locator('[data-means]').filter({ hasText: text })

  await press(button(page, '投资研究'))
  await press(button(page, '定时任务'))
  await press(button(card(page, '每周持仓复盘'), '立即运行'))
  await press(page.getByRole('tab', { name: '执行记录' }))
  await press(button(page, '打开会话').first())
  await press(button(page, '停止运行'))
  await page.getByText('任务已停止').waitFor()

  await press(button(page, '新增会话'))
  for (const text of ['一', '二', '三', '四']) await sendMessage(page, text)
  await page.waitForTimeout(400) // The hand moves from the keys to the mouse.
  // The first message is being answered while the others wait. Removing 二 shifts the queue just
  // before 三 is pressed, so 三 has to be found at its new place.
  await press(button(queued('二'), '取消排队消息'))
  await press(button(queued('三'), '立即引导'))
  await press(button(page, '停止运行'))
  await page.getByText('任务已停止').waitFor()
})
