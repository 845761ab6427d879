import { computed, reactive } from 'vue'
import { getUserId } from '@/renderer/shell/auth/session'
import { assertEnvelopeOk } from '@/renderer/trading/api/envelope'
import { riskAlertsApi } from '@/renderer/trading/api/risk/risk-alerts-api'
import { POLL_LIMIT } from '@/renderer/trading/api/poll-limit'
import { useDialogRead } from '@/renderer/trading/shared/records/use-dialog-read'
import { toast } from '@/renderer/ui/overlays/toast'
import {
  builtInRulesOf,
  editableRules,
  FREQUENCY_RULE_KEYS,
  shownValue,
  storedValue,
  type EditableRule,
} from './catalogue'
import { changeRule } from './rule-changes'

export type GlobalRules = ReturnType<typeof useGlobalRules>

const LOAD_FAILED = '加载全局规则失败'

/** The dialog of the rules that hold for all accounts. */
export function useGlobalRules() {
  /** Whether the backend has each rule enabled; the switches show what was pressed last. */
  const storedStates = new Map<string, boolean>()

  const dialog = useDialogRead(async (_opened, signal) => {
    const { rules, builtInRules } = assertEnvelopeOk(await riskAlertsApi.listGlobalRules({ signal }), LOAD_FAILED).data!
    const frequencyRules = editableRules(rules, FREQUENCY_RULE_KEYS)
    for (const { ruleKey, enabled } of frequencyRules) storedStates.set(ruleKey, enabled)
    return reactive({ frequencyRules, builtInRules: builtInRulesOf([...builtInRules, ...rules]) })
  }, LOAD_FAILED)
  const isOpen = computed(() => dialog.subject.value !== undefined)
  const frequencyRules = computed(() => dialog.content.value?.frequencyRules ?? [])
  const builtInRules = computed(() => dialog.content.value?.builtInRules ?? [])

  async function save(rule: EditableRule): Promise<boolean> {
    // Escape or leaving the page takes the focus from a half-typed field, which the browser reports as a commit.
    if (!isOpen.value) return false
    const value = storedValue(rule)
    if (value === undefined) {
      // Stored as 0, an empty field would block the orders of every account.
      toast.warning('请输入有效数值')
      rule.text = shownValue(rule)
      return false
    }
    const { ruleKey, enabled } = rule
    const { outcome, isLast } = changeRule(`global rule ${ruleKey}`, {
      done: () => '全局规则已保存',
      failed: '保存全局规则失败',
      refused: '保存失败',
      send: () => riskAlertsApi.updateGlobalRule(ruleKey, value, enabled, getUserId()),
      async check() {
        const { rules } = assertEnvelopeOk(await riskAlertsApi.listGlobalRules(POLL_LIMIT), '').data!
        return rules.some((each) => each.ruleKey === ruleKey && each.ruleValue === value && each.enabled === enabled)
      },
    })
    if ((await outcome) !== 'done') return false
    storedStates.set(ruleKey, enabled)
    // Opened again meanwhile, the dialog may show the rule from before.
    const shown = frequencyRules.value.find((each) => each.ruleKey === ruleKey) ?? rule
    shown.ruleValue = value
    if (isLast()) Object.assign(shown, { enabled, text: shownValue(shown) })
    return true
  }

  async function toggle(rule: EditableRule): Promise<void> {
    const enabled = !rule.enabled
    rule.enabled = enabled
    // Unless the user has turned it back meanwhile.
    if (!(await save(rule)) && rule.enabled === enabled) rule.enabled = storedStates.get(rule.ruleKey)!
  }

  const { reads, close } = dialog
  return { isOpen, frequencyRules, builtInRules, reads, open: () => dialog.open({}), close, save, toggle }
}
