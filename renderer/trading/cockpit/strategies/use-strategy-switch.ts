/*
 * Guides a unit from its present strategy to another one. A running unit waits in `stopFirst`
 * until the user confirms the stop; after that, or at once for a unit at rest, the dialog opens
 * with the present binding picked and both lists are loaded. The pick is kept as a key and looked
 * up in the list of the shown kind, so submitting works on the record listed at that moment. The
 * update's outcome is judged by the unit's kind and bound id.
 */
import { computed, readonly, ref, shallowReadonly, shallowRef } from 'vue'
import { getUserId } from '@/renderer/shell/auth/session'
import { liveTradingApi } from '@/renderer/trading/api/live-trading-api'
import { toast } from '@/renderer/ui/overlays/toast'
import type { RunControl } from '../commands/use-run-control'
import { useUnitDialog, type CommandNeeds } from '../commands/use-unit-dialog'
import { isUnitRunning } from '../units/run-state'
import type { CockpitUnit } from '../units/unit-join'
import {
  firstText,
  researchBinding,
  strategyKindOf,
  switchOption,
  unavailableReasonOf,
  workflowIdOf,
  type OfferedKind,
  type StrategyOption,
} from './strategy-options'
import { useStrategyLists } from './use-strategy-lists'

/**
 * Only the research body has `sourceVersionId`, and `submitStrategySwitch` relies on that to tell
 * the two shapes apart.
 */
function switchBody(kind: OfferedKind, { record, name }: StrategyOption) {
  if (kind === 'dialogue') {
    return { ...researchBinding(record), signalQueueEnabled: false, remark: '策略运行页面切换投研对话策略' }
  }
  return {
    strategySource: 'WORKFLOW',
    workflowId: workflowIdOf(record),
    workflowName: firstText(record, 'name', 'workflowName') || undefined,
    strategyName: name,
    strategyDesc: firstText(record, 'description', 'strategyDesc') || undefined,
    workflowType: '工作流',
    workflowLiveTradingId: firstText(record, 'workflowLiveTradingId') || undefined,
    remark: '策略运行页面切换策略',
  }
}

/** Binds another strategy to a unit, after stopping it where it runs. */
export function useStrategySwitch(needs: CommandNeeds, run: RunControl) {
  const dialog = useUnitDialog(needs, 'switch')
  const stopFirst = shallowRef<CockpitUnit>()
  const kind = ref<OfferedKind>('workflow')
  const pickedKey = ref('')
  const { strategies, placeholder, load } = useStrategyLists(() => kind.value)

  const options = computed(() => strategies.value.data.map(switchOption))
  const picked = computed(() => options.value.find(({ key }) => key === pickedKey.value))
  // Waits for a list that loaded without failure, because before that a missing option says
  // nothing about the bound version.
  const isBoundVersionMissing = computed(() => {
    const { loading, failure } = strategies.value
    return kind.value === 'dialogue' && !!pickedKey.value && !loading && !failure && !picked.value
  })

  async function prepareStrategySwitch(unit: CockpitUnit): Promise<void> {
    const bound = strategyKindOf({ ...unit })
    kind.value = bound === 'dialogue' ? 'dialogue' : 'workflow'
    // A unit bound to an agent or a factor opens on the workflow list with nothing picked: the
    // `&&` gives false, which `||` turns into an empty key.
    pickedKey.value = (bound === 'dialogue' ? unit.sourceVersionId : bound === 'workflow' && unit.workflowId) || ''
    dialog.open(unit)
    await Promise.all([load('workflow'), load('dialogue')])
  }

  async function openStrategySwitch(unit: CockpitUnit): Promise<void> {
    if (run.isBusy(unit)) return
    // The copy gives this question an identity of its own, which `confirmStopFirst` compares once
    // the stop has ended.
    if (isUnitRunning(unit)) stopFirst.value = { ...unit }
    else await prepareStrategySwitch(unit)
  }

  async function confirmStopFirst(): Promise<void> {
    const unit = stopFirst.value
    // The question may be cancelled or replaced while the stop runs. The switch dialog then stays
    // shut, though the unit has been stopped.
    if (!unit || !(await run.stop(unit)) || stopFirst.value !== unit) return
    stopFirst.value = undefined
    // Asks for the unit anew, since the copy was taken before the stop.
    await prepareStrategySwitch(needs.units.current(unit))
  }

  function chooseStrategyKind(wanted: OfferedKind): void {
    if (wanted === kind.value) return
    kind.value = wanted
    pickedKey.value = ''
    // `strategies` already follows the new kind here. A list still loading since the dialog opened
    // is not requested twice.
    if (!strategies.value.loading) void load()
  }

  async function submitStrategySwitch(): Promise<void> {
    const [unit, option] = [dialog.unit.value, picked.value]
    if (!unit) return
    if (!pickedKey.value) return toast.warning('请选择策略')
    // A key can be set without an option, as when the bound strategy is not in the list.
    if (!option) return toast.warning('所选策略已不在当前策略列表中，请重新选择')
    if (option.blockedBy) return toast.warning(unavailableReasonOf(option.record))
    // An option's key falls back to other ids, so a pick does not prove a version id: a record
    // with only `id` "a1" gets the key "a1", yet would bind an empty `sourceVersionId`.
    if (kind.value === 'dialogue' && !firstText(option.record, 'strategyVersionId')) {
      return toast.warning('所选投研对话策略缺少版本 ID，请重新选择')
    }
    const body = { ...switchBody(kind.value, option), modifyUser: getUserId() }
    const isResearch = 'sourceVersionId' in body
    const wanted = isResearch ? body.sourceVersionId : body.workflowId
    await dialog.send(unit, {
      send: () => liveTradingApi.updateAssetUnit(unit.assetUnitId, body),
      done: '策略已切换',
      failed: '切换策略失败',
      // A unit may keep the ids of the kind that it was bound to before.
      isDone: (present) =>
        present !== undefined &&
        (strategyKindOf({ ...present }) === 'dialogue') === isResearch &&
        (isResearch ? present.sourceVersionId : present.workflowId) === wanted,
    })
  }

  return {
    unit: dialog.unit,
    close: dialog.close,
    stopFirst: shallowReadonly(stopFirst),
    kind: readonly(kind),
    pickedKey: readonly(pickedKey),
    options,
    picked,
    strategies,
    placeholder,
    isBoundVersionMissing,
    openStrategySwitch,
    confirmStopFirst,
    cancelStopFirst: () => (stopFirst.value = undefined),
    chooseStrategyKind,
    // Accepts the key unchecked; whether it names a usable option is settled on submitting.
    pickStrategy: (key: string) => (pickedKey.value = key),
    submitStrategySwitch,
  }
}

export type StrategySwitch = ReturnType<typeof useStrategySwitch>
