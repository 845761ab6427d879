import { getUserId } from '@/renderer/shell/auth/session'
import { confirmDialog } from '@/renderer/ui/overlays/confirm'
import { toast } from '@/renderer/ui/overlays/toast'
import { WORKFLOW_DRIFT_CODE, firmofferApi, type ALL } from '@/renderer/trading/api/futures-api'
import type { StrategyId } from '@/renderer/trading/api/futures-records'
import { assertEnvelopeOk, codeOf } from '@/renderer/trading/api/envelope'
import { reportFailure } from '@/renderer/trading/shared/report-failure'
import { playDisconnectSound } from '../disconnect-sound'

type Target = StrategyId | typeof ALL

const DRIFT_QUESTION = {
  title: '工作流内容已更新',
  message: '检测到该实盘绑定的工作流内容已发生改变。确认后将以最新的工作流内容启动实盘，是否立即启动？',
  confirmText: '立即启动',
  cancelText: '暂不启动',
}

/** Starts and stops live strategies, and calls `reload` afterwards. */
export function useStrategyRuns(reload: () => Promise<void>) {
  async function start(productStrategyId: Target, confirmed: { confirmWorkflowDrift?: true } = {}): Promise<void> {
    const failure = '启动实盘失败!'
    let hasDrifted = false
    try {
      const response = await firmofferApi.startFirmoffer({ productStrategyId, modifyUser: getUserId(), ...confirmed })
      hasDrifted = codeOf(assertEnvelopeOk(response, failure, [0, WORKFLOW_DRIFT_CODE])) === WORKFLOW_DRIFT_CODE
      if (!hasDrifted) toast.success(response.message || '启动实盘成功!')
    } catch (error) {
      reportFailure(error, failure)
    }
    void reload()
    if (hasDrifted && (await confirmDialog(DRIFT_QUESTION)))
      await start(productStrategyId, { confirmWorkflowDrift: true })
  }

  async function stop(productStrategyId: Target): Promise<void> {
    void playDisconnectSound('firmoffer')
    const failure = '结束实盘失败!'
    try {
      const response = await firmofferApi.stopFirmoffer({ productStrategyId, modifyUser: getUserId() })
      toast.success(assertEnvelopeOk(response, failure).message || '结束实盘成功!')
    } catch (error) {
      reportFailure(error, failure)
    }
    void reload()
  }

  /** No overlay covers this request, so the button can be pressed again while it runs. */
  const filling = new Set<StrategyId>()

  async function fillFactor(productStrategyId: StrategyId): Promise<void> {
    if (filling.has(productStrategyId)) return
    filling.add(productStrategyId)
    const failure = '回补数据任务提交失败'
    try {
      const response = await firmofferApi.fillFactorData(productStrategyId, getUserId())
      toast.success(assertEnvelopeOk(response, failure).message || '回补数据任务提交成功')
    } catch (error) {
      reportFailure(error, failure)
    }
    filling.delete(productStrategyId)
  }

  return { start, stop, fillFactor }
}
