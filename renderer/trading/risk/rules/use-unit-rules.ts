import { computed, onScopeDispose, ref, shallowReactive } from 'vue'
import { assertEnvelopeOk } from '@/renderer/trading/api/envelope'
import type { RiskConfiguration } from '@/renderer/trading/api/risk/records'
import { riskAlertsApi } from '@/renderer/trading/api/risk/risk-alerts-api'
import { useBusy } from '@/renderer/trading/shared/records/use-busy'
import { useDialogRead } from '@/renderer/trading/shared/records/use-dialog-read'
import { useRecord } from '@/renderer/trading/shared/records/use-record'
import { reportFailure } from '@/renderer/trading/shared/report-failure'
import { toast } from '@/renderer/ui/overlays/toast'
import {
  describeRule,
  editableRules,
  inForceText,
  shownValue,
  storedValue,
  UNIT_RULE_KEYS,
  type EditableRule,
} from './catalogue'
import { changeRule } from './rule-changes'

/** The rules as their last changes make them, while those are under way. A read that comes meanwhile is from before. */
const changedRules = shallowReactive(new Map<string, EditableRule>())

/** A change outlives its page: the dialog of the next one shows how it ends. */
let reloadUnit: (id: number) => Promise<void>

function unitOption(row: RiskConfiguration) {
  const id = row.assetUnitId ?? row.objectId ?? row.scopeId ?? 0
  const name = row.assetUnitName || row.strategyName || row.objectName || row.objectCode || `资金单元 ${id}`
  return { id, name: row.accountCode ? `${name} · 期货账号 ${row.accountCode}` : name }
}

const UNITS_FAILED = '加载资金单元失败'
/** The backend gives out at most this many at once. */
const UNITS_PER_READ = 200

async function listUnits(signal: AbortSignal) {
  const units: RiskConfiguration[] = []
  for (let page = 1; ; page++) {
    const response = await riskAlertsApi.listConfigurations(page, UNITS_PER_READ, '', { signal }, 'ASSET_UNIT')
    const { rows, total } = assertEnvelopeOk(response, UNITS_FAILED).data!
    units.push(...rows)
    if (!rows.length || units.length >= total) return units.map(unitOption).filter(({ id }) => id > 0)
  }
}

export type UnitRules = ReturnType<typeof useUnitRules>

/** The dialog of each capital unit's limits. It reads them again after every attempt to save one. */
export function useUnitRules() {
  const dialog = useDialogRead((_opened, signal) => listUnits(signal), UNITS_FAILED)
  const units = computed(() => dialog.content.value ?? [])
  /** Undefined until the units are read. */
  const unitId = ref<number>()
  const rules = ref<EditableRule[]>([])
  const keyOf = ({ ruleKey }: EditableRule) => `rule ${ruleKey} of unit ${unitId.value}`
  const isSaving = (rule: EditableRule) => changedRules.has(keyOf(rule))
  const [isLoading, whileLoading] = useBusy()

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

  reloadUnit = async (id) => {
    if (id === unitId.value) await load()
  }

  async function choose(id: number): Promise<void> {
    if (id === unitId.value) return
    unitId.value = id
    // One unit's limits must not stand under another's name.
    stored.clear()
    rules.value = []
    await load()
  }

  async function open(): Promise<void> {
    await dialog.open({})
    if (units.value[0]) await choose(units.value[0].id)
  }

  async function save(rule: EditableRule, wasEnabled = rule.enabled): Promise<void> {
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
    const { label } = describeRule(rule)
    // Otherwise an earlier change is under way, or has just ended.
    const isRead = !isLoading.value && !isSaving(rule)
    const inForce = isRead ? inForceText(rule, wasEnabled) : undefined
    const changed = { ...rule, ruleValue: value }
    changedRules.set(key, changed)
    await changeRule(key, {
      subject: { name: units.value.find((unit) => unit.id === id)?.name, isShown: () => false },
      label,
      dialog: '资金与持仓上限',
      inForce: () => inForce,
      send: (...user) => riskAlertsApi.updateAssetUnitRule(id, ruleKey, value, enabled, ...user),
      done: () => `${label}已保存`,
      // Also after a lost response: the rules show whether this one was saved.
      async refresh() {
        if (changedRules.get(key) === changed) changedRules.delete(key)
        await reloadUnit(id)
      },
    })
  }

  async function toggle(rule: EditableRule): Promise<void> {
    rule.enabled = !rule.enabled
    await save(rule, !rule.enabled)
  }

  function close(): void {
    dialog.close()
    stored.clear()
    unitId.value = undefined
    rules.value = []
  }
  // The dialog goes away after its page, and takes the focus from a half-typed field.
  onScopeDispose(close)

  return {
    isOpen: computed(() => dialog.subject.value !== undefined),
    units,
    unitId,
    rules,
    isSaving,
    isLoading,
    reads: computed(() => (units.value.length ? { ...stored.reads, retry: load } : { ...dialog.reads, retry: open })),
    open,
    choose,
    save,
    toggle,
    close,
  }
}
