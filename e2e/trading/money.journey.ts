/*
 * Follows one unit's equity and profit through trades, a deposit, a position closed in parts and a
 * backend restart. The page's figures are compared with the backend's before and after, while an
 * observer inside the page records the combinations shown in between. Quotes stand still, so apart
 * from the deposit only commission may move the equity, and today's profit must not move.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { JourneyClient } from '../client'
import { startJourney } from '../journey'
import { button } from '../steps/controls'
import { selectedUnit, unitMetric } from '../steps/trading'

const UNIT = '/api/v1/liveTrading/assetUnits/3001'
const DEPOSIT = 500_000
/** All that may move the equity while the quotes stand still. */
const MOST_COMMISSION = 1000

/**
 * Turns '+¥1,234.50' into 1234.5. A minus sign survives, and other text becomes NaN, which fails
 * the comparisons.
 */
const amountOf = (text: string) => Number(text.replace(/[¥,+]/g, ''))

async function amountsShown(page: Page) {
  // The order matters: it matches the names read from the backend, as the two lists are compared
  // by position, and equity and today's profit are taken from the first two places.
  const labels = ['资金单元权益', '今日盈亏', '持仓盈亏', '平仓盈亏', '占用保证金', '手续费']
  const texts = await Promise.all(labels.map((label) => unitMetric(page, label).innerText()))
  return texts.map(amountOf)
}

async function amountsOfBackend(client: JourneyClient) {
  const response = await fetch(`${client.services.backend}${UNIT}/dashboard`)
  const { accountMetrics: metrics } = ((await response.json()) as { data: { accountMetrics: Record<string, number> } })
    .data
  const names = ['equity', 'todayProfit', 'positionProfit', 'closeProfitToday', 'occupiedMargin', 'commissionToday']
  return names.map((name) => metrics[name])
}

/**
 * The raw text is enough, because the caller just looks for a symbol in it.
 */
async function positionsOfBackend(client: JourneyClient): Promise<string> {
  return (await fetch(`${client.services.backend}${UNIT}/positions`)).text()
}

/** Collects every combination of the unit's money that the page shows: on its card, and in the figures below. */
function watchMoney(page: Page): Promise<void> {
  // The set lives on the page's window, so a reload would lose it. An entry joins card equity,
  // figure equity, card profit and figure profit by spaces, which the test splits again. The first
  // call records the starting state, and the observer adds what follows each batch of DOM changes.
  // Nothing is recorded while either place shows fewer than two figures.
  return page.evaluate(`
    window.shownMoney = new Set()
    const note = () => {
      const card = document.querySelectorAll('article.selected .figures dd')
      const metrics = document.querySelectorAll('.cards .metric .value')
      if (card.length < 2 || metrics.length < 2) return
      shownMoney.add([card[0], metrics[0], card[1], metrics[1]].map((figure) => figure.textContent.trim()).join(' '))
    }
    note()
    new MutationObserver(note).observe(document.body, { subtree: true, childList: true, characterData: true })
  `)
}

test("a unit's money stays whole through trades, a close in parts, lost responses and a restart", async () => {
  const { client, page } = await startJourney()
  // A large profit on open positions: what a trade realises of it must never be missing.
  await client.control('backend', 'world', { prices: { CU2603: 120_000 } })
  // With the market closed and no automatic signals, nothing but the test moves the money. One lot
  // per second stretches the close, so the page can show states in the middle of it.
  await client.control('backend', 'world', { autoSignals: false, marketOpen: false, closeLotsPerSecond: 1 })
  await button(page, '策略运行').click()
  // The backend's figures are read once, before polling starts; the page has to arrive at that
  // snapshot.
  await expect.poll(() => amountsShown(page)).toEqual(await amountsOfBackend(client))
  // Taken before the observer starts, these are the baseline for all recorded combinations.
  const [equity, todayProfit] = await amountsShown(page)
  await watchMoney(page)

  const trade = { assetUnitId: 3001, symbol: 'CU2603' }
  // Keys after the spread win: this signal trades ZN2603, while the next keeps CU2603 and closes
  // part of the profitable position.
  await client.control('backend', 'signals', { ...trade, symbol: 'ZN2603', quantity: 2 })
  await client.control('backend', 'signals', { ...trade, side: 'SELL', offset: 'CLOSE' })

  // Both are booked, and their responses get lost.
  const lost = { hangUp: true, afterwards: true, times: 1 }
  await client.setFaults('backend', [
    { path: `${UNIT}/cashTransfer`, ...lost },
    { path: `${UNIT}/positions/close`, ...lost },
  ])
  await button(selectedUnit(page), '入金 / 出金').click()
  await page.getByRole('dialog').getByRole('textbox').fill(String(DEPOSIT))
  await page.keyboard.press('Enter')
  // The page must show the deposit although its response was lost. The bound is equity plus
  // 499,000, which leaves room for commission.
  await expect.poll(async () => (await amountsShown(page))[0]).toBeGreaterThan(equity + DEPOSIT - MOST_COMMISSION)
  await page.keyboard.press('Escape')
  await page.getByRole('tab', { name: '交易' }).click()
  await button(selectedUnit(page).getByRole('row').filter({ hasText: 'CU2603' }), '平仓').click()
  await button(page.getByRole('dialog'), /^确认平仓/).click()
  await page.getByRole('tab', { name: '概览' }).click()
  // The restart comes right after the close was confirmed, so the remaining lots must still be
  // closed by the restarted backend.
  await client.restartBackend()

  const isClosed = async () => !(await positionsOfBackend(client)).includes('CU2603')
  await expect.poll(isClosed, { timeout: 20_000 }).toBe(true)
  await expect.poll(() => amountsShown(page)).toEqual(await amountsOfBackend(client))

  const shown = (await page.evaluate<string[]>('[...shownMoney]')).map((line) => line.split(' ').map(amountOf))
  for (const [cardEquity, figureEquity, cardProfit, figureProfit] of shown) {
    expect({ cardEquity, cardProfit, figureProfit }).toEqual({
      cardEquity: figureEquity,
      cardProfit: todayProfit,
      figureProfit: todayProfit,
    })
    // Half the deposit separates the states before and after it. A rise of 499,200 counts as
    // deposited and is off by 800, which passes; a rise of 300,000 would be off by 200,000 and
    // fail.
    const deposited = figureEquity > equity + DEPOSIT / 2 ? DEPOSIT : 0
    expect(Math.abs(figureEquity - equity - deposited)).toBeLessThan(MOST_COMMISSION)
  }
})
