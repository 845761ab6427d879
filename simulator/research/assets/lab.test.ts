/*
 * Drives the research service through injected HTTP requests and checks what the demo libraries,
 * saved sources, backtests, sharing and tunings look like from outside. `call` acts as a user of
 * the API, `direct` changes how the simulator behaves, and `until` polls a path until it reaches a
 * state. One site serves the whole file, so writes and control settings made in one test are still
 * there in the next.
 */
import type { FastifyInstance } from 'fastify'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { createSiteService } from '../../site/service'
import { DEMO_LOGIN, Users } from '../../users'
import { requestId } from '../testing/client'
import { sum } from '../market/random'
import { demoAssetId, partId } from './ids'
import { factorSource } from './samples'

/**
 * The site gets this same store, so the tokens and users made here are known to it.
 */
const users = new Users()
const demoToken = users.token(users.find(DEMO_LOGIN.countryCode, DEMO_LOGIN.phone)!)
let site: FastifyInstance

beforeAll(async () => {
  site = await createSiteService(users)
  await direct({ stepMs: 0 })
})
afterAll(() => site.close())

// eslint-disable-next-line @typescript-eslint/no-explicit-any -- the tests read any field of the responses
type Json = any

/**
 * Gives the bare status code for an error, otherwise the parsed body, or an empty string if there
 * is none. This lets a test compare the result directly with 409 or 404.
 */
async function call(line: string, payload?: object, authorization = demoToken, prefix = 'velkoApi'): Promise<Json> {
  const [method, path] = line.split(' ') as ['GET', string]
  const response = await site.inject({
    method,
    url: `/${prefix}/yune/api/${path}`,
    payload,
    headers: { authorization },
  })
  return response.statusCode >= 400 ? response.statusCode : response.body && response.json()
}
const direct = (payload: object) => site.inject({ method: 'POST', url: '/simulator/research/corvane/lab', payload })

/**
 * Reads the revisions just before they are used, so the write that carries them is not stale. The
 * new `request_id` keeps it from counting as a repeat of an earlier one.
 */
async function revisions(asset: string) {
  const { source_revision, config_revision } = await call(`GET ${asset}`)
  const request_id = crypto.randomUUID()
  return { request_id, expected_source_revision: source_revision, expected_config_revision: config_revision }
}

async function until(path: string, state: object): Promise<Json> {
  // An error status is a number and matches no state, so it is simply tried again until the time
  // runs out. The path is read once more afterwards because the callback yields the assertion, not
  // the body.
  await vi.waitFor(async () => expect(await call(`GET ${path}`)).toMatchObject(state), { timeout: 20_000 })
  return call(`GET ${path}`)
}

test.each(['velkoApi', 'zwkApi'])('the demo libraries of %s hold valid documents with results', async (prefix) => {
  for (const kind of ['factors', 'strategies']) {
    const assets: Json[] = (await call(`GET ${kind}`, undefined, demoToken, prefix))[kind]
    // Comparing sets proves two things at once: no asset has another status, and the list is not
    // empty.
    expect(new Set(assets.map(({ validation }) => validation.status))).toEqual(new Set(['valid']))
    // An asset that was never run has `latest_run: null`, which `?.` turns into undefined.
    expect(assets.map((asset) => asset.latest_run?.status).slice(-3)).toEqual(['succeeded', 'failed', undefined])
  }
})

test('a saved source is pending, then judged; a repeat is the same write and a stale one a conflict', async () => {
  const created = await call('POST factors', {
    title: '新因子',
    description: '',
    market: 'etf',
    code: '',
    code_type: 'python',
    request_id: requestId('new'),
  })
  const path = `factors/${created.id}`
  const faulty = { request_id: requestId('first'), base_source_revision: 1, code: 'class A(Factor):\n    x = (1\n' }
  await direct({ validationMs: 200 })
  expect((await call(`PUT ${path}/source`, faulty)).validation.status).toBe('pending')
  // The same `request_id` is sent again, so the revision stays at 2 instead of rising to 3.
  expect((await call(`PUT ${path}/source`, faulty)).source_revision).toBe(2)
  // With a new `request_id` this is a write of its own, still based on revision 1 while the source
  // is at 2.
  expect(await call(`PUT ${path}/source`, { ...faulty, request_id: requestId('second') })).toBe(409)
  await until(path, { validation: { status: 'invalid', source_revision: 2, diagnostics: [{ line: 2, column: 9 }] } })
  expect(await call(`POST ${path}/analyses`, await revisions(path))).toBe(422)

  await call(`PUT ${path}/source`, {
    request_id: requestId('third'),
    base_source_revision: 2,
    code: factorSource('etf'),
  })
  const { id } = await call(`POST ${path}/analyses`, await revisions(path))
  await until(`factor-analyses/${id}`, { status: 'succeeded' })
  const version = await call(`POST ${path}/versions`, {
    run_id: id,
    name: '一',
    description: '',
    request_id: requestId('version'),
  })
  // Editing the working copy from outside leaves version 1 as its base but makes the content
  // differ, hence `modified: true`.
  await direct({ edit: { id: created.id, code: '' } })
  expect((await call(`GET ${path}`)).current_version).toEqual({ version: 1, modified: true })
  await call(`POST ${path}/versions/${version.id}/restore`, await revisions(path))
  expect((await call(`GET ${path}/source`)).code).toBe(factorSource('etf'))
  // Another user's asset is reported as not found, not as forbidden.
  expect(await call(`GET ${path}`, undefined, users.token(users.create('86', '13900000001')))).toBe(404)
})

// The two cases differ in kind: strategy 2 trades futures, and strategy 3 trades stocks and is
// bound to a factor version. `run-1` is the newest run of each.
test.each([2, 3])('the curve, trades, profits and metrics of demo strategy %i agree', async (number) => {
  const path = `strategy-backtests/${partId(demoAssetId('strategy', number), 'run-1')}`
  const { metrics, parameters } = await call(`GET ${path}`)
  // The sums below only work out if all rows fit into this one page of 5000.
  const rows = async (field: string): Promise<Json[]> =>
    (await call(`GET ${path}/result?field=${field}&offset=0&limit=5000`)).rows
  // The curve is thinned to 100 points, yet its last point must still carry the final equity.
  const chart = await call(`GET ${path}/chart?max_points=100`)
  const profit = metrics.final_equity - parameters.backtest.init_balance

  expect(sum((await rows('symbol_performance')).map((row) => row.net_pnl))).toBeCloseTo(profit, 1)
  expect(sum((await rows('trades')).map((row) => row.commission))).toBeCloseTo(metrics.account_summary.total_fee, 1)
  expect(sum(chart.trade_days.map((day: Json) => day.total))).toBe(metrics.trade_count)
  expect({ pointCount: chart.points.length, equity: chart.points.at(-1).equity }).toEqual({
    pointCount: 100,
    equity: metrics.final_equity,
  })
  expect(metrics.total_return).toBeCloseTo(profit / parameters.backtest.init_balance, 5)
})

test('a backtest can be held halfway, cancelled and made to fail; only a finished one is shared', async () => {
  const path = `strategies/${demoAssetId('strategy', 1)}`
  const start = async () => `strategy-backtests/${(await call(`POST ${path}/backtests`, await revisions(path))).id}`
  // The hold applies to runs started from now on, until `holdAt` is set to null again.
  await direct({ holdAt: 'simulation' })
  const held = await start()
  await until(held, { status: 'running', progress: { stage: 'simulation', percent: 69 } })
  // The key 0 picks the first row of the array, so the number of rows is left open.
  expect(await call(`GET ${held}/result?field=trades&offset=0&limit=100`)).toMatchObject({
    partial: true,
    rows: { 0: { side: 'buy' } },
  })
  expect(await call(`POST ${held}/share`, {})).toBe(409)
  await call(`POST ${held}/cancel`, {})
  await until(held, { status: 'cancelled', charged_credits: '0' })

  // Without lifting the hold the next runs would stop halfway too. `failNext` is used up by one
  // run: the one after it succeeds.
  await direct({ holdAt: null, failNext: true })
  await until(await start(), { status: 'failed', error: { message: 'MemoryError' } })
  await direct({ restartNext: true })
  await until(await start(), { status: 'succeeded', attempt: 2 })

  const finished = await start()
  await until(finished, { status: 'succeeded' })
  const { token, result } = await call(`POST ${finished}/share`, {})
  const read = () => call(`GET public/strategy-backtests/${token}`, undefined, '')
  expect({ tokenLength: token.length, read: await read() }).toEqual({ tokenLength: 43, read: result })
  expect(JSON.stringify(result)).not.toContain('initialize')
  await call(`DELETE ${finished}/share`)
  expect(await read()).toBe(404)
})

test("applying a tuning's candidate writes its parameters, and keeps code that is newer than the tuning", async () => {
  const id = demoAssetId('factor', 1)
  const rerun = await call(`POST factor-tunings/${partId(id, 'tuning-1')}/rerun`, { request_id: requestId('again') })
  const { candidates } = await until(`factor-tunings/${rerun.id}`, { status: 'succeeded' })
  // Candidates count from 0, so the second one has `candidate_index` 1.
  const { trial_id, run_id, metrics } = candidates[1]
  expect(await call(`GET factor-analyses/${run_id}`)).toMatchObject({
    tuning_id: rerun.id,
    candidate_index: 1,
    metrics,
  })

  const path = `factors/${id}`
  const { source_revision: base_source_revision } = await call(`GET ${path}/source`)
  // The tuning has already finished, so its candidates don't contain this added line.
  const newer = { code: `${factorSource('stock')}\n# newer`, base_source_revision, request_id: requestId('newer') }
  await call(`PUT ${path}/source`, newer)
  await call(`POST factor-tunings/${rerun.id}/apply`, { ...(await revisions(path)), trial_id })
  const { code, parameters } = await call(`GET ${path}/source`)
  // The window of 30 and the cycle of 3 come from the candidate, while the trailing comment shows
  // that the newer text was kept.
  expect({ code, adjustment_cycle: parameters.adjustment_cycle }).toEqual({
    code: `${factorSource('stock', 30)}\n# newer`,
    adjustment_cycle: 3,
  })
})
