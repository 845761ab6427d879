/*
 * Defines the columns of four record lists (orders, trades, signals, paused contracts) as plain
 * tables of data. A row holds a heading, a number, usually a function that turns one record into
 * its cell, and sometimes an alignment; listColumns builds the columns from these rows. The
 * functions come from record-cells where the wording needs rules, and otherwise pick one field and
 * pass it to a formatter. Nothing here loads records or keeps state.
 */
import type {
  AssetUnitOrder,
  AssetUnitTrade,
  PausedContract,
  TradeSignal,
} from '@/renderer/trading/api/live-trading/activity-records'
import { formatDateTimeText, formatMoney } from '@/renderer/ui/format'
import { formatLots, formatPrice } from '../formats'
import { upper } from '@/renderer/trading/shared/sheets/formats'
import { listColumns, type Cell } from './list-columns'
import * as cells from './record-cells'

/**
 * Takes just the side, so orders and trades can share it. A missing side returns early without a
 * tone, because the last line would otherwise mark it 'rise', as it does with every word other
 * than SELL and SHORT.
 */
function sideCell({ side }: { side?: string }): Cell {
  const text = cells.directionWord(side)
  if (!side) return { text }
  return { text, tone: ['SELL', 'SHORT'].includes(upper(side)) ? 'fall' : 'rise' }
}

/**
 * An order that is not fully filled also carries a dialogTitle; for a filled one it stays
 * undefined.
 */
const orderDetailCell = (order: AssetUnitOrder): Cell => ({
  text: cells.orderDetailText(order),
  wraps: true,
  dialogTitle: cells.isFullyFilled(order) ? undefined : '委托详细状态',
})

/**
 * A market order shows 市价 whatever its limitPrice holds; any other price type shows the formatted
 * limit price.
 */
export const ORDER_COLUMNS = listColumns<AssetUnitOrder>(
  ['报单编号', 120, (order) => order.brokerOrderId],
  ['合约', 140, cells.contractText],
  ['买卖', 48, sideCell],
  ['开平', 48, (order) => cells.offsetWord(order.offset)],
  ['挂单状态', 84, (order) => ({ text: cells.orderStatusText(order), badge: cells.badgeTone(order.statusCode) })],
  ['价格', 84, (order) => (upper(order.priceType) === 'MARKET' ? '市价' : formatPrice(order.limitPrice)), 'right'],
  ['报单手数', 76, (order) => formatLots(order.quantity), 'right'],
  ['成交手数', 76, (order) => formatLots(order.filledQuantity), 'right'],
  ['详细状态', 150, orderDetailCell],
  ['报单时间', 168, (order) => formatDateTimeText(order.createdAt)],
)

export const TRADE_COLUMNS = listColumns<AssetUnitTrade>(
  ['成交编号', 120, (trade) => trade.tradeId],
  ['报单编号', 120, (trade) => trade.displayOrderId],
  ['成交来源', 84, cells.tradeSourceText],
  ['合约', 140, cells.contractText],
  ['买卖', 48, sideCell],
  ['开平', 48, (trade) => cells.offsetWord(trade.offset)],
  ['成交价格', 90, (trade) => formatPrice(trade.price), 'right'],
  ['手续费', 90, (trade) => formatMoney(trade.commission), 'right'],
  ['成交手数', 76, (trade) => formatPrice(trade.quantity), 'right'],
  ['成交时间', 168, (trade) => formatDateTimeText(trade.tradeTime)],
)

/**
 * The reason falls back to a dash with ||, so an empty string shows the dash too, not an empty
 * cell.
 */
export const SIGNAL_COLUMNS = listColumns<TradeSignal>(
  ['日期时间', 160, (signal) => formatDateTimeText(signal.createdAt)],
  ['合约', 124, cells.contractText],
  ['策略指令', 100, cells.instructionText],
  ['请求数量', 66, cells.requestedLots, 'right'],
  ['已完成', 60, (signal) => formatLots(signal.completedQuantity), 'right'],
  ['内部撮合', 66, (signal) => formatLots(signal.internalMatchedQuantity), 'right'],
  ['柜台成交', 66, (signal) => formatLots(signal.externalFilledQuantity), 'right'],
  ['剩余数量', 66, (signal) => formatLots(signal.remainingQuantity), 'right'],
  ['下单方式', 72, (signal) => cells.orderMethodWord(signal.orderMethod)],
  ['状态', 80, cells.signalStatus],
  ['未完成原因', 146, (signal) => ({ text: signal.failureReason || '—', wraps: true })],
)

/**
 * The small text under the symbol is the variety name, or the exchange when that is empty. 操作 has
 * no cell function, so this table gives it no content.
 */
export const PAUSED_COLUMNS = listColumns<PausedContract>(
  ['合约', 3, ({ symbol, varietyName, exchange }) => ({ text: symbol || '—', small: varietyName || exchange })],
  ['暂停时间', 3, (contract) => formatDateTimeText(contract.pausedAt)],
  ['在途委托', 2, (contract) => formatLots(contract.activeOrderQuantity), 'right'],
  ['排队信号', 2, (contract) => formatLots(contract.queuedSignalCount), 'right'],
  ['操作', 2, undefined, 'right'],
)
