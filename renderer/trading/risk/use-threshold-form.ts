import { onScopeDispose, reactive } from 'vue'
import { getUserId } from '@/renderer/shell/auth/session'
import type { RiskConfiguration } from '@/renderer/trading/api/risk/records'
import { riskAlertsApi } from '@/renderer/trading/api/risk/risk-alerts-api'
import { runCommand } from '@/renderer/trading/shared/commands/run-command'
import { toast } from '@/renderer/ui/overlays/toast'
import { configurationKey, isAccountScope, scopeIdOf, scopeName } from './risk-texts'
import { exact, fieldText } from './scaling'

const isPercent = (text: string) => Number(text) > 0 && Number(text) <= 100
const toRatio = (text: string) => exact(Number(text) / 100)

/**
 * The command key of everything that changes a configuration: its thresholds are sent together with its status, so the
 * one must not undo the other.
 */
export const changeKey = (row: RiskConfiguration) => `risk configuration ${configurationKey(row)}`

interface FormNeeds {
  /** Reads the page's list again, also after a lost response: it shows whether the thresholds were saved. */
  reload: () => Promise<unknown>
  onSaved: () => void
}

/** The thresholds of one scope, as percent texts. The near-threshold ratio has no field and is sent back as it came. */
export function useThresholdForm(row: RiskConfiguration, needs: FormNeeds) {
  const stored = {
    scopeKey: configurationKey(row),
    loss: fieldText((row.dailyLossLimit ?? 0.03) * 100),
    margin: fieldText((row.marginRatioLimit ?? 0.6) * 100),
    enabled: Boolean(row.configurationEnabled),
  }
  const form = reactive({ ...stored })
  const commandKey = changeKey(row)
  let isOpen = true
  onScopeDispose(() => (isOpen = false))

  /** A new configuration offers one scope: its own. */
  const chooseScope = () => Object.assign(form, stored, { enabled: true })

  function problem(): string | undefined {
    if (!Number.isFinite(scopeIdOf(row))) return '请选择适用范围'
    if (!isPercent(form.loss)) return '单日止损线必须大于 0 且不超过 100%'
    return isPercent(form.margin) ? undefined : '保证金占比上限必须大于 0 且不超过 100%'
  }

  async function save(): Promise<void> {
    const refusal = problem()
    if (refusal) return void toast.warning(refusal)
    const send = isAccountScope(row) ? riskAlertsApi.updateAccountThresholds : riskAlertsApi.updateThresholds
    const near = Math.abs(row.nearThresholdRatio ?? 0.8)
    const values = [toRatio(form.loss), toRatio(form.margin), near, form.enabled] as const
    const outcome = await runCommand({
      key: commandKey,
      subject: { name: scopeName(row), isShown: () => isOpen },
      send: () => send(scopeIdOf(row), ...values, getUserId()),
      done: () => (row.isNew ? '风控配置已新增' : '风控配置已保存'),
      failed: '保存风控配置失败',
      refresh: needs.reload,
    })
    if (outcome === 'done') needs.onSaved()
  }

  return { form, commandKey, chooseScope, save }
}
