import { onScopeDispose, ref, shallowReactive, shallowRef } from 'vue'
import { getUserId } from '@/renderer/shell/auth/session'
import type { RiskConfiguration } from '@/renderer/trading/api/risk/records'
import { riskAlertsApi } from '@/renderer/trading/api/risk/risk-alerts-api'
import { withSubject } from '@/renderer/trading/shared/commands/run-command'
import { useBusy } from '@/renderer/trading/shared/records/use-busy'
import { useRecord } from '@/renderer/trading/shared/records/use-record'
import { reported, reportFailure } from '@/renderer/trading/shared/report-failure'
import { toast } from '@/renderer/ui/overlays/toast'
import { describeRule, editableRules, shownValue, storedValue, UNIT_RULE_KEYS, type EditableRule } from './catalogue'
import { changeRule } from './rule-changes'

/** The rules as their last changes make them, while those are under way. A read that comes meanwhile is from before. */
const changedRules = shallowReactive(new Map<string, EditableRule>())

function unitOption(row: RiskConfiguration) {
  const id = row.assetUnitId ?? row.objectId ?? row.scopeId ?? 0
  const name = row.assetUnitName || row.strategyName || row.objectName || row.objectCode || `资金单元 ${id}`
  return { id, name: row.accountCode ? `${name} · 期货账号 ${row.accountCode}` : name }
}

export type UnitRules = ReturnType<typeof useUnitRules>

/** The dialog of each capital unit's limits. It reads them again after every attempt to save one. */
export function useUnitRules() {
  const units = shallowRef<ReturnType<typeof unitOption>[]>([])
  /** Undefined while the dialog is closed. */
  const unitId = ref<number>()
  const rules = ref<EditableRule[]>([])
  const keyOf = ({ ruleKey }: EditableRule) => `rule ${ruleKey} of unit ${unitId.value}`
  const isSaving = (rule: EditableRule) => changedRules.has(keyOf(rule))
  const [isLoading, whileLoading] = useBusy()
  /** The rules on show are still another unit's. Only then may a read disable the fields: that commits a half-typed value. */
  const [isChoosing, whileChoosing] = useBusy()

  const candidates = useRecord(
    (options) => riskAlertsApi.listConfigurations(1, 200, '', options, 'ASSET_UNIT'),
    '加载资金单元失败',
  )
  const stored = useRecord((options) => riskAlertsApi.getAssetUnitRules(unitId.value!, options), '加载资金单元规则失败')

  async function load(): Promise<void> {
    try {
      if (!(await whileLoading(stored.load))) return
      const read = editableRules(stored.data.value!, UNIT_RULE_KEYS)
      rules.value = read.map((rule) => ({ ...rule, ...changedRules.get(keyOf(rule)) }))
    } catch (error) {
      rules.value = []
      reportFailure(error, '加载资金单元规则失败')
    }
  }

  async function choose(id: number): Promise<void> {
    if (id === unitId.value) return
    unitId.value = id
    await whileChoosing(load)
  }

  async function open(): Promise<void> {
    if (!(await reported(candidates.load(), '加载资金单元失败'))) return
    units.value = candidates.data.value!.rows.map(unitOption).filter(({ id }) => id > 0)
    if (units.value[0]) await choose(units.value[0].id)
    else toast.warning('暂无可配置的资金单元')
  }

  async function save(rule: EditableRule): Promise<void> {
    if (unitId.value === undefined) return
    const value = storedValue(rule) ?? 0
    const isRatio = rule.unit === 'RATIO'
    if (value <= 0 || !Number.isFinite(value) || (isRatio && value > 1)) {
      toast.warning(isRatio ? '请输入大于 0 且不超过 100 的百分比' : '请输入大于 0 的有效数值')
      // At once, or a press on the switch beside the field would be refused with it.
      rule.text = shownValue(rule)
      return load()
    }
    const id = unitId.value
    const key = keyOf(rule)
    const { ruleKey, enabled } = rule
    const changed = { ...rule, ruleValue: value }
    changedRules.set(key, changed)
    const subject = () => (id === unitId.value ? undefined : units.value.find((unit) => unit.id === id)?.name)
    const { response } = changeRule(key, {
      subject,
      failed: '保存资金单元规则失败',
      refused: '保存失败',
      send: () => riskAlertsApi.updateAssetUnitRule(id, ruleKey, value, enabled, getUserId()),
      // Also after a lost response: the rules show whether this one was saved.
      async refresh() {
        if (changedRules.get(key) === changed) changedRules.delete(key)
        if (id === unitId.value) await load()
      },
    })
    if (await response) toast.success(withSubject({ subject }, `${describeRule(rule).label}已保存`))
  }

  async function toggle(rule: EditableRule): Promise<void> {
    rule.enabled = !rule.enabled
    await save(rule)
  }

  function close(): void {
    stored.clear()
    unitId.value = undefined
    rules.value = []
  }
  // The dialog goes away after its page, and takes the focus from a half-typed field.
  onScopeDispose(close)

  return {
    units,
    unitId,
    rules,
    isSaving,
    isLoading,
    isChoosing,
    open,
    stopOpening: candidates.abort,
    choose,
    save,
    toggle,
    close,
  }
}
