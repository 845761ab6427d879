import { computed, reactive } from 'vue'
import { getUserId } from '@/renderer/shell/auth/session'
import { assertEnvelopeOk, codeOf } from '@/renderer/trading/api/envelope'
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

/** Whether the backend has each rule enabled; the switches show what was pressed last. */
const storedStates = new Map<string, boolean>()

/** What was entered last, while it is being saved. A read that comes meanwhile is from before. */
const entered = new Map<string, Pick<EditableRule, 'text' | 'enabled'>>()

/** A change outlives its page: the dialog of the next one shows how it ends. */
let latestDialog: { ruleOf: (ruleKey: string) => EditableRule | undefined; rereadIfLoading: () => void } | undefined

/** The dialog of the rules that hold for all accounts. */
export function useGlobalRules() {
  const dialog = useDialogRead(async (_opened, signal) => {
    const { rules, builtInRules } = assertEnvelopeOk(await riskAlertsApi.listGlobalRules({ signal }), LOAD_FAILED).data!
    const frequencyRules = editableRules(rules, FREQUENCY_RULE_KEYS)
    for (const rule of frequencyRules) {
      storedStates.set(rule.ruleKey, rule.enabled)
      Object.assign(rule, entered.get(rule.ruleKey))
    }
    return reactive({ frequencyRules, builtInRules: builtInRulesOf([...builtInRules, ...rules]) })
  }, LOAD_FAILED)
  const isOpen = computed(() => dialog.subject.value !== undefined)
  const frequencyRules = computed(() => dialog.content.value?.frequencyRules ?? [])
  const builtInRules = computed(() => dialog.content.value?.builtInRules ?? [])
  const open = () => dialog.open({})

  latestDialog = {
    ruleOf: (key) => frequencyRules.value.find(({ ruleKey }) => ruleKey === key),
    rereadIfLoading: () => void (dialog.reads.loading && open()),
  }

  async function save(rule: EditableRule): Promise<void> {
    // Escape or leaving the page takes the focus from a half-typed field, which the browser reports as a commit.
    if (!isOpen.value) return
    const { ruleKey, text, enabled } = rule
    const value = storedValue(rule)
    if (value === undefined) {
      // Stored as 0, an empty field would block the orders of every account.
      toast.warning('请输入有效数值')
      Object.assign(rule, { text: shownValue(rule), enabled: storedStates.get(ruleKey) })
      return
    }
    entered.set(ruleKey, { text, enabled })
    const shownRule = () => latestDialog?.ruleOf(ruleKey) ?? rule
    function noteStored(): void {
      storedStates.set(ruleKey, enabled)
      shownRule().ruleValue = value
      // What is being read may be from before the change.
      latestDialog?.rereadIfLoading()
    }
    await changeRule(`global rule ${ruleKey}`, {
      done: () => '全局规则已保存',
      failed: '保存全局规则失败',
      refused: '保存失败',
      async send() {
        const response = await riskAlertsApi.updateGlobalRule(ruleKey, value, enabled, getUserId())
        // Also when a newer change waits: that one may fail.
        if (codeOf(response) === 0) noteStored()
        return response
      },
      async check() {
        const { rules } = assertEnvelopeOk(await riskAlertsApi.listGlobalRules(POLL_LIMIT), '').data!
        return rules.some((each) => each.ruleKey === ruleKey && each.ruleValue === value && each.enabled === enabled)
      },
      async refresh(isDone) {
        entered.delete(ruleKey)
        if (isDone) noteStored()
        const shown = shownRule()
        shown.enabled = storedStates.get(ruleKey)!
        if (isDone) shown.text = shownValue(shown)
      },
    })
  }

  async function toggle(rule: EditableRule): Promise<void> {
    rule.enabled = !rule.enabled
    await save(rule)
  }

  const { reads, close } = dialog
  return { isOpen, frequencyRules, builtInRules, reads, open, close, save, toggle }
}
