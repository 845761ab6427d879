import { ref, shallowRef, watch } from 'vue'
import { getUserId } from '@/renderer/shell/auth/session'
import { assertEnvelopeOk, joinCheckMessages } from '@/renderer/trading/api/envelope'
import { numberOf, textOf } from '@/renderer/trading/api/fields'
import { liveTradingApi } from '@/renderer/trading/api/live-trading-api'
import type { PositionComparison } from '@/renderer/trading/api/live-trading/activity-records'
import { announceNettingChange } from '@/renderer/trading/shared/netting-event'
import { reportFailure } from '@/renderer/trading/shared/report-failure'
import { toast } from '@/renderer/ui/overlays/toast'
import { createRequestIdMemo } from '@/renderer/utils/request-id'
import type { CockpitUnit } from '../units/unit-join'
import type { Units } from '../units/use-units'
import { canIgnoreLine, canSupplementLine, comparisonLineKey, isNettingScope } from './comparison-rules'
import type { Positions } from './use-positions'

/** Supplementing and ignoring a difference between signals and broker. `actionKeys` are the rows with a command under way. */
export function useDifferences(units: Units, positions: Positions, actionKeys: Set<string>) {
  const supplementLine = shallowRef<PositionComparison>()
  const ignoreLine = shallowRef<PositionComparison>()
  /** The line whose supplement is being submitted. */
  const supplementKey = ref('')
  const supplementIds = createRequestIdMemo()
  const ignoreIds = createRequestIdMemo(() => `${Date.now()}-${Math.random().toString(36).slice(2, 8)}`)

  watch(units.selectedUnitId, () => (supplementLine.value = ignoreLine.value = undefined), { flush: 'sync' })

  function settle(line: PositionComparison, unit: CockpitUnit): void {
    positions.withdrawActions(line)
    announceNettingChange(unit.realAccountId)
  }

  async function submitSupplementAction(line: PositionComparison, unit: CockpitUnit): Promise<boolean> {
    const { endpoint, ...action } = line.supplementAction
    const assetUnitId = numberOf(action.assetUnitId) || unit.assetUnitId
    const body = { ...action, assetUnitId, operator: getUserId(), remark: '持仓信号对照人工补差' }
    try {
      const response = await supplementIds.send([endpoint, comparisonLineKey(line), body], (suffix) =>
        liveTradingApi.submitSupplement(textOf(endpoint), {
          ...body,
          requestId: `position-fix-${assetUnitId}-${suffix}`,
        }),
      )
      toast.success(assertEnvelopeOk(response, '补差提交失败').message || '补差信号已提交')
      settle(line, unit)
      return true
    } catch (error) {
      reportFailure(error, '补差提交失败，请刷新目标后重试')
      return false
    }
  }

  async function confirmSupplement(): Promise<void> {
    const [line, unit] = [supplementLine.value, units.selectedUnit.value]
    if (!line || !unit || supplementKey.value) return
    supplementKey.value = comparisonLineKey(line)
    if (await submitSupplementAction(line, unit)) supplementLine.value = undefined
    supplementKey.value = ''
    await positions.reloadPositions()
  }

  async function submitIgnore(line: PositionComparison, unit: CockpitUnit): Promise<boolean> {
    const { endpoint, ...action } = line.ignoreAction
    try {
      const response = await ignoreIds.send([unit.assetUnitId, line.ignoreAction], (suffix) => {
        const requestId = `ignore-difference-${unit.assetUnitId}-${suffix}`
        const body = { ...action, requestId, operator: getUserId(), reason: '本次暂不处理' }
        return isNettingScope(action)
          ? liveTradingApi.submitSupplement(textOf(endpoint), body)
          : liveTradingApi.acknowledgePositionMismatch(unit.assetUnitId, body)
      })
      assertEnvelopeOk(response, '忽略仓差失败')
      toast.success('已忽略这条历史信号的未完成差额')
      settle(line, unit)
      return true
    } catch (error) {
      toast.error(joinCheckMessages(error, '忽略仓差失败'))
      return false
    }
  }

  async function confirmIgnore(): Promise<void> {
    const [line, unit] = [ignoreLine.value, units.selectedUnit.value]
    if (!line || !unit || actionKeys.size) return
    actionKeys.add(comparisonLineKey(line))
    if (await submitIgnore(line, unit)) ignoreLine.value = undefined
    actionKeys.delete(comparisonLineKey(line))
    await positions.reloadPositions()
  }

  return {
    supplementLine,
    ignoreLine,
    supplementKey,
    requestSupplement(line: PositionComparison): void {
      if (canSupplementLine(line) && !supplementKey.value) supplementLine.value = line
    },
    confirmSupplement,
    cancelSupplement: () => (supplementLine.value = undefined),
    requestIgnore(line: PositionComparison): void {
      if (canIgnoreLine(line) && !actionKeys.size) ignoreLine.value = line
    },
    confirmIgnore,
    cancelIgnore: () => (ignoreLine.value = undefined),
  }
}
