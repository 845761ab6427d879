/*
 * Turns an account into the labelled texts of its card. The labels are also the keys of the help
 * texts, of which CLI accounts have a set of their own; its type is taken from the first set, so a
 * label missing from it fails to compile.
 */
import { formatMoney, formatSignedMoney, withProfitTone } from '@/renderer/ui/format'
import type { RealAccount } from '@/renderer/trading/api/real-account'
import { isDirectCli } from '../account-state'

export interface CardFigure {
  label: string
  text: string
  tone?: 'rise' | 'fall'
  help: string
}

const HELP = {
  动态权益: '来自柜台 CTP 实时快照：静态权益 + 全部持仓浮动盈亏，真实账号的总权益。',
  可用资金:
    '尚未分配给资产单元的可用资金 = 柜台可用资金 − 已分配资产单元的实时权益合计。柜台可用资金已扣除保证金及冻结资金，不再重复扣减。',
  累计盈亏:
    '账户累计盈亏为各交易日盈亏之和。单日盈亏 = 当日动态权益 - 上一交易日结算后的账户权益 - 当日入金 + 当日出金。真实账号口径（含全部资金单元）。',
  保证金占用: '来自柜台 CTP 实时快照：当前占用的保证金总额。',
}
const CLI_HELP: typeof HELP = {
  动态权益: '来自最近一次柜台资金同步。柜台断开后显示最后留存的数据。',
  可用资金: '柜台返回的可用资金，已扣除保证金和冻结资金。',
  累计盈亏: '本地留存的账号交易日资金快照所计算的盈亏合计，已扣除出入金影响；未留存的交易日不包含在内。',
  保证金占用: '最近一次柜台资金同步时，该账号全部持仓占用的保证金。',
}

/** The four figures of an account card. A CLI account shows none until its funds have been synced. */
export function cardFigures(account: RealAccount): CardFigure[] {
  const isCli = isDirectCli(account)
  // An empty object leaves the values undefined, so the card keeps its labels and help texts
  // without amounts.
  const known: Partial<RealAccount> = isCli && !account.hasBrokerSnapshot ? {} : account
  const help = isCli ? CLI_HELP : HELP
  // The profit figure calls this without a value, for its label and help, and then lays its own
  // signed text and tone over the result.
  const money = (label: keyof typeof HELP, value?: number) => ({ label, text: formatMoney(value), help: help[label] })
  return [
    money('动态权益', known.dynamicEquity),
    money('可用资金', known.availableCash),
    {
      ...money('累计盈亏'),
      ...withProfitTone(formatSignedMoney(known.cumulativeProfit)),
    },
    money('保证金占用', known.occupiedMargin),
  ]
}
