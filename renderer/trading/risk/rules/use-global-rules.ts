import { computed, reactive } from 'vue'
import { assertEnvelopeOk, codeOf } from '@/renderer/trading/api/envelope'
import { riskAlertsApi } from '@/renderer/trading/api/risk/risk-alerts-api'
import { POLL_LIMIT } from '@/renderer/trading/api/poll-limit'
import { useDialogRead } from '@/renderer/trading/shared/records/use-dialog-read'
import { toast } from '@/renderer/ui/overlays/toast'
import {
  builtInRulesOf,
  describeRule,
  editableRules,
  FREQUENCY_RULE_KEYS,
  inForceText,
  shownValue,
  storedValue,
  type EditableRule,
} from './catalogue'
import { changeRule } from './rule-changes'

export type GlobalRules = ReturnType<typeof useGlobalRules>

const LOAD_FAILED = '加载全局规则失败'

interface Row extends EditableRule {
  /** Whether the backend has the rule enabled; the switch shows what was pressed last. */
  isInForce: boolean
  /**
   * Stands in place of the rule's state while what was entered last is not known to be in force. A read that comes while it
   * is being saved is from before.
   */
  pending?: '保存中' | '未保存' | '未确认'
  /** A change was carried out after the latest read began, which is from before. */
  hasChanged: boolean
}

/** A change outlives its dialog and its page: the next ones show the same rows. */
const rows = new Map<string, Row>()

function showRead(read: EditableRule): Row {
  const { ruleKey, enabled: isInForce } = read
  const row = rows.get(ruleKey) ?? reactive<Row>({ ...read, isInForce, hasChanged: false })
  rows.set(ruleKey, row)
  const entered = row.pending === '保存中' && { text: row.text, enabled: row.enabled }
  if (!row.hasChanged) Object.assign(row, read, { isInForce })
  return Object.assign(row, entered || { text: shownValue(row), enabled: row.isInForce, pending: undefined })
}

/** The dialog of the rules that hold for all accounts. */
export function useGlobalRules() {
  const dialog = useDialogRead(async (_opened, signal) => {
    for (const row of rows.values()) row.hasChanged = false
    const { rules, builtInRules } = assertEnvelopeOk(await riskAlertsApi.listGlobalRules({ signal }), LOAD_FAILED).data!
    return {
      frequencyRules: editableRules(rules, FREQUENCY_RULE_KEYS).map(showRead),
      builtInRules: builtInRulesOf([...builtInRules, ...rules]),
    }
  }, LOAD_FAILED)
  const isOpen = computed(() => dialog.subject.value !== undefined)
  const frequencyRules = computed(() => dialog.content.value?.frequencyRules ?? [])
  const builtInRules = computed(() => dialog.content.value?.builtInRules ?? [])

  async function save(rule: Row): Promise<void> {
    // Escape or leaving the page takes the focus from a half-typed field, which the browser reports as a commit.
    if (!isOpen.value) return
    const { ruleKey, enabled } = rule
    const value = storedValue(rule)
    if (value === undefined) {
      // Stored as 0, an empty field would block the orders of every account.
      toast.warning('请输入有效数值')
      Object.assign(rule, { text: shownValue(rule), enabled: rule.isInForce })
      return
    }
    rule.pending = '保存中'
    const noteChange = () => Object.assign(rule, { ruleValue: value, isInForce: enabled, hasChanged: true })
    const outcome = await changeRule(`global rule ${ruleKey}`, {
      label: describeRule(rule).label,
      dialog: '全局规则',
      inForce: () => inForceText(rule, rule.isInForce),
      done: () => '全局规则已保存',
      async send(...user) {
        const response = await riskAlertsApi.updateGlobalRule(ruleKey, value, enabled, ...user)
        // Also when a newer change waits: that one may fail.
        if (codeOf(response) === 0) noteChange()
        return response
      },
      async check() {
        const { rules } = assertEnvelopeOk(await riskAlertsApi.listGlobalRules(POLL_LIMIT), '').data!
        return rules.some((each) => each.ruleKey === ruleKey && each.ruleValue === value && each.enabled === enabled)
      },
      async refresh(isDone) {
        if (isDone) noteChange()
        rule.enabled = rule.isInForce
        if (isDone) rule.text = shownValue(rule)
        rule.pending = rule.text === shownValue(rule) ? undefined : '未保存'
      },
    })
    if (outcome === 'unknown') rule.pending = '未确认'
  }

  async function toggle(rule: Row): Promise<void> {
    rule.enabled = !rule.enabled
    await save(rule)
  }

  const { reads, close } = dialog
  return { isOpen, frequencyRules, builtInRules, reads, open: () => dialog.open({}), close, save, toggle }
}
