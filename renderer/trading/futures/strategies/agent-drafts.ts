import { shallowReactive } from 'vue'
import { loginSignal } from '@/renderer/shell/auth/login-signal'
import type { StrategyId } from '@/renderer/trading/api/futures-records'

const noDrafts = () => ({ login: loginSignal(), texts: shallowReactive(new Map<StrategyId, string>()) })
let drafts = noDrafts()

/**
 * The unsent text for each strategy's agent: an order meant for one must not reach another. It stays while another strategy
 * or page is shown, until the login ends.
 */
export function useAgentDrafts() {
  if (drafts.login !== loginSignal()) drafts = noDrafts()
  return drafts.texts
}
