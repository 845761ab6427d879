/*
 * Validates the form for creating a capital unit and turns a valid form into the backend's
 * request. Checking runs at two levels: fieldProblem looks at name and capital alone, while
 * formProblem walks the whole form and returns its first failure. Both share capitalProblem, whose
 * upper limit comes from the same remainingOf that feeds allocationHint, so hint and error quote
 * the same figure. createRequest relies on formProblem having returned undefined for the same
 * form.
 */
import { numberOf } from '@/renderer/trading/api/fields'
import type { AssetUnitCreateRequest } from '@/renderer/trading/api/live-trading-api'
import type { AllocationOption } from '@/renderer/trading/api/real-account'
import { formatAmount } from '@/renderer/ui/format'
import { cutToCents } from '../formats'
import {
  firstText,
  researchBinding,
  unavailableReasonOf,
  workflowIdOf,
  type OfferedKind,
  type StrategyOption,
} from '../strategies/strategy-options'

export const CLI_NOTICE =
  '该账号已开启 CLI 交易。请先到账户管理关闭 CLI，再创建资金单元，避免 AI 辅助交易与策略运行相互影响。'
const NO_FUNDS_SNAPSHOT = '暂未获取到账号资金，请到账户管理连接柜台，待资金同步完成后重试。'

export interface WizardForm {
  account?: AllocationOption
  /** As typed. */
  name: string
  /**
   * Text, not a number: the checks read it through numberOf, and createRequest converts it only at
   * the end.
   */
  capital: string
  kind: OfferedKind
  option?: StrategyOption
  tradeMode: 'signal_only' | 'auto_approved'
  isLoading: boolean
  loadFailure: string
}

/** The backend's term for its snapshot of the broker's funds means nothing to a trader. */
export const inPlainWords = (text: string) => (text.includes('资金镜像') ? NO_FUNDS_SNAPSHOT : text)

/**
 * An empty reason falls back to the general notice, so an unavailable snapshot never yields an
 * empty message.
 */
const unavailableText = (account: AllocationOption) =>
  inPlainWords(account.allocationUnavailableReason) || NO_FUNDS_SNAPSHOT

const remainingOf = ({ remainingAllocatableCapital: remaining }: AllocationOption) =>
  remaining === undefined ? undefined : cutToCents(remaining)

export function allocationHint(account?: AllocationOption): string {
  if (!account || account.accountMode === 'DIRECT_CLI') return ''
  if (!account.allocationSnapshotAvailable) return unavailableText(account)
  const remaining = remainingOf(account)
  if (remaining === undefined) return ''
  const limit = formatAmount(remaining)
  return `可填资金为 ${limit} 元，请录入 0～${limit} 区间内的合法数值。`
}

/**
 * An unknown remainder becomes Infinity and sets no upper limit, while a remainder of 0 stays a
 * limit because ?? passes it through. With 1000 left, 1000 passes, 1001 exceeds the limit and
 * 999.5 fails the integer test.
 */
function capitalProblem({ capital: text, account }: WizardForm, needsSnapshot: boolean): string | undefined {
  const capital = numberOf(text)
  const remaining = (account && remainingOf(account)) ?? Infinity
  if (capital === undefined) return '请输入分配资金'
  if (capital < 0) return '分配资金不能小于 0'
  // Zero capital passes even without a snapshot, since it claims none of the account's funds.
  if (needsSnapshot && account && !account.allocationSnapshotAvailable && capital > 0) return unavailableText(account)
  if (capital > remaining) return `分配资金不能超过可填资金 ${formatAmount(remaining)} 元`
  return Number.isInteger(capital) ? undefined : '分配资金须为整数'
}

/** The first field that breaks its own limits; checked before the form as a whole. */
export function fieldProblem(form: WizardForm): { field: 'name' | 'capital'; text: string } | undefined {
  if (!form.name) return { field: 'name', text: '请输入资金单元名称' }
  // Passing false leaves a missing snapshot to formProblem; it is a matter of the account, not of
  // what was typed.
  const text = capitalProblem(form, false)
  return text ? { field: 'capital', text } : undefined
}

/** The first rule that the form breaks. */
export function formProblem(form: WizardForm): string | undefined {
  const { account, option, kind } = form
  // Loading and load failure come first: until the options are there, asking for an account or
  // strategy would mislead.
  if (form.isLoading) return '选项正在加载，请稍候'
  if (form.loadFailure) return form.loadFailure
  if (!account) return '请选择期货账号'
  if (account.accountMode === 'DIRECT_CLI') return CLI_NOTICE
  if (!form.name.trim()) return '请输入资金单元名称'
  if (!option) return '请选择策略'
  if (option.blockedBy) return unavailableReasonOf(option.record)
  const problem = capitalProblem(form, true)
  if (problem) return problem
  // Each kind needs its own identifier, the one its binding in createRequest is built on.
  if (kind === 'workflow') return workflowIdOf(option.record) ? undefined : '所选策略缺少工作流 ID，无法创建'
  return firstText(option.record, 'strategyVersionId') ? undefined : '所选投研对话策略缺少版本 ID，无法创建'
}

/**
 * Empty optional texts become undefined, so they count as absent rather than as blank values.
 */
const workflowBinding = ({ record, name }: StrategyOption) => ({
  strategySource: 'WORKFLOW' as const,
  workflowId: workflowIdOf(record),
  workflowName: firstText(record, 'workflowName', 'name') || undefined,
  strategyName: name,
  strategyDesc: firstText(record, 'strategyDesc', 'description', 'name') || undefined,
  workflowType: firstText(record, 'workflowType') || '工作流',
  workflowLiveTradingId: firstText(record, 'workflowLiveTradingId') || undefined,
  productId: numberOf(record.productId),
  positionMultiplier: 1,
  signalQueueEnabled: true,
  remark: '策略运行页面创建资金单元',
})

/** For a form without a problem. */
export function createRequest(form: WizardForm, modifyUser: string): AssetUnitCreateRequest {
  // The non-null assertions on account and option below hold only after formProblem has passed the
  // form.
  const { account, option, name, capital, kind, tradeMode } = form
  // One choice drives two fields: auto_approved gives REAL_TRADING with the risk acknowledged,
  // signal_only gives PAPER_TRADING without.
  const automatic = tradeMode === 'auto_approved'
  return {
    modifyUser,
    realAccountId: account!.realAccountId,
    assetUnitName: name.trim(),
    allocationMode: 'FIXED',
    allocatedCapital: Number(capital),
    tradeMode: automatic ? 'REAL_TRADING' : 'PAPER_TRADING',
    riskAcknowledged: automatic,
    dailyLossLimit: 0.03,
    marginRatioLimit: 0.6,
    ...(kind === 'dialogue' ? researchBinding(option!.record) : workflowBinding(option!)),
  }
}
