import { getUserId } from '@/renderer/shell/auth/session'
import { confirmDialog } from '@/renderer/ui/overlays/confirm'
import { toast } from '@/renderer/ui/overlays/toast'
import { WORKFLOW_DRIFT_CODE, firmofferApi, type ALL } from '@/renderer/trading/api/futures-api'
import { askBackend } from '@/renderer/trading/shared/ask-backend'
import { playDisconnectSound } from '../disconnect-sound'

type Target = number | typeof ALL

const DRIFT_QUESTION = {
  title: '工作流内容已更新',
  message: '检测到该实盘绑定的工作流内容已发生改变。确认后将以最新的工作流内容启动实盘，是否立即启动？',
  confirmText: '立即启动',
  cancelText: '暂不启动',
}

/** Starting and stopping; `reload` reads anew what either has changed. */
export function useStrategyRuns(reload: () => Promise<void>) {
  async function start(productStrategyId: Target, confirmed: { confirmWorkflowDrift?: true } = {}): Promise<void> {
    const request = firmofferApi.startFirmoffer({ productStrategyId, modifyUser: getUserId(), ...confirmed })
    const answer = await askBackend(request, '启动实盘失败!', { accepted: [0, WORKFLOW_DRIFT_CODE] })
    void reload()
    if (answer?.code !== WORKFLOW_DRIFT_CODE) {
      if (answer) toast.success(answer.message || '启动实盘成功!')
    } else if (await confirmDialog(DRIFT_QUESTION)) {
      await start(productStrategyId, { confirmWorkflowDrift: true })
    }
  }

  async function stop(productStrategyId: Target): Promise<void> {
    void playDisconnectSound('firmoffer')
    const request = firmofferApi.stopFirmoffer({ productStrategyId, modifyUser: getUserId() })
    const answer = await askBackend(request, '结束实盘失败!')
    if (answer) toast.success(answer.message || '结束实盘成功!')
    void reload()
  }

  async function fillFactor(productStrategyId: number): Promise<void> {
    const answer = await askBackend(firmofferApi.fillFactorData(productStrategyId, getUserId()), '回补数据任务提交失败')
    if (answer) toast.success(answer.message || '回补数据任务提交成功')
  }

  return { start, stop, fillFactor }
}
