/*
 * Builds the commands that start and stop live strategies or submit a data task, and hands them to
 * the shared runners. Start and stop can name one strategy or `ALL`, and both judge their result
 * by reading the list again and testing each strategy concerned. The two are linked by their keys:
 * a stop names the start that it ends, and a start carries the stop that belongs to it.
 */
import { getUserId } from '@/renderer/shell/auth/session'
import { ALL, firmofferApi } from '@/renderer/trading/api/futures-api'
import type { StrategyId } from '@/renderer/trading/api/futures-records'
import { assertEnvelopeOk } from '@/renderer/trading/api/envelope'
import { POLL_LIMIT } from '@/renderer/trading/api/poll-limit'
import { listCommandKey } from '@/renderer/trading/shared/commands/list-command-key'
import { runCommand, type Command, type Outcome } from '@/renderer/trading/shared/commands/run-command'
import { runStart, tellHeldBack } from '@/renderer/trading/shared/commands/run-start'
import { isHeldBack } from '@/renderer/trading/shared/commands/under-way'
import { playDisconnectSound } from '../disconnect-sound'
import { FirmofferStatus, isAtRest } from '../status'
import type { useStrategies } from './use-strategies'

type Target = StrategyId | typeof ALL

const readList = () => firmofferApi.getFirmofferList(getUserId(), POLL_LIMIT)

/**
 * True only if at least one listed strategy is concerned and each of these has a wanted status.
 * The length is tested because `every` is true for an empty array, so a target absent from the
 * list would otherwise count as started or stopped.
 */
async function areAll(target: Target, isWanted: (status: number | null) => boolean, read = readList): Promise<boolean> {
  const { data = [] } = assertEnvelopeOk(await read(), '')
  const concerned = data.filter(({ id }) => target === ALL || String(id) === String(target))
  return concerned.length > 0 && concerned.every(({ status }) => isWanted(status))
}

const runs = (status: number | null) => status === FirmofferStatus.RUNNING

type Needs = Pick<ReturnType<typeof useStrategies>, 'items' | 'reload' | 'subjectOf'>

/** Starts and stops live strategies. */
export function useStrategyRuns({ items, reload, subjectOf }: Needs) {
  const stopOf = (productStrategyId: Target, showLoading?: false): Command => ({
    key: listCommandKey('stop', productStrategyId),
    // That of all stops the capital units' strategies, too.
    ends: productStrategyId === ALL ? 'start' : listCommandKey('start', productStrategyId),
    subject: subjectOf(productStrategyId),
    send: () => firmofferApi.stopFirmoffer({ productStrategyId, modifyUser: getUserId() }, showLoading),
    // An empty message falls back to the fixed text, as a missing one does.
    done: (message) => message || '结束实盘成功!',
    failed: '结束实盘失败!',
    goesOn: '策略可能仍在交易。请在“实盘列表”再次停止',
    check: () => areAll(productStrategyId, isAtRest),
    refresh: reload,
  })

  const startOf = (productStrategyId: Target, confirmed: { confirmWorkflowDrift?: true } = {}): Command => ({
    key: listCommandKey('start', productStrategyId),
    // What is sent by itself must not cover the page on which the user works.
    stoppedBy: stopOf(productStrategyId, false),
    parts: productStrategyId === ALL ? eachStart : undefined,
    subject: subjectOf(productStrategyId),
    send: () => firmofferApi.startFirmoffer({ productStrategyId, modifyUser: getUserId(), ...confirmed }),
    done: (message) => message || '启动实盘成功!',
    failed: '启动实盘失败!',
    // Only the running status counts here, so with `ALL` a single strategy in another status keeps
    // the check false.
    check: () => areAll(productStrategyId, runs),
    refresh: reload,
  })

  /** One read at a time serves all of them. */
  function eachStart(): Command[] {
    let reading: ReturnType<typeof readList> | undefined
    // Checks that ask while a read is in flight share its promise: five strategies checked
    // together cost one request. It is forgotten once settled, whether it succeeded or failed, so
    // that the next check gets fresh statuses.
    const read = () => (reading ??= readList().finally(() => (reading = undefined)))
    // Each part is the start of a single strategy and so has no parts of its own. Its check is
    // replaced to use the shared read.
    return items.value.map(({ id }) => ({ ...startOf(id), check: () => areAll(id, runs, read) }))
  }

  async function start(productStrategyId: Target, confirmed?: { confirmWorkflowDrift: true }): Promise<Outcome> {
    const command = startOf(productStrategyId, confirmed)
    // Nothing is sent in this case; the user is told and the caller gets 'over'.
    if (isHeldBack(command.key)) {
      tellHeldBack()
      return 'over'
    }
    // The callback starts over with the drift confirmed. It builds a new command and passes the
    // test above again, since the state may have changed in between.
    return runStart(command, () => start(productStrategyId, { confirmWorkflowDrift: true }))
  }

  async function stop(productStrategyId: Target): Promise<void> {
    // Not awaited, so the sound cannot delay the stop.
    void playDisconnectSound('firmoffer')
    await runCommand(stopOf(productStrategyId))
  }

  // Has neither a check nor a refresh: the messages speak of the task's submission, not of its
  // completion.
  async function fillFactor(productStrategyId: StrategyId): Promise<void> {
    await runCommand({
      key: listCommandKey('fill', productStrategyId),
      subject: subjectOf(productStrategyId),
      send: () => firmofferApi.fillFactorData(productStrategyId, getUserId()),
      done: (message) => message || '回补数据任务提交成功',
      failed: '回补数据任务提交失败',
    })
  }

  return { start, stop, fillFactor }
}
