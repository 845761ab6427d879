/*
 * Keeps the list of the open session's research jobs current by polling two endpoints. A watcher
 * starts a fresh poller and a fresh set of seen jobs for each user and session, and each read
 * merges its results into one shared list. A job is announced through `onNewActivity` when it is
 * first seen and belongs to the run that is active at that moment.
 */
import { shallowRef, watch, type Ref } from 'vue'
import type { ResourceReference } from '@/renderer/research/foundation/records/resources'
import { createVisibilityPoller, type VisibilityPoller } from '@/renderer/utils/visibility-poller'
import { isOpenActivity, readActivities, type ActivityKind, type ResearchActivity } from './research-activities'

const ACTIVE_DELAY_MS = 5000
const IDLE_DELAY_MS = 15_000

/**
 * The rows follow the order of the requests in `read`, and the columns follow `runs` and
 * `tunings`. Kinds are found by position, so both orders must change together.
 */
const KINDS: [runs: ActivityKind, tunings: ActivityKind][] = [
  ['factor_analysis', 'factor_tuning'],
  ['strategy_backtest', 'strategy_tuning'],
]

/** Loaded with the first conversation, as the first page is a blank one. */
const loadApis = () =>
  Promise.all([
    import('@/renderer/research/foundation/endpoints/factors-api'),
    import('@/renderer/research/foundation/endpoints/strategies-api'),
  ])

/** Polls the research jobs of the open session and reports each new job of the active run once. */
export function useResearchActivities(
  userId: () => string | null | undefined,
  sessionId: () => string | null | undefined,
  activeRunId: () => string | null | undefined,
  onNewActivity: (reference: ResourceReference, chatRunId: string) => void,
  enabled: () => boolean = () => true,
): Readonly<Ref<readonly ResearchActivity[]>> {
  const activities = shallowRef<readonly ResearchActivity[]>([])
  let poller: VisibilityPoller | undefined

  async function read(scope: { ownerId: string; sessionId: string }, seen: Set<string>, signal: AbortSignal) {
    const [{ factorsApi }, { strategiesApi }] = await loadApis()
    // Settled separately, so that one failing endpoint does not discard the other's jobs.
    const responses = await Promise.allSettled([
      factorsApi.sessionAnalyses(scope.sessionId),
      strategiesApi.sessionBacktests(scope.sessionId),
    ])
    // The session may have changed during the wait, and an aborted read must not write into the
    // next one's list.
    if (signal.aborted) return
    // One failed request affects both kinds of its row: without the backtests, the strategy
    // tunings keep their old entries too.
    const failedKinds = KINDS.filter((_, at) => responses[at].status === 'rejected').flat()
    const found = responses.flatMap((response, at) =>
      response.status === 'fulfilled'
        ? [response.value.runs, response.value.tunings].flatMap((list, of) =>
            readActivities(KINDS[at][of], list, scope),
          )
        : [],
    )
    for (const { activity, reference } of found) {
      // The kind is part of the key, so equal ids in two lists stay apart.
      const key = `${activity.kind}:${activity.id}`
      if (reference && !seen.has(key) && activity.chatRunId === activeRunId())
        onNewActivity(reference, activity.chatRunId)
      // Jobs that were not reported are marked as well. A job first seen while its run was not
      // active stays silent if that run becomes active later.
      seen.add(key)
    }
    const kept = activities.value.filter(({ kind }) => failedKinds.includes(kind))
    const next = [...kept, ...found.map(({ activity }) => activity)]
    // Every timeline reads this list, so an unchanged poll must not replace it.
    if (JSON.stringify(next) !== JSON.stringify(activities.value)) activities.value = next
  }

  watch(
    [userId, sessionId, enabled],
    ([ownerId, sessionId, isEnabled], _, onCleanup) => {
      // Cleared first, so the old session's jobs also go when no new polling starts.
      activities.value = []
      if (!ownerId || !sessionId || !isEnabled) return
      const seen = new Set<string>()
      poller = createVisibilityPoller({
        read: (signal) => read({ ownerId, sessionId }, seen, signal),
        delay: () => (activeRunId() || activities.value.some(isOpenActivity) ? ACTIVE_DELAY_MS : IDLE_DELAY_MS),
      })
      onCleanup(poller.dispose)
    },
    { immediate: true },
  )
  // The delay depends on the active run, so a change of run must not wait for a delay chosen
  // before it.
  watch(activeRunId, () => poller?.reschedule())

  return activities
}
