/*
 * Gives accounts and strategies a log from before the first start. It walks the accounts and units
 * in the state, so both must be there before the call.
 */
import type { LogEntry, LogLevel, WorldState } from './state'
import { timeText } from './time'

type Line = [message: string, level: LogLevel]

const ACCOUNT_LINES: Line[] = [
  ['资金和持仓已同步', 1],
  ['行情前置心跳正常', 3],
  ['结算单已确认', 1],
  ['交易前置响应变慢，已用时 1.8 秒', 2],
  ['查询频率超过柜台限制，稍后重试', 4],
]

const STRATEGY_LINES: Line[] = [
  ['本轮计算完成，目标持仓不变', 1],
  ['行情数据已就绪', 1],
  ['本轮计算完成，用时 73 毫秒', 3],
  ['成交量低于近期均值，信号权重下调', 2],
  ['委托未在 5 秒内成交，已撤单重报', 2],
  ['信号计算超时，已跳过本轮', 4],
]

/** What the accounts and strategies wrote in the hours before the first start, oldest first. */
export function formerLogs(state: WorldState, now: number): void {
  const write = (subject: LogEntry['subject'], lines: Line[], count: number) => {
    // Entries lie 95 seconds apart, so 46 of them reach back about 73 minutes. The step of 7 runs
    // through all the texts before repeating: age 46 gives 322 % 5 = 2, the third account line.
    for (let age = count; age > 0; age--) {
      const [message, level] = lines[(age * 7) % lines.length]
      state.logs.push({ id: ++state.lastId, subject, time: timeText(now - age * 95_000), level, message })
    }
  }
  for (const { id } of state.accounts) write(`account:${id}`, ACCOUNT_LINES, 46)
  for (const { strategyId } of state.units) write(`strategy:${strategyId}`, STRATEGY_LINES, 70)
}
