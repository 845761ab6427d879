import { computed, readonly, ref, shallowReadonly, shallowRef } from 'vue'
import { getUserId } from '@/renderer/shell/auth/session'
import type { Fields } from '@/renderer/trading/api/fields'
import { liveTradingApi } from '@/renderer/trading/api/live-trading-api'
import { firmofferOptionsCache } from '@/renderer/trading/shared/options-cache'
import { reportFailure } from '@/renderer/trading/shared/report-failure'
import { toast } from '@/renderer/ui/overlays/toast'
import { useLatest } from '@/renderer/utils/use-latest'
import type { RunControl } from '../commands/use-run-control'
import { useUnitDialog, type CommandNeeds } from '../commands/use-unit-dialog'
import { isUnitRunning } from '../units/run-state'
import type { CockpitUnit } from '../units/unit-join'
import { loadResearchVersions, VERSIONS_FAILED } from './research-versions'
import {
  firstText,
  offeredWorkflows,
  researchBinding,
  strategyKindOf,
  switchOption,
  unavailableReasonOf,
  workflowIdOf,
  type OfferedKind,
  type StrategyOption,
} from './strategy-options'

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
  const lists = shallowRef<Record<OfferedKind, Fields[]>>({ workflow: [], dialogue: [] })
  const isLoading = ref(false)
  const hasFailed = ref(false)
  const latest = useLatest()

  const options = computed(() => lists.value[kind.value].map(switchOption))
  const picked = computed(() => options.value.find(({ key }) => key === pickedKey.value))
  const isBoundVersionMissing = computed(
    () => kind.value === 'dialogue' && !!pickedKey.value && !isLoading.value && !hasFailed.value && !picked.value,
  )

  /** Without `workflows`, only the versions are read again. */
  async function loadLists(fallback: string, workflows?: Promise<Fields[]>): Promise<void> {
    isLoading.value = true
    hasFailed.value = false
    try {
      const read = await latest((signal) =>
        Promise.all([workflows ?? lists.value.workflow, loadResearchVersions(signal)]),
      )
      if (!read) return
      lists.value = { workflow: offeredWorkflows(read[0]), dialogue: read[1] }
    } catch (error) {
      lists.value = { workflow: workflows ? [] : lists.value.workflow, dialogue: [] }
      hasFailed.value = true
      reportFailure(error, fallback)
    }
    isLoading.value = false
  }

  const reloadResearchVersions = () => loadLists(VERSIONS_FAILED)

  async function prepareStrategySwitch(unit: CockpitUnit): Promise<void> {
    const bound = strategyKindOf({ ...unit })
    kind.value = bound === 'dialogue' ? 'dialogue' : 'workflow'
    pickedKey.value = (bound === 'dialogue' ? unit.sourceVersionId : bound === 'workflow' && unit.workflowId) || ''
    dialog.open(unit)
    await loadLists('加载策略失败', firmofferOptionsCache.loadWorkflowList())
  }

  async function openStrategySwitch(unit: CockpitUnit): Promise<void> {
    if (run.isBusy(unit)) return
    if (isUnitRunning(unit)) stopFirst.value = { ...unit }
    else await prepareStrategySwitch(unit)
  }

  async function confirmStopFirst(): Promise<void> {
    const unit = stopFirst.value
    if (!unit || !(await run.runStartStop('stop', unit)) || stopFirst.value !== unit) return
    stopFirst.value = undefined
    await prepareStrategySwitch(needs.units.current(unit))
  }

  async function chooseStrategyKind(wanted: OfferedKind): Promise<void> {
    if (wanted === kind.value) return
    kind.value = wanted
    pickedKey.value = ''
    // A load under way brings the versions anyway, and the workflows with them.
    if (wanted === 'dialogue' && !isLoading.value) await reloadResearchVersions()
  }

  async function submitStrategySwitch(): Promise<void> {
    const [unit, option] = [dialog.unit.value, picked.value]
    if (!unit) return
    if (!pickedKey.value) return toast.warning('请选择策略')
    if (!option) return toast.warning('所选策略已不在当前策略列表中，请重新选择')
    if (option.blockedBy) return toast.warning(unavailableReasonOf(option.record))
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
    isLoading: readonly(isLoading),
    isBoundVersionMissing,
    openStrategySwitch,
    confirmStopFirst,
    cancelStopFirst: () => (stopFirst.value = undefined),
    chooseStrategyKind,
    pickStrategy: (key: string) => (pickedKey.value = key),
    submitStrategySwitch,
  }
}

export type StrategySwitch = ReturnType<typeof useStrategySwitch>
