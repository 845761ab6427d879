import { shallowReadonly, shallowRef, watch, type ShallowRef } from 'vue'
import type { ApiEnvelope } from '@/common/envelope'
import { getUserId } from '@/renderer/shell/auth/session'
import { joinCheckMessages } from '@/renderer/trading/api/envelope'
import { numberOf, textOf } from '@/renderer/trading/api/fields'
import { liveTradingApi } from '@/renderer/trading/api/live-trading-api'
import type { PositionComparison } from '@/renderer/trading/api/live-trading/activity-records'
import { isBusy, runCommand, withSubject, type Command } from '@/renderer/trading/shared/commands/run-command'
import { announceNettingChange } from '@/renderer/trading/shared/netting-event'
import { toast } from '@/renderer/ui/overlays/toast'
import { createRequestIdMemo } from '@/renderer/utils/request-id'
import type { CockpitUnit } from '../units/unit-join'
import type { Units } from '../units/use-units'
import { canIgnoreLine, canSupplementLine, comparisonLineKey, isNettingScope, rowCommandKey } from './comparison-rules'
import type { Positions } from './use-positions'

// They belong to the window: a retry carries the same id also after the page was left.
const supplementIds = createRequestIdMemo()
const ignoreIds = createRequestIdMemo(() => `${Date.now()}-${Math.random().toString(36).slice(2, 8)}`)

interface Decision extends Pick<Command<unknown>, 'send' | 'failed' | 'describe'> {
  /** After a lost response only the state tells of the success. The same difference may come again, as a new request. */
  forgetId: () => void
}

/** Supplementing and ignoring a difference between signals and broker. */
export function useDifferences(units: Units, positions: Positions) {
  const supplementLine = shallowRef<PositionComparison>()
  const ignoreLine = shallowRef<PositionComparison>()

  watch(
    units.selectedUnitId,
    () => {
      supplementLine.value = undefined
      ignoreLine.value = undefined
    },
    { flush: 'sync' },
  )

  const commandKey = (line: PositionComparison) =>
    rowCommandKey('difference', units.selectedUnitId.value, comparisonLineKey(line))

  /** Sends the decision on the line that a dialog asks about, and closes that dialog on success. */
  async function decide(
    question: ShallowRef<PositionComparison | undefined>,
    offered: 'canSupplement' | 'canIgnore',
    decisionOn: (line: PositionComparison, unit: CockpitUnit) => Decision,
    textOfSuccess: (response: ApiEnvelope) => string,
  ): Promise<void> {
    const line = question.value
    const unit = units.selectedUnit.value
    if (!line || !unit) return
    const key = comparisonLineKey(line)
    const subject = () => (question.value === line ? undefined : units.nameContract(unit, line.symbol))
    const { forgetId, ...command } = decisionOn(line, unit)
    const response = await runCommand({
      ...command,
      subject,
      key: commandKey(line),
      async check() {
        if (unit.assetUnitId !== units.selectedUnitId.value) return false
        if (!(await positions.loadPositions(true, true))) return false
        return positions.lines.value.some((present) => comparisonLineKey(present) === key && !present[offered])
      },
    })
    if (response) {
      forgetId()
      toast.success(withSubject({ subject }, textOfSuccess(response)))
      positions.withdrawActions(line)
      announceNettingChange(unit.realAccountId)
      if (question.value === line) question.value = undefined
    }
    await positions.reloadPositions()
  }

  function supplement(line: PositionComparison, unit: CockpitUnit) {
    const { endpoint, ...action } = line.supplementAction
    const assetUnitId = numberOf(action.assetUnitId) || unit.assetUnitId
    const body = { ...action, assetUnitId, operator: getUserId(), remark: '持仓信号对照人工补差' }
    const payload = [endpoint, comparisonLineKey(line), body]
    const send = () =>
      supplementIds.send(payload, (suffix) =>
        liveTradingApi.submitSupplement(textOf(endpoint), {
          ...body,
          requestId: `position-fix-${assetUnitId}-${suffix}`,
        }),
      )
    return { send, failed: '补差提交失败，请刷新目标后重试', forgetId: () => supplementIds.forget(payload) }
  }

  function ignore(line: PositionComparison, { assetUnitId }: CockpitUnit) {
    const { endpoint, ...action } = line.ignoreAction
    const payload = [assetUnitId, line.ignoreAction]
    const send = () =>
      ignoreIds.send(payload, (suffix) => {
        const requestId = `ignore-difference-${assetUnitId}-${suffix}`
        const body = { ...action, requestId, operator: getUserId(), reason: '本次暂不处理' }
        return isNettingScope(action)
          ? liveTradingApi.submitSupplement(textOf(endpoint), body)
          : liveTradingApi.acknowledgePositionMismatch(assetUnitId, body)
      })
    return { send, failed: '忽略仓差失败', describe: joinCheckMessages, forgetId: () => ignoreIds.forget(payload) }
  }

  return {
    supplementLine: shallowReadonly(supplementLine),
    ignoreLine: shallowReadonly(ignoreLine),
    commandKey,
    requestSupplement(line: PositionComparison): void {
      if (canSupplementLine(line) && !isBusy(commandKey(line))) supplementLine.value = { ...line }
    },
    confirmSupplement: () =>
      decide(supplementLine, 'canSupplement', supplement, ({ message }) => message || '补差信号已提交'),
    cancelSupplement: () => (supplementLine.value = undefined),
    requestIgnore(line: PositionComparison): void {
      if (canIgnoreLine(line) && !isBusy(commandKey(line))) ignoreLine.value = { ...line }
    },
    confirmIgnore: () => decide(ignoreLine, 'canIgnore', ignore, () => '已忽略这条历史信号的未完成差额'),
    cancelIgnore: () => (ignoreLine.value = undefined),
  }
}
