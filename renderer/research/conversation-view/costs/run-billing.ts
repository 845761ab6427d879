/*
 * Decides from one billing record and its run what the run cost, how far it has been charged and
 * which status and note describe that. An estimate built from token usage and billed web tools
 * fills in while the bill is open or not enforced; a complete bill with a usable amount is taken
 * as it stands. `decideRunBilling` is a chain of early returns, so the order of its cases is part
 * of the rules. `isUnsettled` answers separately whether another request could bring news.
 */
import { textOf } from '@/renderer/research/conversation-engine/runs/values'
import { formatCredits } from '@/renderer/research/foundation/amounts/credits'
import type { ConversationRun } from '@/renderer/research/foundation/records/conversation-run'
import type { RunBillingRecord } from '@/renderer/research/foundation/records/costs'
import { isSafeCount } from '@/renderer/utils/values'
import { estimateRunCost } from './cost-estimate'
import { amountOf, exceeds, sumDecimals, type Amount } from './decimals'

type BillingKind = 'charged' | 'partial' | 'pending' | 'waived' | 'review' | 'estimated' | 'unavailable'

/** Texts are zh-CN; `localizeCostText` translates them for display. */
export interface BillingDecision {
  runId: string
  kind: BillingKind
  status: string
  note: string
  amountCompute?: string
  settledAmountCompute?: string
  /** The amount contains an estimate. */
  estimated: boolean
  /** The amount is the run's full cost. */
  complete: boolean
}

export type WebTool = 'search' | 'fetch'
const WEB_TOOLS = ['search', 'fetch'] as const
export const WEB_NOTES = {
  search: { open: '联网搜索算力尚未确定，当前总费用不完整。', included: '本轮总费用已包含账单确认的联网搜索算力。' },
  fetch: { open: '网页读取算力尚未确定，当前总费用不完整。', included: '本轮总费用已包含账单确认的网页读取算力。' },
}

/**
 * Without a run there is no timeline to search, and the answer is false.
 */
export const callsWebTool = (tool: WebTool, run: ConversationRun | undefined): boolean =>
  run?.timeline.some(({ kind, name }) => kind === 'tool' && name === `yune_web_${tool}`) ?? false

/**
 * Any one sign marks the tool as used: a call in the timeline, a count above zero or a billed
 * amount above zero. An undefined `amount` together with `used` therefore means a cost that is not
 * known yet.
 */
export function webUsage(tool: WebTool, record: RunBillingRecord | undefined, run: ConversationRun | undefined) {
  const reported = record?.[`${tool}_count`]
  const count = isSafeCount(reported) ? reported : undefined
  const amount = amountOf(record?.[`${tool}_amount_compute`])
  return { count, amount, used: callsWebTool(tool, run) || Boolean(count) || exceeds(amount, '0') }
}

const stateOf = ({ billing_state }: RunBillingRecord) => textOf(billing_state)?.toLowerCase() ?? ''

function ruleNote({ rule_source }: RunBillingRecord): string {
  if (rule_source === 'snapshot') return '试算使用本轮冻结的展示价格。'
  if (rule_source === 'current') return '本轮冻结价格不可用，试算使用当前展示价格，不能作为历史实收金额。'
  return '本轮价格规则不可用。'
}

/** The estimated model cost plus the billed web tools. */
function estimateTotal(record: RunBillingRecord, run: ConversationRun | undefined) {
  const model = run && estimateRunCost(run, record)
  if (!model) return undefined
  // A used tool without a billed amount adds '0' to the total but makes it incomplete. With a
  // model cost of 41.5, a search billed at 0.1 gives 41.6, while an unbilled search leaves 41.5
  // and `complete` false.
  const used = WEB_TOOLS.map((tool) => ({ tool, ...webUsage(tool, record, run) })).filter(({ used }) => used)
  return {
    total: sumDecimals([model.compute, ...used.map(({ amount }) => amount ?? '0')]),
    complete: used.every(({ amount }) => amount !== undefined),
    note: [
      ruleNote(record),
      '模型算力按基础费率及账单换算比例试算，高低峰和长上下文可能使最终值不同。',
      ...used.map(({ tool, amount }) => WEB_NOTES[tool][amount === undefined ? 'open' : 'included']),
    ].join(''),
  }
}

/**
 * An undefined operand loses to a known one, and two undefined operands give undefined.
 */
const larger = (a: Amount, b: Amount): Amount => (a === undefined || exceeds(b, a) ? b : a)

/** How a run's bill reads; the first case that applies decides. */
export function decideRunBilling(
  record: RunBillingRecord | undefined,
  run: ConversationRun | undefined,
): BillingDecision {
  const decide = (
    kind: BillingKind,
    status: string,
    note: string,
    more?: Partial<BillingDecision>,
  ): BillingDecision => ({
    runId: record?.run_id ?? run?.id ?? 'unknown',
    kind,
    status,
    note,
    estimated: false,
    complete: false,
    ...more,
  })
  // Comes before the check for a missing record, so inherited runs get this explanation with or
  // without a bill.
  if (record?.inherited_partial || run?.inherited_partial) {
    return decide('unavailable', '缺少完整用量', '这是继承的部分运行记录，不能将整轮账单或估算当作部分费用。')
  }
  if (!record) return decide('unavailable', '账单记录缺失', '此运行暂时没有可核对的算力记录。')

  const estimate = estimateTotal(record, run)
  const complete = estimate?.complete ?? false
  // Nothing is charged in these modes, so the settled amount is '0' and the billed amount is
  // ignored, whatever the record holds.
  if (record.billing_mode === 'off' || record.billing_mode === 'shadow') {
    const mode = record.billing_mode === 'shadow' ? '影子计费' : '计费关闭'
    const note = `${mode}，不会实际扣费。${estimate?.note ?? '用量或价格不完整，无法试算。'}`
    const amounts = { amountCompute: estimate?.total, settledAmountCompute: '0' }
    return decide('estimated', '试算 · 未扣费', note, { ...amounts, estimated: true, complete })
  }

  const billed = amountOf(record.amount_compute)
  const settled = amountOf(record.settled_amount_compute)
  const hasSettled = exceeds(settled, '0')
  // The cost shown is not less than what was already charged: billed 10 with 12 settled reads 12.
  // A settled zero is no evidence of a cost and is left out.
  const known = { amountCompute: larger(billed, hasSettled ? settled : undefined), settledAmountCompute: settled }
  const state = stateOf(record)
  const needsReview = /review|invalid|error|failed|unknown/.test(state)

  if (record.billing_complete === true && billed !== undefined) {
    if (needsReview) return decide('review', '待复核', '算力记录需要复核，暂不视为已完成扣款。', known)
    const final = { amountCompute: billed, settledAmountCompute: settled, complete: true }
    // A waived state beats a positive billed amount, so '0' must come after the spread of `final`
    // to replace it.
    if (!exceeds(billed, '0') || state === 'no_charge' || state === 'waived') {
      return decide('waived', '免收', '本轮实际算力为零。', { ...final, amountCompute: '0' })
    }
    if (hasSettled && exceeds(billed, settled)) {
      return decide('partial', '部分扣款', `已扣 ${formatCredits(settled)}，总费用 ${formatCredits(billed)}。`, final)
    }
    // Reached with a charge that covers the bill, or with a settled state even if no settled
    // amount is given.
    if (hasSettled || state === 'settled') return decide('charged', '已扣', '', final)
    return decide('pending', '待结算', '账单算力已确定，等待结算。', final)
  }

  // While the bill is open, the larger of known amount and estimate is shown: 10 against 41.5
  // gives 41.5, and 50 against 41.5 stays 50. `estimated` is set in both cases, since it depends
  // on whether an estimate exists.
  const open = { ...known, amountCompute: larger(known.amountCompute, estimate?.total), estimated: Boolean(estimate) }
  if (needsReview) {
    const charged = hasSettled ? `已扣 ${formatCredits(settled)}。` : ''
    const note = estimate?.note ?? '账单尚不完整，且缺少可用的试算价格、换算比例或用量。'
    return decide('review', '待复核', charged + note, open)
  }
  if (hasSettled) {
    const note = `目前已扣 ${formatCredits(settled)}。${estimate?.note ?? '账单仍在更新。'}`
    // `complete` here tells whether the estimate covers the web tools used, not whether billing
    // has finished.
    return decide('partial', '部分扣款 · 待结算', note, { ...open, complete })
  }
  if (estimate) return decide('estimated', '估算 · 待结算', estimate.note, { ...open, complete })
  return decide('review', '待复核', '账单尚不完整，且缺少完整用量、历史展示价格或算力换算比例。', known)
}

/** The bill can still change by itself, so it is worth polling. */
export function isUnsettled(record: RunBillingRecord): boolean {
  const { inherited_partial, billing_mode, billing_complete, amount_compute, settled_amount_compute } = record
  // The first three words match anywhere, so 'needs_review' is closed. The others must be the
  // whole state, which keeps 'unsettled' from passing as 'settled'.
  const isClosed = /review|invalid|failed|^(?:settled|charged|no_charge|waived|released)$/.test(stateOf(record))
  if (inherited_partial || billing_mode !== 'enforced' || isClosed) return false
  // A complete bill is still open while its amount exceeds the charge, such as 10 against 4; a
  // missing charge counts as zero.
  return billing_complete === false || exceeds(amount_compute, amountOf(settled_amount_compute) ?? '0')
}
