/*
 * Reads the research versions of the current user under the caller's abort signal; a response
 * without data gives an empty list.
 */
import { getUserId } from '@/renderer/shell/auth/session'
import { assertEnvelopeOk } from '@/renderer/trading/api/envelope'
import { liveTradingApi } from '@/renderer/trading/api/live-trading-api'

export const VERSIONS_FAILED = '加载投研对话策略失败'

export async function loadResearchVersions(signal?: AbortSignal) {
  const response = await liveTradingApi.listResearchStrategyVersions(getUserId(), { signal })
  return assertEnvelopeOk(response, VERSIONS_FAILED).data ?? []
}
