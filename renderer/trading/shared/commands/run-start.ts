import { toast } from '@/renderer/ui/overlays/toast'
import { allDialogsClosed } from '@/renderer/ui/overlays/use-open-dialog'
import { WORKFLOW_DRIFT_CODE } from '@/renderer/trading/api/futures-api'
import { isStopWanted } from './intents'
import { runCommand, type Command, type Outcome } from './run-command'

/** For a start that would overtake a change of its strategy. */
export const tellHeldBack = () => toast.info('实盘修改正在保存，请在保存后启动')

const DRIFT_QUESTION = {
  title: '工作流内容已更新',
  message: '检测到该实盘绑定的工作流内容已发生改变。确认后将以最新的工作流内容启动实盘，是否立即启动？',
  confirmText: '立即启动',
  cancelText: '暂不启动',
  late: true,
}

/** Starts a strategy. If its workflow was edited since, the user decides: `startAnyway` then sends it again. */
export async function runStart(command: Command, startAnyway: () => Promise<Outcome>): Promise<Outcome> {
  let hasDrifted = false
  const outcome = await runCommand({
    ...command,
    report: (_reason, code) => (hasDrifted = code === WORKFLOW_DRIFT_CODE),
  })
  if (!hasDrifted) return outcome
  await allDialogsClosed()
  // The dialog that was open may have been that of the emergency stop.
  if (isStopWanted(command.key)) return 'over'
  const { confirmDialog } = await import('@/renderer/ui/overlays/confirm')
  // By the time it is asked, another strategy may be on the screen.
  const message = [command.subject?.name, DRIFT_QUESTION.message].filter(Boolean).join('：')
  return (await confirmDialog({ ...DRIFT_QUESTION, message })) ? startAnyway() : 'over'
}
