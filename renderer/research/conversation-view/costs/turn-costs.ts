/*
 * Adds up the cost of a round from its physical runs. `partsOfTurn` finds the runs and bills that
 * belong together, `summarizeRunCost` prices each one through `decideRunBilling`, and
 * `aggregateRunCosts` merges the parts. `summarizeTurnCosts` then adds what the turn's own
 * timeline reveals about web tools. Unknown amounts stay undefined along the way, so a gap shows
 * as incomplete instead of as a free item.
 */
import type { Runs } from '@/renderer/research/conversation-engine/runs/logical-turns'
import { rootOf, type ConversationRun } from '@/renderer/research/foundation/records/conversation-run'
import type { RunBillingRecord, SessionCosts } from '@/renderer/research/foundation/records/costs'
import { isSafeCount } from '@/renderer/utils/values'
import { estimateRunCost } from './cost-estimate'
import { amountOf, sumDecimals, type Amount } from './decimals'
import { callsWebTool, decideRunBilling, WEB_NOTES, webUsage, type BillingDecision, type WebTool } from './run-billing'

interface CostBreakdown {
  modelAmountCompute?: string
  modelEstimated: boolean
  searchAmountCompute?: string
  searchCount?: number
  searchUsed: boolean
  fetchAmountCompute?: string
  fetchCount?: number
  fetchUsed: boolean
}

/** The cost of one physical run. */
export interface RunCostPart extends BillingDecision, CostBreakdown {
  /** Older bills have no fetch fields at all. */
  fetchFieldsPresent: boolean
}

/** The cost of a round. */
export interface CostSummary
  extends CostBreakdown, Pick<BillingDecision, 'amountCompute' | 'complete' | 'estimated' | 'status' | 'note'> {
  parts: readonly RunCostPart[]
}

/**
 * Called for single runs and again for the round, and an estimate's note may already hold the same
 * sentence, so it is added just once. The trim serves an empty note, as a charged bill has.
 */
function withOpenAmount<Cost extends { note: string; complete: boolean }>(cost: Cost, tool: WebTool): Cost {
  const { open } = WEB_NOTES[tool]
  return { ...cost, complete: false, note: cost.note.includes(open) ? cost.note : `${cost.note} ${open}`.trimStart() }
}

function summarizeRunCost(record: RunBillingRecord | undefined, run: ConversationRun | undefined): RunCostPart {
  const decision = decideRunBilling(record, run)
  if (record?.inherited_partial || run?.inherited_partial) {
    // No breakdown is given, even if the record holds amounts, because they belong to the whole
    // run and not to the inherited part.
    return { ...decision, modelEstimated: false, searchUsed: false, fetchUsed: false, fetchFieldsPresent: false }
  }
  // When the decision rests on an estimate, the model figure comes from the same estimate instead
  // of the bill's own model amount.
  const isModelEstimated = decision.estimated && run && record
  const modelAmount = isModelEstimated ? estimateRunCost(run, record)?.compute : amountOf(record?.model_amount_compute)
  const search = webUsage('search', record, run)
  const fetch = webUsage('fetch', record, run)
  const part: RunCostPart = {
    ...decision,
    modelAmountCompute: modelAmount,
    modelEstimated: Boolean(isModelEstimated) && modelAmount !== undefined,
    searchAmountCompute: search.amount,
    searchCount: search.count,
    searchUsed: search.used,
    fetchAmountCompute: fetch.amount,
    fetchCount: fetch.count,
    fetchUsed: fetch.used,
    fetchFieldsPresent: record !== undefined && ('fetch_count' in record || 'fetch_amount_compute' in record),
  }
  // A fetch without a billed amount makes even a settled bill incomplete and is named in the
  // status.
  if (!fetch.used || fetch.amount !== undefined) return part
  return withOpenAmount({ ...part, status: `${part.status} · 网页读取费用未知` }, 'fetch')
}

/**
 * Without this check an empty list would sum to '0' and read as a known zero cost.
 */
const sumAmounts = (amounts: readonly Amount[]): Amount => (amounts.length > 0 ? sumDecimals(amounts) : undefined)

function sumCounts(counts: readonly (number | undefined)[]): number | undefined {
  // One missing count turns the sum into NaN, which the check below turns into undefined; 2 plus
  // an unknown count is unknown, not 2.
  const sum = counts.reduce<number>((total, count) => total + (count ?? NaN), 0)
  return counts.length > 0 && isSafeCount(sum) ? sum : undefined
}

function aggregateRunCosts(parts: readonly RunCostPart[], emptyNote: string): CostSummary {
  const all = <Field extends keyof RunCostPart>(field: Field) => parts.map((part) => part[field])
  const distinct = (field: 'status' | 'note') => [...new Set(all(field))].filter(Boolean)
  const fetchUsed = all('fetchUsed').includes(true)
  /** A bill from before fetching existed adds nothing to a round in which another run fetched. */
  const isFetchFree = (part: RunCostPart) => fetchUsed && !part.fetchUsed && !part.fetchFieldsPresent
  // The total skips runs without an amount and relies on `complete` to mark the gap. The breakdown
  // amounts do not skip them: one unknown part makes that figure undefined.
  return {
    amountCompute: sumAmounts(all('amountCompute').filter((amount) => amount !== undefined)),
    modelAmountCompute: sumAmounts(all('modelAmountCompute')),
    modelEstimated: all('modelEstimated').includes(true),
    searchAmountCompute: sumAmounts(all('searchAmountCompute')),
    searchCount: sumCounts(all('searchCount')),
    searchUsed: all('searchUsed').includes(true),
    fetchAmountCompute: sumAmounts(parts.map((part) => (isFetchFree(part) ? '0' : part.fetchAmountCompute))),
    fetchCount: sumCounts(parts.map((part) => (isFetchFree(part) ? 0 : part.fetchCount))),
    fetchUsed,
    complete: parts.length > 0 && !all('complete').includes(false),
    estimated: all('estimated').includes(true),
    status: distinct('status').join(' · ') || '费用未知',
    note: parts.length > 0 ? distinct('note').join(' ') : emptyNote,
    parts,
  }
}

function partsOfTurn(turn: ConversationRun, runs: Runs, records: readonly RunBillingRecord[]): RunCostPart[] {
  const root = rootOf(turn)
  const included = turn.included_run_ids ?? []
  const isListed = included.length > 0
  // A list of included runs takes priority; without one, runs are grouped by their shared root.
  const members = new Map([...runs].filter(([id, run]) => (isListed ? included.includes(id) : rootOf(run) === root)))
  // A root turn that is not among the loaded runs still counts as part of its own round.
  if (!isListed && turn.id === root && !members.has(root)) members.set(root, turn)

  const belongs = ({ run_id = '', root_turn_id }: RunBillingRecord) =>
    isListed ? included.includes(run_id) : (root_turn_id ?? run_id) === root
  // Keyed by run id so that two records for one run are not added twice; the later record replaces
  // the earlier.
  const billed = new Map(records.filter(belongs).map((record) => [record.run_id ?? '', record]))
  // Looks through all records, not just those matched above, so a run billed under another root is
  // not reported as unbilled.
  const unbilled = [...new Set([...included, ...members.keys()])].filter(
    (id) => !records.some(({ run_id }) => run_id === id),
  )
  return [
    ...[...billed].map(([id, record]) => summarizeRunCost(record, members.get(id))),
    ...unbilled.map((runId) => {
      const part = summarizeRunCost(undefined, members.get(runId))
      // A run known just by its listed id has neither record nor run to name it, so the decision's
      // 'unknown' is replaced by that id.
      return members.has(runId) ? part : { ...part, runId, note: '此物理运行缺少可核对的算力记录。' }
    }),
  ]
}

export function summarizeTurnCosts(turn: ConversationRun, runs: Runs, costs: SessionCosts): CostSummary {
  let summary = aggregateRunCosts(partsOfTurn(turn, runs, costs.runs), '当前逻辑轮费用暂不可用。')
  // The timeline of an inherited partial turn adds nothing to its costs.
  if (turn.inherited_partial) return summary
  if (callsWebTool('search', turn)) {
    summary = { ...summary, searchUsed: true }
    // A search without an amount is flagged here just for estimated rounds, whereas the fetch
    // check below applies to settled ones as well.
    if (summary.estimated && summary.searchAmountCompute === undefined) summary = withOpenAmount(summary, 'search')
  }
  if (callsWebTool('fetch', turn)) {
    summary = { ...summary, fetchUsed: true }
    if (summary.fetchAmountCompute === undefined) summary = withOpenAmount(summary, 'fetch')
  }
  return summary
}
