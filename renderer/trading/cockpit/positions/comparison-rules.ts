import { textOf, type Fields } from '@/renderer/trading/api/fields'
import type { PositionComparison } from '@/renderer/trading/api/live-trading/activity-records'
import type { Contract } from '@/renderer/trading/api/live-trading/records'
import { upper } from '@/renderer/trading/shared/sheets/formats'

/** Of a position, or of a paused contract, which has no direction. */
export const positionKey = ({ symbol = '', exchange = '', direction = '' }: Contract & { direction?: string }) =>
  `${symbol}-${exchange}-${direction}`

export const comparisonLineKey = (line: PositionComparison, index = 0) =>
  line.recordId || line.legId || `${line.signalId || 'signal'}-${line.symbol ?? ''}-${line.direction ?? ''}-${index}`

/** Names a command on a row of the unit. One difference takes one decision at a time. */
export const rowCommandKey = (action: 'close' | 'resume' | 'difference', assetUnitId: number | null, key: string) =>
  `${action} unit ${assetUnitId} ${key}`

/** The response names where to post, and the request carries the login token: only the local backend qualifies. */
const hasLocalEndpoint = (action: Fields) => textOf(action.endpoint).startsWith('/api/v1/')

export const isNettingScope = (action: Fields) => upper(textOf(action.actionScope)) === 'NETTING_HISTORY'

export const canSupplementLine = (line: PositionComparison) =>
  line.canSupplement === true && hasLocalEndpoint(line.supplementAction)

export function canIgnoreLine({ canIgnore, ignoreAction: action }: PositionComparison): boolean {
  if (canIgnore !== true) return false
  const has = (field: string) => textOf(action[field]) !== ''
  return isNettingScope(action)
    ? has('historyId') && hasLocalEndpoint(action)
    : ['signalId', 'legId', 'targetVersion'].every(has)
}
