/*
 * Fetches the bills of the open session and turns them into a cost summary for each run on screen.
 * A visible run registers through setVisible, and the count of registrations gates every load,
 * with at most one current request held in a shared variable. Results land in two shallow refs,
 * the bills and an error text; summary reads both, so computed values built on it follow each
 * load. A change of user, session or path, or a storage or login event, empties both refs and
 * loads afresh.
 */
import { useEventListener, useIntervalFn } from '@vueuse/core'
import { computed, inject, onScopeDispose, shallowRef, watch, type ComputedRef, type InjectionKey } from 'vue'
import type { Runs } from '@/renderer/research/conversation-engine/runs/logical-turns'
import { sessionsApi } from '@/renderer/research/foundation/endpoints/sessions-api'
import { resolveErrorMessage } from '@/renderer/research/foundation/errors/resolve'
import { isRunActive, type ConversationRun } from '@/renderer/research/foundation/records/conversation-run'
import type { SessionCosts } from '@/renderer/research/foundation/records/costs'
import { readToken } from '@/renderer/research/foundation/requests/core'
import { isUnsettled } from './run-billing'
import { summarizeTurnCosts, type CostSummary } from './turn-costs'

const POLL_MS = 5000
const TIMEOUT_MS = 15_000
const UNAVAILABLE = '账单暂不可用，稍后可重试。'

export interface CostSummaryState {
  loadState: 'loading' | 'ready' | 'unavailable'
  error?: string
  turn?: CostSummary
}

export interface CostsScope {
  userId: string | number
  sessionId?: string | null
  pathId?: string | null
  /** A getter, so that streamed events do not re-render the provider. */
  runs: () => Runs
}

export const COSTS_SERVICE = 'corvane-client.yune-next.customer-costs' as unknown as InjectionKey<
  ReturnType<typeof useSessionCosts>
>

/** The bills of the open session. They are loaded only while some run's cost is on screen. */
export function useSessionCosts(scope: Readonly<CostsScope>) {
  const costs = shallowRef<SessionCosts>()
  const error = shallowRef('')
  let viewers = 0
  let request: AbortController | undefined

  function abort(): void {
    request?.abort()
    request = undefined
  }

  async function load(): Promise<void> {
    const { sessionId, pathId } = scope
    // A request under way is left to finish, so neither a poll tick nor a second viewer starts
    // another. This is why reload has to abort before it calls load.
    if (!sessionId || viewers === 0 || document.hidden || request) return
    const own = new AbortController()
    request = own
    const token = readToken()
    const isCurrent = () => !own.signal.aborted && readToken() === token
    const timer = setTimeout(() => {
      // The text is set before the abort: once the signal is aborted isCurrent is false, and the
      // catch below then leaves this message in place.
      if (isCurrent()) error.value = '读取账单超时，稍后可重试。'
      if (request === own) abort()
    }, TIMEOUT_MS)
    try {
      const body = await sessionsApi.sessionCosts(sessionId, own.signal)
      if (!isCurrent()) return
      const matches = body.session_id === sessionId && (body.current_path_id ?? null) === (pathId ?? null)
      if (matches) costs.value = body
      error.value = matches ? '' : '账单数据与当前会话路径不匹配，暂不可用。'
    } catch (failure) {
      if (isCurrent()) error.value = resolveErrorMessage(failure, UNAVAILABLE)
    } finally {
      clearTimeout(timer)
      // An aborted load can end after a newer one has begun, and must not clear the newer
      // controller.
      if (request === own) request = undefined
    }
  }

  function reload(): void {
    abort()
    costs.value = undefined
    error.value = ''
    void load()
  }

  watch([() => scope.userId, () => scope.sessionId, () => scope.pathId], reload)
  useEventListener(window, ['storage', 'yune-auth-required'], reload)
  useEventListener(document, 'visibilitychange', () => {
    if (document.hidden) abort()
    else void load()
  })
  useIntervalFn(() => {
    // Polling outlasts the active runs for as long as a loaded bill is unsettled.
    if (viewers > 0 && ([...scope.runs().values()].some(isRunActive) || costs.value?.runs.some(isUnsettled)))
      void load()
  }, POLL_MS)
  onScopeDispose(abort)

  return {
    /** Returns the function that releases the registration. */
    setVisible(): () => void {
      viewers++
      void load()
      // To be called once per registration, as a second call would count down for another viewer.
      return () => {
        viewers--
        if (viewers === 0) abort()
      }
    },

    summary(run: ConversationRun): CostSummaryState {
      const failure = scope.sessionId ? error.value : '当前没有可用的会话账单范围。'
      // Bills from an earlier load survive a failed refresh, so an unavailable state can still
      // carry a turn.
      const turn = costs.value && summarizeTurnCosts(run, scope.runs(), costs.value)
      if (failure) return { loadState: 'unavailable', error: failure, turn }
      return { loadState: turn ? 'ready' : 'loading', turn }
    },
  }
}

/** The cost of a round while it is visible; nothing without a provider. */
export function useRunCostSummary(
  run: () => ConversationRun,
  visible: () => boolean,
): ComputedRef<CostSummaryState | undefined> {
  const service = inject(COSTS_SERVICE, undefined)
  // The id is watched too, so a switch to another run releases the old registration before the new
  // one is made.
  watch(
    [() => run().id, visible],
    ([, isVisible], _, onCleanup) => {
      if (service && isVisible) onCleanup(service.setVisible())
    },
    { immediate: true },
  )
  return computed(() => (visible() ? service?.summary(run()) : undefined))
}
