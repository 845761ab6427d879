/*
 * Defines the columns of the two position tables, the held positions and their comparison with the
 * targets. Each column turns a row into a text or into a cell with tone, small print or a dialog.
 * The comparison wordings come from comparison-texts, and the cells here add how they look. The 操作
 * columns pass no cell function.
 */
import type { PositionComparison, UnitPosition } from '@/renderer/trading/api/live-trading/activity-records'
import type { Contract } from '@/renderer/trading/api/live-trading/records'
import { formatDateTimeText, formatMoney, formatPercent, withProfitTone } from '@/renderer/ui/format'
import { listColumns, type Cell } from '../activity/list-columns'
import { formatLots, formatMinute, formatPrice, isShort, profitFigure } from '../formats'
import * as texts from './comparison-texts'

const INLINE_NOTE_LENGTH = 15

const contractCell = ({ symbol, varietyName }: Contract): Cell => ({ text: symbol || '—', small: varietyName })

/**
 * A direction other than LONG or SHORT is shown as it came, without a tone, rather than taken for
 * either side.
 */
function heldCell({ direction }: UnitPosition): Cell {
  if (direction === 'LONG') return { text: '买', tone: 'rise' }
  return direction === 'SHORT' ? { text: '卖', tone: 'fall' } : { text: direction || '—' }
}

/**
 * Whatever isShort does not accept shows as 多, the same split that the comparison texts make.
 */
const targetCell = (line: PositionComparison): Cell =>
  isShort(line) ? { text: '空', tone: 'fall' } : { text: '多', tone: 'rise' }

export const POSITION_COLUMNS = listColumns<UnitPosition>(
  ['合约', 124, contractCell],
  ['买卖', 42, heldCell],
  ['买入时间', 126, (row) => formatMinute(row.openTime)],
  ['开仓均价', 100, (row) => formatPrice(row.averageOpenPrice), 'right'],
  ['上一结算价', 84, (row) => formatPrice(row.previousSettlementPrice), 'right'],
  ['持仓数量', 66, (row) => formatLots(row.quantity), 'right'],
  ['当前价格', 80, (row) => formatPrice(row.currentPrice), 'right'],
  ['涨跌幅', 74, ({ priceChangeRate: rate }) => withProfitTone(formatPercent(rate)), 'right'],
  ['浮动盈亏', 122, (row) => profitFigure(row.floatingPnl), 'right'],
  ['市值', 124, (row) => formatMoney(row.marketValue), 'right'],
  ['操作', 62, undefined, 'right'],
)

/**
 * The tone sets simulated fills apart from a real broker position.
 */
const brokerCell = (line: PositionComparison): Cell => ({
  text: texts.brokerText(line),
  tone: texts.isPaperLine(line) ? 'paper' : undefined,
})

function pendingCell(line: PositionComparison): Cell {
  const text = texts.pendingText(line)
  // Goes by the line's own pending quantity, while the text may also draw on the action's
  // quantity.
  const tone = (line.pendingRepairQuantity ?? 0) > 0 ? 'attention' : 'quiet'
  // Compares with the shared constant, so rewording it there keeps the dot in step.
  return { text, tone, dot: text === texts.NOTHING_PENDING }
}

function noteCell(line: PositionComparison): Cell {
  const text = texts.noteText(line)
  // Spreading counts characters by code point instead of UTF-16 unit. A note of 15 gets no dialog
  // title, one of 16 does.
  return { text, wraps: true, dialogTitle: [...text].length > INLINE_NOTE_LENGTH ? '对账说明' : undefined }
}

export const COMPARISON_COLUMNS = listColumns<PositionComparison>(
  ['合约', 136, contractCell],
  ['方向', 42, targetCell],
  ['本策略目标', 86, texts.strategyTargetText, 'right'],
  ['账户轧差目标', 96, texts.nettingTargetText, 'right'],
  ['柜台实际持仓', 134, brokerCell, 'right'],
  ['待补差额', 102, pendingCell, 'right'],
  ['对账时间', 150, (line) => formatDateTimeText(line.checkTime)],
  ['备注', 90, noteCell],
  ['操作', 168, undefined, 'right'],
)
