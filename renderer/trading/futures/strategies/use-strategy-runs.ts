import { getUserId } from '@/renderer/shell/auth/session'
import { confirmDialog } from '@/renderer/ui/overlays/confirm'
import { toast } from '@/renderer/ui/overlays/toast'
import { ALL, WORKFLOW_DRIFT_CODE, firmofferApi } from '@/renderer/trading/api/futures-api'
import type { StrategyId } from '@/renderer/trading/api/futures-records'
import { assertEnvelopeOk, codeOf } from '@/renderer/trading/api/envelope'
import { POLL_LIMIT } from '@/renderer/trading/api/poll-limit'
import { runCommand, withSubject } from '@/renderer/trading/shared/commands/run-command'
import { playDisconnectSound } from '../disconnect-sound'
import { FirmofferStatus, endedCommandKey, isAtRest, listCommandKey } from '../status'
import type { useStrategies } from './use-strategies'

type Target = StrategyId | typeof ALL

const DRIFT_QUESTION = {
  title: '工作流内容已更新',
  message: '检测到该实盘绑定的工作流内容已发生改变。确认后将以最新的工作流内容启动实盘，是否立即启动？',
  confirmText: '立即启动',
  cancelText: '暂不启动',
}

async function areAll(target: Target, isWanted: (status: number | null) => boolean): Promise<boolean> {
  const { data = [] } = assertEnvelopeOk(await firmofferApi.getFirmofferList(getUserId(), POLL_LIMIT), '')
  const concerned = data.filter(({ id }) => target === ALL || String(id) === String(target))
  return concerned.length > 0 && concerned.every(({ status }) => isWanted(status))
}

type Needs = Pick<ReturnType<typeof useStrategies>, 'items' | 'reload' | 'subjectOf'>

/** Starts and stops live strategies, and calls `reload` afterwards. */
export function useStrategyRuns({ items, reload, subjectOf }: Needs) {
  async function start(productStrategyId: Target, confirmed: { confirmWorkflowDrift?: true } = {}): Promise<void> {
    const named = { subject: () => subjectOf(productStrategyId) }
    const response = await runCommand({
      ...named,
      key: listCommandKey('start', productStrategyId),
      isSeen: true,
      failed: '启动实盘失败!',
      codes: [0, WORKFLOW_DRIFT_CODE],
      send: () => firmofferApi.startFirmoffer({ productStrategyId, modifyUser: getUserId(), ...confirmed }),
      check: () => areAll(productStrategyId, (status) => status === FirmofferStatus.RUNNING),
    })
    void reload()
    if (!response) return
    if (codeOf(response) !== WORKFLOW_DRIFT_CODE) {
      return toast.success(withSubject(named, response.message || '启动实盘成功!'))
    }
    const question = { ...DRIFT_QUESTION, message: withSubject(named, DRIFT_QUESTION.message) }
    if (await confirmDialog(question)) await start(productStrategyId, { confirmWorkflowDrift: true })
  }

  async function stop(productStrategyId: Target): Promise<void> {
    void playDisconnectSound('firmoffer')
    const named = { subject: () => subjectOf(productStrategyId) }
    const response = await runCommand({
      ...named,
      key: listCommandKey('stop', productStrategyId),
      isRepeatable: true,
      undoes: endedCommandKey('start', productStrategyId, items.value),
      failed: '结束实盘失败!',
      send: () => firmofferApi.stopFirmoffer({ productStrategyId, modifyUser: getUserId() }),
      check: () => areAll(productStrategyId, isAtRest),
    })
    if (response) toast.success(withSubject(named, response.message || '结束实盘成功!'))
    void reload()
  }

  async function fillFactor(productStrategyId: StrategyId): Promise<void> {
    const named = { subject: () => subjectOf(productStrategyId) }
    const response = await runCommand({
      ...named,
      key: listCommandKey('fill', productStrategyId),
      failed: '回补数据任务提交失败',
      send: () => firmofferApi.fillFactorData(productStrategyId, getUserId()),
    })
    if (response) toast.success(withSubject(named, response.message || '回补数据任务提交成功'))
  }

  return { start, stop, fillFactor }
}
