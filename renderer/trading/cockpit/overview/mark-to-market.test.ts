/*
 * Checks how quotes move positions, how the moved positions carry over into the dashboard's
 * figures, and how the live curve point and the drawdown follow from these. The expected numbers
 * are small enough to work out by hand. Most inputs pass through the API readers first, so the
 * revaluation gets records as the readers shape them.
 */
import { expect, test } from 'vitest'
import { readDashboard, readQuotes } from '@/renderer/trading/api/live-trading/readers'
import {
  appendRealtimeCurvePoint,
  drawdownOf,
  revaluationTime,
  revalueDashboard,
  revaluePositions,
  withDrawdown,
} from './mark-to-market'

const HELD = {
  symbol: 'CU',
  direction: 'LONG',
  averageOpenPrice: 100,
  quantity: 1,
  contractMultiplier: 5,
  positionPnl: 50,
}

// In the first row the step from 101 to 103 adds 2 × 5 to the position profit of 50, while the
// floating profit counts from the opening price: 3 × 5 = 15. The short gains as the price falls:
// 50 + (98 - 97) × 5 = 55. Without a current price there is no step to add, so 50 stays. The last
// three rows leave the position as it was, for want of a price, a multiplier or a known side.
test.each([
  [
    { currentPrice: 101 },
    103,
    { currentPrice: 103, priceChangeRate: 0.03, floatingPnl: 15, positionPnl: 60, marketValue: 515 },
  ],
  [{ currentPrice: 98, direction: 'SHORT' }, 97, { priceChangeRate: 0.03, floatingPnl: 15, positionPnl: 55 }],
  [{}, 103, { floatingPnl: 15, positionPnl: 50 }],
  [{ currentPrice: 101 }, 0, { currentPrice: 101, positionPnl: 50 }],
  [{ currentPrice: 101, contractMultiplier: 0 }, 103, { currentPrice: 101 }],
  [{ currentPrice: 101, direction: 'NET' }, 103, { currentPrice: 101, positionPnl: 50 }],
])('a position %o at %d', (fields, last, revalued) => {
  // The quote's symbol is in lower case on purpose: matching must ignore case.
  expect(revaluePositions([{ ...HELD, ...fields }], [{ symbol: 'cu', last, receivedAt: '' }])).toMatchObject([revalued])
})

test('a quote without a price, for which exchanges send the largest number, changes nothing', () => {
  const position = { ...HELD, currentPrice: 101 }
  // The price may arrive as a number or as text, and both forms must be caught.
  for (const last of [Number.MAX_VALUE, '1.7976931348623157E308']) {
    expect(revaluePositions([position], readQuotes([{ symbol: 'CU', last }]))).toEqual([position])
  }
})

test.each([
  ['2026-01-05 15:00:00', '2026-01-05 15:17:00'],
  ['2026-01-05 15:18:00', '2026-01-05 15:18:00'],
])('figures of 15:17 revalued by a quote of %s are as of %s', (receivedAt, shown) => {
  expect(revaluationTime([{ symbol: 'CU', last: 1, receivedAt }], '2026-01-05 15:17:00')).toBe(shown)
})

test('the dashboard takes the change of the position profit, and only once', () => {
  const dashboard = readDashboard({
    assetUnit: { performanceBaseEquity: 500, performanceNetAssetValue: 1.02 },
    accountMetrics: { equity: 490, positionProfit: 50, occupiedMargin: 120, closeProfit: 107, netAssetValue: 2 },
    performance: { cumulativeProfit: 33, cumulativeReturn: 0.5 },
    profitContributions: {
      positiveItems: [
        { symbol: 'AU', realizedPnlToday: 100 },
        { symbol: 'CU', realizedPnlToday: 7 },
      ],
    },
  })
  const positions = [
    { symbol: 'CU', direction: 'LONG', quantity: 1, positionPnl: 80, marketValue: 250 },
    { symbol: 'NI', direction: 'SHORT', quantity: 3, positionPnl: -20, marketValue: 1000 },
  ]
  // Position profit goes from 50 to 80 - 20 = 60, a change of 10. Equity becomes 500, and less the
  // margin of 120 leaves 380. On the base equity of 500 the change is 0.02, on the capital of 100
  // passed here it is 0.1. Net exposure is 750 / 500 and leverage 1250 / 500.
  const revalued = revalueDashboard(dashboard, positions, 'now', 100)
  // AU is not held but stays listed for its realised 100, ahead of CU with 7 + 80. NI holds 3 of
  // the 4 lots.
  expect(revalued).toMatchObject({
    performanceNetAssetValue: 1.04,
    accountMetrics: {
      equity: 500,
      todayProfit: 167,
      availableCash: 380,
      netAssetValue: 2.1,
      longMarketValue: 250,
      shortMarketValue: 1000,
      netExposureRatio: 1.5,
      leverageRatio: 2.5,
    },
    performance: { cumulativeProfit: 43, cumulativeReturn: 0.52 },
    profitContributions: {
      positiveItems: [
        { symbol: 'AU', direction: 'MIXED', quantity: 0 },
        { symbol: 'CU', profitContribution: 87 },
      ],
      negativeItems: [{ symbol: 'NI', direction: 'SHORT', profitContribution: -20 }],
    },
    positionDistribution: { items: [{ symbol: 'NI', quantityRatio: 0.75 }, { symbol: 'CU' }], totalQuantity: 4 },
  })
  // The result already stores a position profit of 60, so a second pass finds a change of zero.
  expect(revalueDashboard(revalued, positions, 'now', 100)).toEqual(revalued)
})

test('beside a position of unknown direction the exposure stays the one of the backend', () => {
  const dashboard = readDashboard({ accountMetrics: { equity: 500, longMarketValue: 70, netExposureRatio: 0.4 } })
  const held = { symbol: 'CU', marketValue: 250, quantity: 2 }
  const positions = [
    { ...held, direction: 'LONG' },
    { ...held, direction: 'NET' },
  ]
  // The holdings are still rebuilt: 2 long lots and 2 of the other direction make 4, which count
  // as mixed.
  expect(revalueDashboard(dashboard, positions, 'now')).toMatchObject({
    accountMetrics: { longMarketValue: 70, netExposureRatio: 0.4 },
    positionDistribution: { items: [{ direction: 'MIXED', quantity: 4 }] },
  })
})

test('an unknown net asset value stays unknown', () => {
  const dashboard = readDashboard({ accountMetrics: { equity: 490, positionProfit: 50 } })
  // Equity still moves by 10, but a change cannot be added to a value that was never read.
  const { accountMetrics } = revalueDashboard(dashboard, [{ symbol: 'CU', positionPnl: 60 }], 'now', 100)
  expect(accountMetrics).toMatchObject({ equity: 500, performanceNetAssetValue: undefined })
})

test('the curve has one live point, which can only deepen the drawdown', () => {
  const dashboard = (maxDrawdown?: number) =>
    readDashboard({
      accountMetrics: { equity: 200, occupiedMargin: 50 },
      performanceNetAssetValue: 0.9,
      performance: { maxDrawdown },
    })
  // The earlier live point must go before the new one is added: left in, its value of 5 would be
  // the peak and the fall far deeper.
  const points = appendRealtimeCurvePoint([{ nav: 1 }, { nav: 1.2 }, { nav: 5, realtime: true }], dashboard(0))
  expect(points.slice(2)).toMatchObject([{ equity: 200, nav: 0.9, positionRatio: 0.25, realtime: true }])
  const shown = (known?: number, ofCurves = drawdownOf(points)) =>
    withDrawdown(dashboard(known), ofCurves).performance.maxDrawdown
  // The curve falls from 1.2 to 0.9, which is -0.25. That replaces a missing or smaller drawdown,
  // but not -0.4, and a curve without a fall leaves the missing one undefined.
  const drawdowns = [shown(), shown(-0.1), shown(-0.4), shown(undefined, 0)]
  expect(drawdowns).toEqual([-0.25, -0.25, -0.4, undefined])
})
