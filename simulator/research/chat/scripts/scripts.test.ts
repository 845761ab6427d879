/*
 * Plays questions through the simulator's client and checks that the answers agree with what the
 * other endpoints then report. The main checks follow links, files, jobs and bills from an answer
 * or its events back to the stored records. Further suites run the landing cards per edition and
 * locale, and the overseas edition's wording and currency.
 */
import { describe, expect, test } from 'vitest'
import { researchClient, type Json } from '../../testing/client'

/**
 * Plurals that adding an "s" would get wrong; other kinds take the "s", as in
 * `strategy-backtests`.
 */
const COLLECTIONS: Record<string, string> = { strategy: 'strategies', 'factor-analysis': 'factor-analyses' }

/** The request that reads what a link of an answer points to. */
const readsOf = (answer: string) =>
  [...answer.matchAll(/\]\((?!https:)([^)]+)\)/g)].map(([, target]) => {
    // A target that is no asset link leaves `kind` undefined and is read as a workspace path.
    // Links starting with `https:` were already left out.
    const [, kind, id] = /^yune:\/\/([a-z-]+)\/([0-9a-f]{24})$/.exec(target) ?? []
    return kind
      ? `${COLLECTIONS[kind] ?? `${kind}s`}/${id}`
      : `workspace/files/preview?path=${target}&offset=0&limit=100`
  })

describe('the domestic edition', () => {
  const { get, ask } = researchClient()

  test.each([
    'ETF 双均线回测',
    '写一个 20 日动量因子',
    '排版',
    '所有步骤',
    '沪铜画图',
    '止损改成 2 倍 ATR',
    '创建技能',
  ])('%s: all that the answer links to exists', async (question) => {
    const reads = readsOf((await ask(question)).answer)
    // Without this, an answer with no links would pass the loop below untested.
    expect(reads).not.toEqual([])
    // The path is on both sides so that a failure names the link.
    for (const read of reads) expect({ read, http: (await get(read)).http }).toEqual({ read, http: 200 })
  })

  test('a backtest reports its files, its draft and its job, and is billed', async () => {
    const { at, runId, events, answer } = await ask('螺纹钢策略回测')
    const updates = events.filter(({ type }) => type === 'resource_update')
    for (const { resource, content, etag } of updates.filter(({ phase }) => phase === 'written')) {
      // Reads each written file back: the event must carry the stored content and the same etag.
      expect(await get(`workspace/files/content?path=${resource.path}`)).toMatchObject({ content, etag })
    }
    const { resources, tasks } = await get(`${at}/resources`)
    // The order matters, as the strategy is taken from index 1 below.
    expect(resources.map(({ kind }: Json) => kind)).toEqual(['file', 'strategy', 'file'])
    expect(tasks).toMatchObject([{ run_id: runId, files: [{ title: 'backtest.py' }, { title: 'report.md' }] }])
    const [job] = (await get(`${at}/strategy-backtests`)).runs
    expect(job).toMatchObject({ strategy_id: resources[1].id, status: 'succeeded', origin: { chat_run_id: runId } })
    const { metrics, charged_credits } = await get(`strategy-backtests/${job.id}`)
    expect(answer).toContain(`${(metrics.total_return * 100).toFixed(2)}%`)
    expect((await get(`billing/entries/${job.id}`)).settled_amount).toBe(charged_credits)
  })

  test('a failed write leaves no file and no resource', async () => {
    const { at, events } = await ask('写入失败')
    // The last update counts, since it holds the outcome of the write.
    const { phase, resource } = events.findLast(({ type }) => type === 'resource_update')!
    expect({ phase, http: (await get(`workspace/files/content?path=${resource.path}`)).http }).toEqual({
      phase: 'failed',
      http: 404,
    })
    expect((await get(`${at}/resources`)).resources).toEqual([])
  })

  test('a failed run is repaired, and its strategy tuned for one bill', async () => {
    // Relies on the search listing the strategy before its run.
    const [strategy, run] = (await get('asset-references/search?q=风险平价&limit=20')).items.map(
      ({ kind, id }: Json) => ({ kind, id }),
    )
    // The label "回测" is stripped before matching, so the repair wording decides.
    const repaired = await ask('帮我修复这个执行报错 [回测](yune://x)', { asset_references: [run] })
    expect(repaired.answer).toContain('已修复')
    const tuned = await ask('请检查当前参数并进行参数调优', { asset_references: [strategy] })
    const [tuning] = (await get(`${tuned.at}/strategy-backtests`)).tunings
    expect(tuned.answer).toContain(`yune://strategy-tuning/${tuning.id}`)
    // Six child entries are settled under the tuning's own id, with the amount as a string.
    expect(await get(`billing/entries/${tuning.id}`)).toMatchObject({ child_count: 6, settled_amount: '15' })
  })
})

describe.each([
  ['corvane', 'zh-CN'],
  ['zwk', 'zh-TW'],
  ['zwk', 'en'],
] as const)('%s in %s', (edition, locale) => {
  const { get, ask } = researchClient(edition)

  test('every landing card sets the agent to work', { timeout: 30_000 }, async () => {
    for (const { prompt } of (await get(`homepage-cards?locale=${locale}`)).cards) {
      const types = (await ask(prompt)).events.map(({ type }) => type)
      // A reply that only asks back, such as `clarify`, runs no tool and would fail here.
      expect(types, prompt).toContain('tool_end')
      expect(types.at(-1), prompt).toBe('completed')
    }
  })
})

describe('the overseas edition', () => {
  const { get, ask } = researchClient('zwk')

  test.each([
    ['Write a US factor of the price change over 60 trading days', /^[^\p{Script=Han}]+U\.S\. 60-day momentum/u],
    ['建立一個港股策略並回測', /回測已完成[^]*港股雙均線擇時/],
  ])('%s', async (question, expected) => {
    const { at, answer } = await ask(question)
    expect(answer).toMatch(expected)
    // The currency follows the edition, as both the English and the Chinese question expect USD.
    expect((await get(`${at}/costs`)).runs[0].display_pricing.currency).toBe('USD')
  })
})
