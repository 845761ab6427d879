/*
 * Checks the path from a billing record to displayed text in stages: the model estimate, the
 * decision for one run, the sum over a round and the English lines. The tables state just what
 * differs from the fully settled fixture bill, so the expected figures build on its 10 billed and
 * 41.5 estimated Credits.
 */
import { ref } from 'vue'
import { expect, test } from 'vitest'
import type { ResearchLocale, Translate } from '@/renderer/research/foundation/i18n'
import type { RunBillingRecord } from '@/renderer/research/foundation/records/costs'
import { estimateRunCost } from './cost-estimate'
import { costNoteLine, costStatusLine } from './metric-texts'
import { decideRunBilling } from './run-billing'
import { bill, PRICING, runOf } from './testing/fixtures'
import { summarizeTurnCosts } from './turn-costs'

const run = runOf()
/**
 * Reopens the fixture bill so that the estimate comes into play; the billed amount of 10 stays in
 * place unless a case replaces it.
 */
const open = { billing_complete: false, settled_amount_compute: '0' }
const turnOf = (record: RunBillingRecord) => summarizeTurnCosts(run, new Map([['r1', run]]), { runs: [bill(record)] })

// With cache writes included, they cost the input price: 1.5 × 2 + 0.1 + 0.8 = 3.9 CNY, or 39
// Credits. In USD the factor is 70, so 4.15 gives 290.5. The cases without a result show that an
// estimate is withheld rather than guessed.
test.each<[RunBillingRecord, string | undefined]>([
  [{}, '41.5'],
  [{ display_pricing: { ...PRICING, cache_write_billing: 'included' } }, '39'],
  [{ display_pricing: { ...PRICING, currency: 'USD' } }, '290.5'],
  [{ display_pricing: { ...PRICING, currency: 'USD' }, rule_source: 'current' }, undefined],
  [{ display_pricing: { ...PRICING, cache_write_1h: '4' } }, undefined],
  [{ display_pricing: { ...PRICING, output: '-8' } }, undefined],
  [{ cny_to_compute: '0' }, undefined],
])('the estimate of %j is %s', (record, compute) => {
  expect(estimateRunCost(run, bill(record))?.compute).toBe(compute)
})

// The cases follow the order of the decisions. The mixed-case 'Needs_Review' also covers the
// lowercasing of states, and the case at 50 shows a billed amount winning over a smaller estimate.
test.each<[RunBillingRecord | undefined, string, string | undefined, estimated: boolean, complete: boolean]>([
  [{ inherited_partial: true }, '缺少完整用量', undefined, false, false],
  [undefined, '账单记录缺失', undefined, false, false],
  [{ billing_mode: 'shadow', search_amount_compute: '0.1' }, '试算 · 未扣费', '41.6', true, true],
  [{ billing_state: 'Needs_Review', settled_amount_compute: '12' }, '待复核', '12', false, false],
  [{ billing_state: 'waived' }, '免收', '0', false, true],
  [{ settled_amount_compute: '4' }, '部分扣款', '10', false, true],
  [{}, '已扣', '10', false, true],
  [{ settled_amount_compute: '0' }, '待结算', '10', false, true],
  [{ ...open, billing_state: 'failed' }, '待复核', '41.5', true, false],
  [{ ...open, settled_amount_compute: '2', amount_compute: '50' }, '部分扣款 · 待结算', '50', true, true],
  [{ ...open, search_count: 1 }, '估算 · 待结算', '41.5', true, false],
  [{ ...open, display_pricing: null }, '待复核', '10', false, false],
])('the bill %j is %s at %s', (record, status, amountCompute, estimated, complete) => {
  const decision = decideRunBilling(record && bill(record), run)
  expect({
    status: decision.status,
    amountCompute: decision.amountCompute,
    estimated: decision.estimated,
    complete: decision.complete,
  }).toEqual({ status, amountCompute, estimated, complete })
})

test('a round adds its runs exactly, and is incomplete while one has no bill', () => {
  const runs = new Map(['r1', 'r2', 'r3'].map((id) => [id, runOf({ id, root_turn_id: 'r1' })]))
  // 0.1 + 0.2 must give exactly 0.3, which floating-point addition would miss. The first bill has
  // no fetch fields and counts as zero fetches, so the fetch totals stay known; 'r3' has no bill,
  // and 'other' is outside the round.
  const records = [
    bill({ amount_compute: '0.1' }),
    bill({ run_id: 'r2', amount_compute: '0.2', fetch_count: 2, fetch_amount_compute: '0.05' }),
    bill({ run_id: 'other' }),
  ]
  expect(summarizeTurnCosts(runOf({ included_run_ids: [...runs.keys()] }), runs, { runs: records })).toMatchObject({
    amountCompute: '0.3',
    fetchAmountCompute: '0.05',
    fetchCount: 2,
    status: '已扣 · 账单记录缺失',
    complete: false,
  })
})

/**
 * Falls back to the Chinese text when no English one is given, so a missing translation reaches
 * the check for Chinese characters below.
 */
const inEnglish = { locale: ref<ResearchLocale>('en'), t: ((zhCN, _, en = zhCN) => en) as Translate }

// The plain bill reads as two empty texts because a full charge needs no remark.
test.each<[RunBillingRecord, string, string]>([
  [{}, '', ''],
  [{ settled_amount_compute: '4' }, 'Partially charged', 'Charged 4 Credits, total cost 10 Credits.'],
  [open, 'Estimated · settlement pending · Includes estimate', 'frozen for this run. Model charges'],
  [
    { billing_mode: 'off' },
    'Estimate · not charged · Includes estimate',
    'Billing disabled. No charge will be made. The',
  ],
  [{ fetch_count: 1 }, 'Web fetch cost unknown · Incomplete', 'Credits for web fetch are not yet known'],
])('the bill %j reads "%s" in English', (record, status, note) => {
  const state = { loadState: 'ready', turn: turnOf(record) } as const
  expect(costStatusLine(state, inEnglish)).toBe(status)
  expect(costNoteLine(state, inEnglish)).toContain(note)
  // Also rejects Chinese commas and full stops, which a partly translated note could leave behind.
  expect(costNoteLine(state, inEnglish)).not.toMatch(/[\p{Script=Han}，。]/u)
})
