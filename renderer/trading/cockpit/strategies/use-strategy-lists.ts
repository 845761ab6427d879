/*
 * Keeps workflows and research versions in two separately loaded lists and exposes the one that
 * the `kind` getter names. `strategies` and `placeholder` follow that getter, so a change of kind
 * swaps what is shown but reads nothing: the caller has to call `load` for that.
 */
import { computed } from 'vue'
import { getUserId } from '@/renderer/shell/auth/session'
import { assertEnvelopeOk, describeRequestError } from '@/renderer/trading/api/envelope'
import type { Fields } from '@/renderer/trading/api/fields'
import { liveTradingApi } from '@/renderer/trading/api/live-trading-api'
import { firmofferOptionsCache } from '@/renderer/trading/shared/options-cache'
import { useListState } from '@/renderer/utils/use-list-state'
import { offeredWorkflows, STRATEGY_PLACEHOLDERS, type OfferedKind } from './strategy-options'

const VERSIONS_FAILED = '加载投研对话策略失败'

const useStrategies = (fallback: string) => useListState<Fields[]>([], (error) => describeRequestError(error, fallback))

async function readVersions(signal: AbortSignal) {
  const response = await liveTradingApi.listResearchStrategyVersions(getUserId(), { signal })
  return assertEnvelopeOk(response, VERSIONS_FAILED).data ?? []
}

/** What a unit can be bound to. Each kind is a list of its own, since one service may fail while the other responds. */
export function useStrategyLists(kind: () => OfferedKind) {
  const lists = { workflow: useStrategies('加载工作流策略失败'), dialogue: useStrategies(VERSIONS_FAILED) }
  const strategies = computed(() => lists[kind()])
  // Loading takes precedence over a failure, and a failure over data, so the invitation to choose
  // appears only for a settled list with entries.
  const placeholder = computed(() => {
    const { loading, failure, data } = strategies.value
    if (loading) return '正在加载策略…'
    if (failure) return '策略加载失败'
    return data.length ? STRATEGY_PLACEHOLDERS[kind()] : '暂无可用策略'
  })

  // The default is evaluated on each call, so `load()` reads the kind shown at that moment.
  // Workflows are filtered on the way in, versions are kept whole.
  const load = (wanted = kind()) =>
    wanted === 'dialogue'
      ? lists.dialogue.load(readVersions, (versions) => versions)
      : lists.workflow.load(firmofferOptionsCache.loadWorkflowList, offeredWorkflows)

  return { strategies, placeholder, load }
}
