/*
 * Checks what a page asks about CLI accounts and turns it into a backend address, with a body
 * where a decision is sent. Unknown fields are refused, and each value is tested at run time
 * because the declared types don't bind what a page sends. Both exported functions throw an error
 * with a message for the user at the first failed check, before any request exists.
 */
import type { LiveCliQuery, LiveCliReconcileRequest } from '@/common/live-cli'

/** The backend path and body of a checked request; pages never choose either themselves. */
export interface ReconcileCall {
  path: string
  realAccountId: number
  /** Absent = the list is read. */
  body?: Record<string, unknown>
}

type Fields = Record<string, unknown>
type Rule = [field: string, holds: (value: unknown) => boolean, failure: string]

const PAGE_KINDS = ['positions', 'trades', 'orders']
const ORDER_STATES = ['ALL', 'OPEN', 'FILLED', 'CANCELLED', 'REJECTED', 'UNKNOWN']
const FINAL_STATES = ['CANCELLED', 'FILLED', 'REJECTED']
const ACCOUNTS = '/api/v1/cli/accounts'

export function buildCliPageUrl(query: LiveCliQuery, origin: string): string {
  const fields = asObject(query)
  if (!fields || !hasOnly(fields, ['realAccountId', 'kind', 'count', 'lastId', 'tradeDate', 'status'])) {
    throw new Error('CLI 页面查询参数无效')
  }
  // Nothing is converted, so an account id of '7' is refused. Both values go into the path
  // unescaped, which works because one is a whole number and the other a listed word.
  if (!isWhole(fields.realAccountId, 1) || !isOneOf(PAGE_KINDS)(fields.kind)) throw new Error('不支持的 CLI 页面查询')
  // The order of the rules fixes both which failure is reported first and the order of the
  // parameters in the URL.
  const options: Rule[] = [
    ['count', (count) => isWhole(count, 1, 100), '分页数量无效'],
    ['lastId', isId, '分页游标无效'],
    ['tradeDate', isCalendarDay, '交易日无效'],
    ['status', (status) => fields.kind === 'orders' && isOneOf(ORDER_STATES)(status), '订单状态无效'],
  ]
  const search = new URLSearchParams()
  for (const [field, holds, failure] of options) {
    const value = fields[field]
    // Only undefined counts as absent; null goes on to the check and is refused.
    if (value === undefined) continue
    if (!holds(value)) throw new Error(failure)
    search.set(field, String(value))
  }
  const url = `${origin}${ACCOUNTS}/${fields.realAccountId}/${fields.kind}`
  return search.size ? `${url}?${search}` : url
}

export function checkReconcileRequest(request: LiveCliReconcileRequest): ReconcileCall {
  const fields = asObject(request)
  // A request that is no object gives an undefined account id and fails the next check, so the
  // casts of fields below are sound.
  const { realAccountId, action } = fields ?? {}
  if (!isWhole(realAccountId, 1) || !isOneOf(['list', 'resolve'])(action)) throw new Error('历史订单核验参数无效')
  const path = `${ACCOUNTS}/${realAccountId}/reconciliations`
  // A list request that also carries a decision field, such as cliOrderId, is refused rather than
  // read as a list.
  const allowed = ['realAccountId', 'action', ...(action === 'resolve' ? ['cliOrderId', ...DECISION_FIELDS] : [])]
  if (!hasOnly(fields as Fields, allowed)) throw new Error('历史订单核验包含不支持的参数')
  if (action === 'list') return { path, realAccountId }

  const { cliOrderId, finalStatus, filledQuantity, evidence, revision, clientRequestId, confirmed } = fields as Fields
  // The upper limit applies to the evidence as sent, the lower one to its trimmed text:
  // '123456789' followed by four spaces has 13 characters but only 9 count, so it fails.
  const decided =
    isId(cliOrderId) &&
    isOneOf(FINAL_STATES)(finalStatus) &&
    isWhole(filledQuantity, 0) &&
    typeof evidence === 'string' &&
    evidence.length <= 2000 &&
    evidence.trim().length >= 10 &&
    typeof revision === 'string' &&
    /^[0-9a-f]{64}$/.test(revision) &&
    isId(clientRequestId) &&
    confirmed === true
  if (!decided) throw new Error('请明确确认柜台终态、成交手数和核验依据')
  return {
    path: `${path}/${cliOrderId}`,
    realAccountId,
    body: { confirmed, finalStatus, filledQuantity, evidence: evidence.trim(), revision, clientRequestId },
  }
}

const DECISION_FIELDS = ['finalStatus', 'filledQuantity', 'evidence', 'revision', 'clientRequestId', 'confirmed']

function asObject(value: unknown): Fields | undefined {
  return typeof value === 'object' && value !== null && !Array.isArray(value) ? (value as Fields) : undefined
}

function hasOnly(fields: Fields, allowed: readonly string[]): boolean {
  return Object.keys(fields).every((key) => allowed.includes(key))
}

function isWhole(value: unknown, least: number, most = Number.MAX_SAFE_INTEGER): value is number {
  return Number.isSafeInteger(value) && (value as number) >= least && (value as number) <= most
}

/**
 * Without dots or slashes an id stays a single path segment; '../../7' fails.
 */
function isId(value: unknown): boolean {
  return typeof value === 'string' && /^[\w-]{1,128}$/.test(value)
}

const isOneOf = (known: readonly string[]) => (value: unknown) => known.includes(value as string)

function isCalendarDay(value: unknown): boolean {
  if (typeof value !== 'string' || !/^\d{4}-\d{2}-\d{2}$/.test(value)) return false
  // The pattern lets 2026-02-29 and 2026-13-01 through. A day that rolls over into the next month
  // no longer starts with the given text, and an invalid date must be caught first because
  // toISOString would throw on it.
  const day = new Date(`${value}T00:00:00Z`)
  return !Number.isNaN(day.getTime()) && day.toISOString().startsWith(value)
}
