/*
 * Checks the wordings for a comparison line, one exported function per row of a table. A row holds
 * the function's name, the raw fields as a backend would send them, and the text expected. The
 * fields pass through readPositionsView first, so the cases also cover how text, null and absent
 * quantities reach the text functions. Several rows add a second quantity of 9 that must lose,
 * which pins the order of the fallbacks.
 */
import { expect, test } from 'vitest'
import { readPositionsView } from '@/renderer/trading/api/live-trading/readers'
import * as texts from './comparison-texts'

const PAPER = { executionSource: 'paper', direction: 'short' }
/**
 * The lower-case side and the mixed-case offset check that both are compared without regard to
 * case, and that CloseToday counts as a closing offset by its prefix.
 */
const SELL_CLOSE = { side: 'sell', offset: 'CloseToday', quantity: 3 }

// Excluding the boolean helper and the constant leaves the functions that turn a line into text,
// so a misspelt name fails to compile.
test.each<[Exclude<keyof typeof texts, 'isPaperLine' | 'NOTHING_PENDING'>, object, string]>([
  ['strategyTargetText', { strategyTargetText: ' 多 2 手 ', strategyTargetQuantity: 9 }, '多 2 手'],
  [
    'strategyTargetText',
    { strategyTargetText: '暂无目标', strategyTargetQuantity: 0, strategySignalQuantity: 9 },
    '空仓',
  ],
  [
    'strategyTargetText',
    { direction: 'SHORT', accountNettingTargetQuantity: '-1200', strategySignalQuantity: 9 },
    '空 1,200 手',
  ],
  ['strategyTargetText', { strategyTargetQuantity: '' }, '—'],
  [
    'nettingTargetText',
    { direction: 'LONG', accountNettingTargetNetQuantity: -2, accountNettingTargetQuantity: 9 },
    '净空 2 手',
  ],
  [
    'nettingTargetText',
    { direction: 'SHORT', accountNettingTargetNetQuantity: null, strategyTargetQuantity: 3 },
    '净空 3 手',
  ],
  ['nettingTargetText', { accountNettingTargetQuantity: 1e-10 }, '空仓 0 手'],
  ['brokerText', { direction: 'SHORT', brokerActualNetQuantity: 4, brokerFilledQuantity: 9 }, '净多 4 手'],
  ['brokerText', { brokerActualNetQuantity: null, brokerFilledQuantity: 9 }, '—'],
  ['brokerText', { ...PAPER, brokerActualNetQuantity: 4, brokerFilledQuantity: 2 }, '虚拟成交 净空 2 手'],
  ['pendingText', { executionStatus: 'executing', acknowledged: true }, '执行中'],
  ['pendingText', { acknowledged: true, pendingRepairQuantity: 2 }, '已忽略'],
  ['pendingText', { pendingRepairQuantity: 0, supplementAction: SELL_CLOSE }, '无需补差'],
  ['pendingText', { supplementAction: SELL_CLOSE }, '需卖出 3 手'],
  ['supplementActionText', { pendingRepairQuantity: 9, supplementAction: SELL_CLOSE }, '平多 3 手'],
  ['supplementActionText', { unfinishedQuantity: 2, supplementAction: { side: 'SELL', offset: 'OPEN' } }, '开空 2 手'],
  ['supplementActionText', {}, ''],
  [
    'noteText',
    { ...PAPER, signalIds: [4, 5], strategyTargetQuantity: 1, brokerFilledQuantity: 2, supplementAction: SELL_CLOSE },
    '来源信号 #5。目标持仓：空 1 手，柜台持仓：净空2手，待补操作：卖出平仓3手。',
  ],
  ['noteText', { failureReasons: [{ message: '超时' }, { message: '拒单' }], matched: true }, '超时；拒单'],
  ['noteText', { pauseReason: '暂停', matched: true }, '持仓已对齐，无需操作'],
])('%s of %j', (name, line, text) => {
  // The reader fills in what a row leaves out, such as supplementAction in most rows, so a bare
  // object will do here.
  expect(texts[name](readPositionsView({ comparisonItems: [line] }).comparisonItems[0])).toBe(text)
})
