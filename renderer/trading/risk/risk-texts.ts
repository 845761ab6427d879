/*
 * Turns risk records into the labels, tones and table columns of the risk page. The functions keep
 * no state and depend on their argument alone. The scope helpers branch on `isAccountScope`, and
 * the handling of an event is derived from the label that `eventType` gives it, so those labels
 * also act as codes. Missing values get a fallback text instead of an empty cell. Columns with a
 * `slot` give no main text here.
 */
import { hasFigures } from '@/renderer/trading/api/fields'
import type { RiskConfiguration, RiskEvent, RiskOverview } from '@/renderer/trading/api/risk/records'
import { upper } from '@/renderer/trading/shared/sheets/formats'
import type { Figure, TagTone, TextColumn } from '@/renderer/trading/shared/sheets/text-columns'
import { formatDateTimeText } from '@/renderer/ui/format'

/** A limit without its sign or trailing zeros: 0.125 is 12.5%. */
const formatLimit = (ratio?: number) =>
  ratio === undefined ? '—' : `${(Math.abs(ratio) * 100).toFixed(12).replace(/\.?0+$/, '')}%`

export function riskCounters(overview?: RiskOverview): Figure[] {
  // The dash means that the overview has no figures at all; a single count that is missing from
  // one that has them is shown as 0. The tag stays the same whatever the count is.
  const counter = (label: string, count: number | undefined, text: string, tone: TagTone) => ({
    label,
    text: hasFigures(overview) ? String(count ?? 0) : '—',
    tag: { text, tone },
  })
  return [
    counter('已停止策略', overview?.stoppedStrategyCount, 'STOPPED', 'idle'),
    counter('临近阈值', overview?.nearThresholdCount, 'WARNING', 'warn'),
    counter('今日拦截', overview?.todayInterceptCount, 'INTERCEPTED', 'danger'),
    counter('待处理差值', overview?.pendingDifferenceCount, 'PENDING', 'warn'),
  ]
}

export const isAccountScope = (row: RiskConfiguration) => row.scopeType === 'REAL_ACCOUNT'

/**
 * The scope type keeps an account and a strategy with the same number apart. `objectId` comes
 * first here but last in `scopeIdOf`: an account with object id 9 and account id 4 has the key
 * REAL_ACCOUNT:9 and the path id 4.
 */
export const configurationKey = (row: RiskConfiguration) =>
  `${row.scopeType}:${row.objectId ?? row.assetUnitId ?? row.realAccountId}`

/** The id of the account or unit in request paths. */
export const scopeIdOf = (row: RiskConfiguration) =>
  Number((isAccountScope(row) ? row.realAccountId : row.assetUnitId) ?? row.objectId)

export function scopeName(row: RiskConfiguration): string {
  // `||` also passes over empty strings, so a blank name falls through to the next field.
  if (!isAccountScope(row)) {
    return row.strategyName || row.assetUnitName || row.objectName || row.objectCode || '未命名策略'
  }
  const name = row.accountName || row.objectName || '账号级'
  const code = row.accountCode || row.objectCode
  return code && !name.includes(code) ? `${name} · ${code}` : name
}

export const CONFIGURATION_COLUMNS: TextColumn<RiskConfiguration>[] = [
  { head: '适用范围', slot: 'scope', below: (row) => (isAccountScope(row) ? '账户级' : '实盘策略') },
  { head: '单日止损线', align: 'right', width: '104px', text: (row) => formatLimit(row.dailyLossLimit) },
  { head: '保证金上限', align: 'right', width: '112px', text: (row) => formatLimit(row.marginRatioLimit) },
  { head: '状态', slot: 'status', align: 'right', width: '128px' },
  { head: '操作', slot: 'action', align: 'right', width: '80px' },
]

/**
 * The first match wins, so the order matters: SELF_TRADE_DIFFERENCE is a difference and
 * SELF_TRADE_REJECT an interception, though both contain a later pattern. Severity counts only
 * when the code matches nothing. `eventHandling` compares these labels, so a change of one has to
 * be made there as well.
 */
export function eventType(event: RiskEvent): string {
  const code = upper(event.eventType || event.eventCategory)
  if (/INVARIANT|DIFFERENCE/.test(code)) return '差值'
  if (code.includes('SELF_TRADE')) return '拦截'
  if (code.includes('REJECT')) return '拒单'
  if (upper(event.severity) === 'WARNING') return '预警'
  return upper(event.severity) === 'CRITICAL' ? '急停' : '拦截'
}

export function eventHandling(event: RiskEvent): { text: string; tone: 'ok' | 'warn' | 'danger' | 'idle' } {
  const type = eventType(event)
  const status = upper(event.handlingStatus)
  const isRejected = upper(event.decision) === 'REJECT'
  // A difference waits for release until it is resolved, whatever was decided about it.
  if (type === '差值' && status !== 'RESOLVED') return { text: '待放行', tone: 'warn' }
  // The decision goes before the status: a rejected interception that is still PENDING reads
  // "已拦下", not "待确认".
  if (type === '拦截' && isRejected) return { text: '已拦下', tone: 'danger' }
  if (type === '拒单' && isRejected) return { text: '拒单', tone: 'danger' }
  if (status === 'PENDING') return { text: '待确认', tone: 'warn' }
  if (status === 'ACKNOWLEDGED') return { text: '待处理', tone: 'warn' }
  // An unknown or missing status ends as merely recorded.
  return status === 'RESOLVED' ? { text: '已处理', tone: 'ok' } : { text: '已记录', tone: 'idle' }
}

export const EVENT_COLUMNS: TextColumn<RiskEvent>[] = [
  { head: '日期时间', width: '176px', text: (event) => formatDateTimeText(event.occurredAt || event.createdAt) },
  { head: '类型', width: '80px', text: eventType, tag: () => 'idle' },
  {
    head: '实盘策略',
    width: '15%',
    text: (event) => event.assetUnitName || event.accountName || event.accountCode || '账户级',
  },
  { head: '内容', text: (event) => event.content || event.message || event.reasonCode || '—' },
  { head: '处理状态', slot: 'handling', width: '88px' },
]

/** The confirmation of the emergency stop. Without a count it names no strategies: it stops all that run by then. */
export function emergencySentence({ runningStrategyCount, runningStrategies = [] }: Partial<RiskOverview> = {}) {
  const consequence = '，暂停工作流、撤销在途委托，持仓保留。确定执行？'
  // A count of 0 takes this branch as well, so the question never offers to stop 0 strategies.
  if (!runningStrategyCount) return `将立即急停全部运行中的策略${consequence}`
  const names = runningStrategies
    .map((entry) => entry.strategyName || entry.assetUnitName || entry.name)
    .filter(Boolean)
  // Entries without a name are left out but still counted: 3 strategies with two names read "3
  // 个运行中的策略（甲、乙）". With no names the brackets go too.
  return `将立即急停 ${runningStrategyCount} 个运行中的策略${names.length ? `（${names.join('、')}）` : ''}${consequence}`
}
