/*
 * Sends a sweep through the research pages and expects it to find nothing. A tour is a route with
 * the selectors to click there. Fixed routes take their clicks from `CLICKS`, while pages with an
 * id in their address come from `toursWithIds`, which first creates the conversation and the
 * shares they show.
 */
import { expect, test } from 'vitest'
import { demoAssetId } from '@/simulator/research/assets/ids'
import type { JourneyClient } from '../client'
import { startJourney } from '../journey'
import { RESEARCH_ROUTES } from '../routes'
import { shareDemoRun } from '../steps/research'
import { button, Sweep, SWEEP_LIMIT_MS, tab, type Tour } from './sweep/sweep'

const FACTOR = demoAssetId('factor', 1)
const STRATEGY = demoAssetId('strategy', 1)

const treeRow = (path: string) => `.tree-row[title="${path}"]`

/**
 * A route without an entry gets undefined clicks.
 */
const CLICKS: Record<string, string[]> = {
  '/chat': [button('通知中心')],
  '/schedules': [tab('执行记录')],
  '/profile': ['[aria-label="算力消耗记录"] button:has-text("扣费")'],
}

async function toursWithIds(client: JourneyClient): Promise<Tour[]> {
  await client.control('site', 'research/corvane/lab', { stepMs: 0 })
  const { session_ids } = await client.control<{ session_ids: string[] }>('site', 'research/corvane/chat', {
    conversations: [{ title: '巡检', rounds: [{ text: '回测' }, { text: '所有步骤' }] }],
  })
  // The first selector has two alternatives: the opener while no panel exists, otherwise the panel
  // itself, so an open workbench still offers a target. `uploads` precedes the file inside it.
  return [
    {
      route: `/chat/${session_ids[0]}`,
      clicks: [
        // Once opened, the workbench stays open.
        '[aria-label="展开工作台"]:not(body:has(.workspace-panel) *), .workspace-panel',
        '.process-head',
        ...['AGENTS.md', 'uploads', 'uploads/daily-bars.csv'].map(treeRow),
      ],
    },
    { route: `/factors/${FACTOR}?factor_view=analyses`, clicks: [tab('调优历史'), tab('版本历史')] },
    { route: `/strategies/${STRATEGY}`, clicks: [tab('调优历史'), tab('版本历史')] },
    { route: `/share/factor/${(await shareDemoRun(client, 'factor')).token}` },
    { route: `/share/backtest/${(await shareDemoRun(client, 'strategy')).token}` },
  ]
}

test(
  'every research page survives its services',
  async () => {
    const { client } = await startJourney()
    await client.control('site', 'market', { tickMs: 0 })
    const tours = [
      ...RESEARCH_ROUTES.map((route) => ({ route, clicks: CLICKS[route] })),
      ...(await toursWithIds(client)),
    ]
    const sweep = await Sweep.start(client)
    // Kept until the recorded breaches are deleted, because a failed expectation would end the
    // test before the clean-up.
    const findings = await sweep.run(tours)
    // A page can only ask for what the spoiled responses have told it.
    await fetch(`${client.services.site}/simulator/research/breaches`, { method: 'DELETE' })
    expect(findings).toEqual([])
  },
  SWEEP_LIMIT_MS,
)
