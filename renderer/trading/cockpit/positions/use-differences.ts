/*
 * Holds one open question for supplementing and one for ignoring a comparison line, and turns a
 * confirmed question into a command. A request stores a copy of the line for a dialog to ask
 * about; confirming hands that question to `decide`, which runs the shared command with the
 * request that `supplement` or `ignore` builds. Success withdraws the line's buttons and announces
 * the change before positions are read again. A change of the selected unit drops both questions.
 */
import { shallowReadonly, shallowRef, watch, type ShallowRef } from 'vue'
import { getUserId } from '@/renderer/shell/auth/session'
import { joinCheckMessages } from '@/renderer/trading/api/envelope'
import { numberOf, textOf } from '@/renderer/trading/api/fields'
import { liveTradingApi } from '@/renderer/trading/api/live-trading-api'
import type { PositionComparison } from '@/renderer/trading/api/live-trading/activity-records'
import { runCommand, type Command } from '@/renderer/trading/shared/commands/run-command'
import { isBusy } from '@/renderer/trading/shared/commands/under-way'
import { announceNettingChange } from '@/renderer/trading/shared/netting-event'
import type { CockpitUnit } from '../units/unit-join'
import type { Units } from '../units/use-units'
import { canIgnoreLine, canSupplementLine, comparisonLineKey, isNettingScope, rowCommandKey } from './comparison-rules'
import type { Positions } from './use-positions'

type Decision = Pick<Command, 'payload' | 'send' | 'done' | 'failed' | 'describe'>

/** Supplementing and ignoring a difference between signals and broker. */
export function useDifferences(units: Units, positions: Positions) {
  const supplementLine = shallowRef<PositionComparison>()
  const ignoreLine = shallowRef<PositionComparison>()

  // Runs synchronously, so that code following a unit change can no longer confirm a question
  // about the former unit's line.
  watch(
    units.selectedUnitId,
    () => {
      supplementLine.value = undefined
      ignoreLine.value = undefined
    },
    { flush: 'sync' },
  )

  // Supplementing and ignoring share this key, so while either command is under way for a line,
  // neither dialog opens for it.
  const commandKey = (line: PositionComparison) =>
    rowCommandKey('difference', units.selectedUnitId.value, comparisonLineKey(line))

  /** Sends the decision on the line that a dialog asks about, and closes that dialog on success. */
  async function decide(
    question: ShallowRef<PositionComparison | undefined>,
    offered: 'canSupplement' | 'canIgnore',
    decisionOn: (line: PositionComparison, unit: CockpitUnit) => Decision,
  ): Promise<void> {
    const line = question.value
    const unit = units.selectedUnit.value
    if (!line || !unit) return
    const key = comparisonLineKey(line)
    await runCommand({
      ...decisionOn(line, unit),
      key: commandKey(line),
      subject: { ...units.subjectOf(unit.assetUnitId, line.symbol), isShown: () => question.value === line },
      // True only if the line is still listed and no longer offers this action. A line that is
      // absent gives false, since a filter or another page may hide it; so does a unit that is no
      // longer selected.
      async check() {
        if (unit.assetUnitId !== units.selectedUnitId.value) return false
        // The second argument reads the comparison even while another view is open; otherwise
        // `lines` would keep its old content.
        if (!(await positions.loadPositions(true, true))) return false
        return positions.lines.value.some((present) => comparisonLineKey(present) === key && !present[offered])
      },
      async refresh(isDone) {
        if (isDone) {
          positions.withdrawActions(line)
          announceNettingChange(unit.realAccountId)
          // By now the dialog may ask about another line, so only the very object that was
          // confirmed is cleared.
          if (question.value === line) question.value = undefined
        }
        await positions.reloadPositions()
      },
    })
  }

  function supplement(line: PositionComparison, unit: CockpitUnit): Decision {
    const { endpoint, ...action } = line.supplementAction
    // An id of zero in the action counts as absent, and the unit that was selected on confirming
    // takes its place.
    const assetUnitId = numberOf(action.assetUnitId) || unit.assetUnitId
    const body = { ...action, assetUnitId, operator: getUserId(), remark: '持仓信号对照人工补差' }
    return {
      payload: [endpoint, body],
      send: ({ id }) =>
        liveTradingApi.submitSupplement(textOf(endpoint), { ...body, requestId: `position-fix-${assetUnitId}-${id}` }),
      done: (message) => message || '补差信号已提交',
      failed: '补差提交失败，请刷新目标后重试',
    }
  }

  function ignore(line: PositionComparison, { assetUnitId }: CockpitUnit): Decision {
    const { endpoint, ...action } = line.ignoreAction
    return {
      payload: line.ignoreAction,
      // For unit 7, time 1700 and id `abcdef12`, the request id is
      // `ignore-difference-7-1700-abcdef`.
      send({ id, time }) {
        const requestId = `ignore-difference-${assetUnitId}-${time}-${id.slice(0, 6)}`
        const body = { ...action, requestId, operator: getUserId(), reason: '本次暂不处理' }
        // Only a netting scope uses the line's own `endpoint`; any other action is acknowledged on
        // the unit.
        return isNettingScope(action)
          ? liveTradingApi.submitSupplement(textOf(endpoint), body)
          : liveTradingApi.acknowledgePositionMismatch(assetUnitId, body)
      },
      done: () => '已忽略这条历史信号的未完成差额',
      failed: '忽略仓差失败',
      describe: joinCheckMessages,
    }
  }

  return {
    supplementLine: shallowReadonly(supplementLine),
    ignoreLine: shallowReadonly(ignoreLine),
    commandKey,
    requestSupplement(line: PositionComparison): void {
      // The copy makes each question a new object, which lets `decide` tell it from an earlier
      // question about the same line.
      if (canSupplementLine(line) && !isBusy(commandKey(line))) supplementLine.value = { ...line }
    },
    confirmSupplement: () => decide(supplementLine, 'canSupplement', supplement),
    cancelSupplement: () => (supplementLine.value = undefined),
    requestIgnore(line: PositionComparison): void {
      if (canIgnoreLine(line) && !isBusy(commandKey(line))) ignoreLine.value = { ...line }
    },
    confirmIgnore: () => decide(ignoreLine, 'canIgnore', ignore),
    cancelIgnore: () => (ignoreLine.value = undefined),
  }
}
