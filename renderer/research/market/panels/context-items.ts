import type { MarketContextItem } from '../api/records'
import { isFiniteNumber } from '@/renderer/utils/values'
import { shownSign } from '@/renderer/utils/shown-figures'
import { formatCompact, formatNumber, labelIn, type Label } from '../formats'
import { MARKET_CONTEXT_LABELS } from './labels'

export const CONTEXT_TABS: Record<'shares' | 'futures', Record<string, Label>> = {
  shares: { risks: ['风险', '風險', 'Risks'], events: ['事件', '事件', 'Events'], flows: ['资金', '資金', 'Flows'] },
  futures: {
    fundamentals: ['基本面', '基本面', 'Fundamentals'],
    positions: ['持仓', '持倉', 'Positions'],
    contracts: ['合约', '合約', 'Contracts'],
  },
}

function withUnit(value: number, unit: MarketContextItem['value_unit']): string {
  switch (unit) {
    case 'ratio':
      return `${formatNumber(value, { maximumFractionDigits: 2 })}%`
    case 'days':
      return `${formatNumber(value, { maximumFractionDigits: 0 })} 天`
    case 'shares':
      return `${formatCompact(value, 4)} 股`
    case 'currency':
      return `${formatCompact(value, 4)} CNY`
    case 'quantity':
      return formatCompact(value, 4)
    default:
      return formatNumber(value, { maximumFractionDigits: 4 })
  }
}

function changeText(change: MarketContextItem['change']): string {
  if (!isFiniteNumber(change)) return ''
  const amount = formatCompact(Math.abs(change))
  if (shownSign(amount) === 0) return amount
  return (change > 0 ? '+' : '−') + amount
}

export function describeContextItem({ key, value, value_unit, text, detail, date, ratio, change }: MarketContextItem) {
  const details = [
    isFiniteNumber(value) && text,
    detail,
    typeof date === 'string' && date.slice(0, 10),
    ratio != null && `比例: ${ratio}%`,
  ]
  return {
    label: labelIn(MARKET_CONTEXT_LABELS, key) ?? '其他资料',
    value: isFiniteNumber(value) ? withUnit(value, value_unit) : text || '—',
    change: changeText(change),
    detail: details.filter(Boolean).join(' · '),
  }
}
