/*
 * Chooses the texts around a CLI table: the message of an empty table, the warning about old data,
 * and the status and source lines. Each function takes the same snapshot of the panel's state and
 * returns the first text that applies, so the order of the checks sets their priority.
 */
import { formatCliTime } from '@/renderer/ui/format'
import type { CliKind } from './cli-columns'

interface Shown {
  kind: CliKind
  isConnected: boolean
  isLoading: boolean
  isLoaded: boolean
  /** Positions only: the backend holds a snapshot. */
  isAvailable: boolean
  isFiltered: boolean
  hasError: boolean
  snapshotTime: string
  snapshotStatus: string
  readAt: string
}

const EMPTY = { positions: '暂无持仓', trades: '暂无 CLI 成交记录', orders: '暂无 CLI 订单记录' }

/** The text of an empty table. */
export function emptyText({ kind, isLoading, isLoaded, isAvailable, isFiltered, hasError }: Shown): string {
  // Loading goes before the error, so a retry after a failed first read shows progress. Once rows
  // have been loaded, a refresh no longer changes this text.
  if (!isLoaded && isLoading) return '正在读取账号数据…'
  if (!isLoaded) return hasError ? '暂时无法读取数据' : '等待查询'
  if (kind === 'positions' && !isAvailable) return '尚未同步持仓'
  return isFiltered ? '没有符合筛选条件的记录' : EMPTY[kind]
}

/** A warning that the records may be stale. */
export function ageNotice({ kind, isConnected, snapshotStatus }: Shown): string {
  // A lost connection affects all three lists and outranks the sync states, which concern
  // positions only.
  if (!isConnected) return '柜台已断开，当前显示本地留存数据。连接后可继续同步。'
  if (kind !== 'positions') return ''
  if (snapshotStatus === 'SYNCING') return '正在同步本次连接的持仓，当前显示上次留存数据。'
  if (snapshotStatus === 'STALE') return '持仓暂未收到新的同步结果，当前显示上次留存数据，请留意柜台连接状态。'
  return ''
}

export function statusText({ kind, isLoading, snapshotTime, readAt }: Shown): string {
  // Positions show the time of the broker snapshot, not of the page's own read, so a running read
  // does not change this line.
  if (kind === 'positions') return snapshotTime ? `柜台同步于 ${formatCliTime(snapshotTime)}` : '尚未同步持仓'
  if (isLoading) return '正在读取…'
  return readAt ? `页面读取于 ${readAt}` : '尚未读取'
}

export function sourceText({ kind, snapshotTime }: Shown): string {
  if (kind !== 'positions') return `仅显示当前账号通过本地 CLI 留存的${kind === 'trades' ? '成交' : '订单'}记录`
  return snapshotTime ? `柜台持仓 · 同步于 ${formatCliTime(snapshotTime)}` : '柜台持仓'
}
