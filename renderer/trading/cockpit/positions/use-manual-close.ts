import { computed, watch } from 'vue'
import { getUserId } from '@/renderer/shell/auth/session'
import { assertEnvelopeOk, joinCheckMessages } from '@/renderer/trading/api/envelope'
import { liveTradingApi } from '@/renderer/trading/api/live-trading-api'
import type { PausedContract, UnitPosition } from '@/renderer/trading/api/live-trading/activity-records'
import type { AfterCloseAction } from '@/renderer/trading/api/live-trading/records'
import { POLL_LIMIT } from '@/renderer/trading/api/poll-limit'
import { runCommand, until } from '@/renderer/trading/shared/commands/run-command'
import { withSubject } from '@/renderer/trading/shared/commands/subject'
import { isBusy } from '@/renderer/trading/shared/commands/under-way'
import { useDialogRead } from '@/renderer/trading/shared/records/use-dialog-read'
import { toast } from '@/renderer/ui/overlays/toast'
import { formatLots } from '../formats'
import type { Units } from '../units/use-units'
import { positionKey, rowCommandKey } from './comparison-rules'
import type { Positions } from './use-positions'

const findHeld = (positions: readonly UnitPosition[], key: string) =>
  positions.find((position) => positionKey(position) === key && (position.quantity ?? 0) > 0)

const REFRESH_FAILED = '刷新最新持仓失败'
/** One read may come between two orders of the same close. */
const IDLE_READS = 2

interface Asked {
  assetUnitId: number
  listed: UnitPosition
}

interface ManualCloseNeeds {
  units: Units
  positions: Positions
  onFlat: () => unknown
  onResumed: (contract: PausedContract, isDone: boolean) => unknown
}

/** Closing one direction of a contract by hand, and resuming a contract that such a close has paused. */
export function useManualClose({ units, positions, onFlat, onResumed }: ManualCloseNeeds) {
  const { selectedUnitId: unitId } = units
  const dialog = useDialogRead(
    async ({ assetUnitId }: Asked, signal) => {
      const asked = positions.nextRead()
      const response = await liveTradingApi.getPositions(assetUnitId, undefined, { signal })
      const { directionItems } = assertEnvelopeOk(response, REFRESH_FAILED).data!
      signal.throwIfAborted()
      positions.showAll(directionItems, asked)
      return directionItems
    },
    REFRESH_FAILED,
    joinCheckMessages,
  )
  /**
   * The quantity to close comes from a fresh read, never from the listed row. The strategy may trade while the user reads
   * the question: it always names what is held, and that is what is closed.
   */
  const closing = computed(() => {
    const asked = dialog.subject.value
    if (!asked) return undefined
    const read = dialog.content.value && (positions.all.value ?? dialog.content.value)
    return { ...asked, held: read && findHeld(read, positionKey(asked.listed)) }
  })
  const closeKey = (assetUnitId: number | null, position: UnitPosition) =>
    rowCommandKey('close', assetUnitId, positionKey(position))
  const resumeKey = (assetUnitId: number | null, contract: PausedContract) =>
    rowCommandKey('resume', assetUnitId, positionKey(contract))

  watch(unitId, dialog.close, { flush: 'sync' })

  async function openClose(listed: UnitPosition): Promise<void> {
    const assetUnitId = unitId.value
    if (assetUnitId !== null && !isBusy(closeKey(assetUnitId, listed))) await dialog.open({ assetUnitId, listed })
  }

  /** Undefined once it is flat. */
  async function readHeld(assetUnitId: number, key: string): Promise<UnitPosition | undefined> {
    const read = assetUnitId === unitId.value && (await positions.loadAllPositions())
    if (read) return findHeld(read, key)
    const response = await liveTradingApi.getPositions(assetUnitId, undefined, POLL_LIMIT)
    return findHeld(assertEnvelopeOk(response, '').data!.directionItems, key)
  }

  /**
   * Follows an accepted close, and resolves to a warning unless the position is flat. The exchange may still reject it, or fill
   * a part. Only a close that was seen in progress is known to be over: a slow backend may still place another one, and a
   * second one could take the lots of another unit. So it is followed also while its unit or the page is left.
   */
  async function followClose(readRest: () => Promise<UnitPosition | undefined>) {
    let rest: UnitPosition | undefined
    let wasInProgress = false
    let idleReads = 0
    const isOver = await until(async () => {
      rest = await readRest()
      const isInProgress = rest?.manualCloseInProgress === true
      wasInProgress ||= isInProgress
      idleReads = isInProgress ? 0 : idleReads + 1
      return !rest || (wasInProgress && idleReads >= IDLE_READS)
    })
    if (!isOver) return '平仓仍在处理中，持仓明细将继续按页面刷新周期更新'
    return rest && `平仓未全部成交，剩余 ${formatLots(rest.quantity)}，原因请查看委托明细`
  }

  async function submitClose(afterClose: AfterCloseAction): Promise<void> {
    if (!closing.value?.held) return
    const { assetUnitId, held: position } = closing.value
    const { symbol, exchange, positionSide, quantity = 0, targetVersion } = position
    const body = { operator: getUserId(), symbol, exchange, positionSide, quantity, afterClose, targetVersion }
    dialog.close()
    const isSelected = () => assetUnitId === unitId.value
    // Always named: of two messages of the same words, only one would be shown.
    const subject = { ...units.subjectOf(assetUnitId, symbol), isShown: () => false }
    const readRest = () => readHeld(assetUnitId, positionKey(position))
    await runCommand({
      key: closeKey(assetUnitId, position),
      // A position that was opened again needs a new id: the backend would take the old one for a retry and not close it.
      occasion: position.openTime ?? '',
      payload: body,
      subject,
      async send({ id }) {
        // It may have changed while a question stood open.
        const held = isSelected() && findHeld(positions.all.value ?? [], positionKey(position))
        if (!held || held.quantity !== quantity) throw new Error('持仓已变化，请重新平仓')
        return liveTradingApi.closePosition(assetUnitId, { requestId: `close-position-${assetUnitId}-${id}`, ...body })
      },
      done: (message) => (message === undefined ? '该方向已平仓' : '平仓任务已受理，持仓状态将持续刷新'),
      failed: '平仓提交失败',
      unknown: '平仓结果未知，可能已经生效。请先查看委托明细',
      describe: joinCheckMessages,
      check: async () => !(await readRest()),
      async refresh(isDone) {
        if (!isDone) return positions.reloadPositions()
        const warning = await followClose(readRest)
        if (warning) toast.warning(withSubject(subject, warning))
        if (isSelected()) await onFlat()
      },
    })
  }

  async function resumeContract(contract: PausedContract): Promise<void> {
    const assetUnitId = unitId.value
    if (assetUnitId === null) return
    const body = { operator: getUserId(), symbol: contract.symbol ?? '', exchange: contract.exchange ?? '' }
    await runCommand({
      key: resumeKey(assetUnitId, contract),
      payload: [contract.pausedAt, body],
      subject: { ...units.subjectOf(assetUnitId, contract.symbol), isShown: () => false },
      send: ({ time }) =>
        liveTradingApi.resumePositionExecution(assetUnitId, {
          requestId: `resume-position-${assetUnitId}-${time}`,
          ...body,
        }),
      done: () => '已恢复，将按最新目标重新计算',
      failed: '恢复执行失败',
      describe: joinCheckMessages,
      refresh: (isDone) => Promise.all([positions.reloadPositions(), onResumed(contract, isDone)]),
    })
  }

  return {
    closing,
    closeReads: dialog.reads,
    openClose,
    cancelClose: dialog.close,
    submitClose,
    resumeContract,
    isClosing: (position: UnitPosition) => isBusy(closeKey(unitId.value, position)),
    isResuming: (contract: PausedContract) => isBusy(resumeKey(unitId.value, contract)),
  }
}
