/*
 * Checks the feed and the link resolver with stubbed endpoints: when the workbench opens by
 * itself, how events, remembered entries and stored resources are merged, and what a link resolves
 * to or is refused for. openSession builds a feed around a real workbench state and opens session
 * 's' with run 'r1'; its `send` feeds events in and `phases` reads the merged list back. The link
 * tests go through stubAssets, which gives every endpoint it stubs the same record.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { effectScope, shallowReactive } from 'vue'
import { factorsApi } from '@/renderer/research/foundation/endpoints/factors-api'
import { sessionsApi } from '@/renderer/research/foundation/endpoints/sessions-api'
import { strategiesApi } from '@/renderer/research/foundation/endpoints/strategies-api'
import type { SessionResources } from '@/renderer/research/foundation/records/resources'
import type { AssetKind, ResearchSession } from '@/renderer/research/foundation/records/sessions'
import { stubPage } from '@/renderer/research/foundation/testing/helpers'
import { toResourceUpdate } from '@/renderer/research/workspace/feed/resource-feed'
import { createWorkbenchState } from '../workbench-state'
import { libraryPathOf, resolveResearchLink } from './resolve-research-link'
import { createWorkbenchFeed } from './workbench-feed'

const file = (path: string) => ({ kind: 'file' as const, id: path, path })
afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

async function openSession(stored: Partial<SessionResources> = {}, storage: Record<string, string> = {}) {
  stubPage(storage)
  // By default the path revision equals that of the session opened below, as the feed drops an
  // answer with another one.
  vi.spyOn(sessionsApi, 'sessionResources').mockResolvedValue({
    path_revision: '2',
    resources: [],
    tasks: [],
    ...stored,
  })
  const conversation = shallowReactive({ session: null as ResearchSession | null })
  const workbench = createWorkbenchState()
  const scope = effectScope()
  onTestFinished(() => scope.stop())
  const feed = scope.run(() =>
    createWorkbenchFeed({ conversation, workbench, userId: () => 7, attemptRead: async (read) => void (await read()) }),
  )!
  // The session is set after the feed exists, because the feed's watch reacts to a change and does
  // not run at creation. The timeout then lets the first stored read finish before a test sends
  // events.
  conversation.session = { id: 's', path_revision: '2', active_run_id: 'r1' } as ResearchSession
  await new Promise((resolve) => setTimeout(resolve))

  const send = (event: object, runId = 'r1') =>
    feed.handleRunEvent({ type: 'resource_update', ...event }, { sessionId: 's', runId })
  return { workbench, feed, send, phases: () => workbench.updates.map(({ ref, phase }) => `${ref.id} ${phase}`) }
}

test('a result opens the workbench, unless it is JSON or the user closed the workbench during its run', async () => {
  const { workbench, send } = await openSession()
  function opensFor(path: string, runId: string): boolean {
    send({ resource: file(path) }, runId)
    return workbench.open
  }
  expect(opensFor('a.JSON', 'r1')).toBe(false)
  expect(opensFor('a.py', 'r1')).toBe(true)
  // Closing dismisses 'r1' alone, so the same file opens the workbench again when 'r2' sends it.
  workbench.closeWorkbench('s', 'r1')
  expect(opensFor('b.py', 'r1')).toBe(false)
  expect(opensFor('b.py', 'r2')).toBe(true)
})

test('late events never take a resource back; another run moves it to the end', async () => {
  const { send, phases, workbench } = await openSession()
  function write(seq: number, phase: string, tool_call_id: string): string {
    send({ seq, phase, tool_call_id, resource: file('a') })
    return phases()[0]
  }
  expect(write(9, 'written', 't1')).toBe('a written')
  // Seq 7 is older than 9 and is ignored. Seq 10 is newer, but 'generating' would be a step back
  // within tool call 't1'; the new call 't2' may start over at 'proposed'.
  expect(write(7, 'failed', 't1')).toBe('a written')
  expect(write(10, 'generating', 't1')).toBe('a written')
  expect(write(11, 'proposed', 't2')).toBe('a proposed')

  const task_dir = 'artifacts/2026-01-05/x'
  const files = [
    { path: `${task_dir}/b`, task_dir },
    { path: 'outside', task_dir },
  ]
  send({ seq: 12, phase: 'proposed', resource: file(files[0].path) })
  send({ type: 'task_update', task: { task_protocol_version: 2, artifact_reuse_version: 1, files } })
  send({ seq: 1, phase: 'written', resource: file('a') }, 'r2')
  // The task update leaves 'b' proposed, and 'outside', which is not under `task_dir`, adds
  // nothing. Run 'r2' replaces 'a' despite its lower seq of 1 and puts it last.
  expect(phases()).toEqual([`${task_dir}/b proposed`, 'a written'])

  send({ type: 'tool_start', at: '2026-01-05T00:00:02Z' })
  // Stamped a second before the tool start, so it must not end the executing state.
  send({ type: 'stage', stage: { code: 'queued', at: '2026-01-05T00:00:01Z' } })
  expect(workbench.executingState?.executing).toBe(true)
})

test('resources that a restored page remembers give way to the stored ones', async () => {
  const { workbench, feed, phases } = await openSession({ resources: [file('a'), file('b')] })
  // The stored 'a' has no phase and is listed as 'saved', which replaces this 'generating'.
  const remembered = toResourceUpdate(file('a'), 'generating')
  workbench.restore({ ...workbench.capture(), updates: [remembered] })
  await feed.loadResources()
  expect(phases()).toEqual(['a saved', 'b saved'])
})

// Without a stored `open`, the proposed resource opens the workbench. Revision '1' differs from
// the session's '2', so nothing is taken over. A stored false wins over the proposed resource and
// dismisses 'r1'.
test.each([
  ['2', undefined, { open: true, dismissedRuns: [], updates: [{ phase: 'proposed' }] }],
  ['1', undefined, { open: false, updates: [] }],
  ['2', false, { open: false, dismissedRuns: ['r1'] }],
])('stored resources of path revision %s, with a layout whose open is %s', async (path_revision, open, expected) => {
  const layout = JSON.stringify({ version: 3, state: { open, navigator: 'both' } })
  const { workbench } = await openSession(
    { path_revision, resources: [{ ...file('a'), phase: 'proposed' }] },
    { 'yune-next.workbench.v1:7:s': layout },
  )
  expect(workbench).toMatchObject(expected)
})

/**
 * 24 lowercase hex digits, the form that describeAsset demands of a tuning's owner.
 */
const OWNER = 'a'.repeat(24)

function stubAssets(fields: object = {}) {
  const record = { id: OWNER, factor_id: OWNER, strategy_id: OWNER, factor_version_id: 'x', title: 'T', ...fields }
  for (const name of ['get', 'backtest', 'tuningDetail'] as const)
    vi.spyOn(strategiesApi, name).mockResolvedValue(record as never)
  for (const name of ['get', 'runDetail', 'version', 'tuningDetail'] as const)
    vi.spyOn(factorsApi, name).mockResolvedValue(record as never)
}

test.each<[AssetKind, object, string]>([
  [
    'strategy_backtest',
    { kind: 'strategy_backtest', title: 'T · 回测', run_id: 'x' },
    'strategy_run=x&strategy_view=analyses',
  ],
  ['strategy_tuning', { kind: 'strategy', id: OWNER, tuning_id: 'x' }, 'strategy_tuning_id=x&strategy_view=tuning'],
  ['factor_analysis', { kind: 'factor_analysis', title: 'T分析结果' }, 'run=x&factor_view=analyses'],
  ['factor_version', { kind: 'factor_version', read_only: true }, 'factor_version=x&factor_view=versions'],
])('a link to a %s', async (kind, expected, query) => {
  stubAssets()
  const descriptor = await resolveResearchLink({ kind, id: 'x' })
  expect(descriptor).toMatchObject(expected)
  // The old `tuning_id` has to go: the expected query follows directly after the '?'.
  expect(libraryPathOf('/?tuning_id=old', { kind, id: 'x' }, descriptor)).toContain(`/${OWNER}?${query}`)
})

test.each<[AssetKind, object, string]>([
  ['strategy_tuning', { strategy_id: OWNER.toUpperCase() }, '无法确认此调优任务所属的策略'],
  ['factor_version', { factor_version_id: 'y' }, '因子版本链接与返回快照不一致'],
  ['factor', { deleted_at: '2026-01-05' }, '该因子不存在或已清理'],
])('a link to a %s with %o is refused', async (kind, fields, message) => {
  // Each override breaks one check: upper case fails the lowercase hex test, 'y' leaves neither
  // version id equal to 'x', and `deleted_at` marks the factor as gone.
  stubAssets(fields)
  await expect(resolveResearchLink({ kind, id: 'x' })).rejects.toThrow(message)
})
