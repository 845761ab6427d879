import { promiseTimeout } from '@vueuse/core'
import { shallowRef, watch, type Ref } from 'vue'
import { getUserId } from '@/renderer/shell/auth/session'
import { assertEnvelopeOk, joinCheckMessages } from '@/renderer/trading/api/envelope'
import { liveTradingApi } from '@/renderer/trading/api/live-trading-api'
import type { PausedContract, UnitPosition } from '@/renderer/trading/api/live-trading/activity-records'
import type { AfterCloseAction } from '@/renderer/trading/api/live-trading/records'
import { toast } from '@/renderer/ui/overlays/toast'
import { createRequestIdMemo } from '@/renderer/utils/request-id'
import { useLatest } from '@/renderer/utils/use-latest'
import { positionKey } from './comparison-rules'
import type { Positions } from './use-positions'

const FOLLOW_UP_ATTEMPTS = 30
const FOLLOW_UP_GAP_MS = 1000

const findHeld = (positions: readonly UnitPosition[], key: string) =>
  positions.find((position) => positionKey(position) === key && (position.quantity ?? 0) > 0)

interface ManualCloseNeeds {
  unitId: Readonly<Ref<number | null>>
  positions: Positions
  /** The rows with a command under way. */
  actionKeys: Set<string>
  onFlat: () => unknown
  onResumed: () => unknown
}

/** Closing one direction of a contract by hand, and resuming a contract that such a close has paused. */
export function useManualClose({ unitId, positions, actionKeys, onFlat, onResumed }: ManualCloseNeeds) {
  const closing = shallowRef<{ assetUnitId: number; position: UnitPosition }>()
  const freshReads = useLatest()
  const followUps = useLatest()
  const closeIds = createRequestIdMemo()
  const resumeIds = createRequestIdMemo(() => String(Date.now()))

  const cancelCloseFollowUp = () => followUps.abort()

  watch(
    unitId,
    () => {
      freshReads.abort()
      cancelCloseFollowUp()
      closing.value = undefined
    },
    { flush: 'sync' },
  )

  /** The quantity to close comes from a fresh read, never from the listed row. */
  async function openClose(listed: UnitPosition): Promise<void> {
    const [assetUnitId, key] = [unitId.value, positionKey(listed)]
    if (assetUnitId === null || actionKeys.has(key)) return
    actionKeys.add(key)
    try {
      const response = await freshReads(async (signal) =>
        assertEnvelopeOk(await liveTradingApi.getPositions(assetUnitId, undefined, { signal }), '刷新最新持仓失败'),
      )
      if (!response?.data) return
      const position = findHeld(response.data.directionItems, key)
      if (position) {
        positions.showAll(response.data.directionItems)
        closing.value = { assetUnitId, position }
      } else {
        await positions.reloadPositions()
        toast.warning('该方向已无可平持仓')
      }
    } catch (error) {
      toast.error(joinCheckMessages(error, '刷新最新持仓失败'))
    } finally {
      actionKeys.delete(key)
    }
  }

  async function followUpPositionClose(assetUnitId: number, key: string): Promise<void> {
    if (assetUnitId !== unitId.value) return
    const isFlat = await followUps(async (signal) => {
      for (let attempt = 1; ; attempt++) {
        // A failed read counts as no news.
        const read = await positions.loadAllPositions().catch(() => undefined)
        if (read && !findHeld(read, key)) return true
        if (attempt === FOLLOW_UP_ATTEMPTS) return false
        await promiseTimeout(FOLLOW_UP_GAP_MS)
        signal.throwIfAborted()
      }
    })
    if (isFlat) await onFlat()
    else if (isFlat === false) toast.warning('平仓仍在处理中，持仓明细将继续按页面刷新周期更新')
  }

  async function submitClose(afterClose: AfterCloseAction): Promise<void> {
    if (!closing.value) return
    const { assetUnitId, position } = closing.value
    const { symbol, exchange, direction: positionSide, quantity = 0, targetVersion } = position
    const body = { operator: getUserId(), symbol, exchange, positionSide, quantity, afterClose, targetVersion }
    const key = positionKey(position)
    actionKeys.add(key)
    closing.value = undefined
    try {
      // A position that was opened again needs a new id: the backend would take the old one for a retry and not close it.
      const response = await closeIds.send([assetUnitId, position.openTime, body], (suffix) =>
        liveTradingApi.closePosition(assetUnitId, { requestId: `close-position-${assetUnitId}-${suffix}`, ...body }),
      )
      assertEnvelopeOk(response, '平仓提交失败')
      toast.success('平仓任务已受理，持仓状态将持续刷新')
      void followUpPositionClose(assetUnitId, key)
    } catch (error) {
      toast.error(joinCheckMessages(error, '平仓提交失败'))
      void positions.reloadPositions()
    } finally {
      actionKeys.delete(key)
    }
  }

  async function resumeContract(contract: PausedContract): Promise<void> {
    const [assetUnitId, key] = [unitId.value, positionKey(contract)]
    if (assetUnitId === null || actionKeys.has(key)) return
    const body = { operator: getUserId(), symbol: contract.symbol ?? '', exchange: contract.exchange ?? '' }
    actionKeys.add(key)
    try {
      const response = await resumeIds.send([assetUnitId, contract.pausedAt, body], (time) =>
        liveTradingApi.resumePositionExecution(assetUnitId, {
          requestId: `resume-position-${assetUnitId}-${time}`,
          ...body,
        }),
      )
      assertEnvelopeOk(response, '恢复执行失败')
      toast.success('已恢复，将按最新目标重新计算')
    } catch (error) {
      toast.error(joinCheckMessages(error, '恢复执行失败'))
    }
    actionKeys.delete(key)
    await Promise.all([positions.reloadPositions(), onResumed()])
  }

  return { closing, openClose, cancelClose: () => (closing.value = undefined), submitClose, resumeContract }
}
