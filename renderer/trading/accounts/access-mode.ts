/*
 * Decides whether an account may change between capital units and the CLI, and supplies the texts
 * that explain it. The block and the hint test the same facts separately, so a new condition has
 * to go into both.
 */
import type { RealAccount } from '@/renderer/trading/api/real-account'
import { isDirectCli } from './account-state'

/** An account with running capital units cannot switch to the CLI; switching back is always allowed. */
export function isModeSwitchBlocked(account: RealAccount | undefined, isSwitching: boolean): boolean {
  if (!account || isSwitching) return true
  // An unknown runtime state counts as running. With two running units, an account on capital
  // units is blocked and one in `DIRECT_CLI` is not.
  return !isDirectCli(account) && (!account.cliRuntimeStateKnown || account.runningAssetUnitCount > 0)
}

export function modeHint(account: RealAccount | undefined, isSwitching: boolean, isCliEntryVisible: boolean): string {
  if (!account) return '请选择账号'
  if (isSwitching) return '切换中…'
  // Has to precede the runtime checks, or an account left in CLI mode without permission would not
  // be told that it can still switch back.
  if (isDirectCli(account) && !isCliEntryVisible) return 'CLI 授权不可用，仍可关闭并切回资金单元模式'
  if (!account.cliRuntimeStateKnown) return '暂时无法确认策略运行状态，请稍后重试'
  if (account.runningAssetUnitCount > 0) {
    return '为避免 AI 辅助交易影响策略运行，请先停止该账号下正在运行的资金单元，无需删除'
  }
  return isDirectCli(account) ? 'CLI 已开启，启动策略前请先关闭' : '可开启 CLI，通过 AI 对话交易'
}

/** The texts of the confirmation dialog. */
export function modeQuestion(isLeavingCli: boolean, isCliEntryVisible: boolean) {
  if (!isLeavingCli) {
    return {
      title: '开启 CLI 交易',
      description: '开启后可通过 AI 对话交易。为避免影响策略运行，使用期间暂不能启动该账号下的资金单元。',
      note: '',
      confirmText: '开启 CLI',
    }
  }
  // Without the permission, coming back to the CLI must not be promised.
  const comeBack = isCliEntryVisible ? '资金单元全部停止后，可以再次开启 CLI。' : ''
  return {
    title: '切换为资金单元模式',
    description: '关闭后将停用 CLI，可启动该账号下的资金单元。',
    note: `${comeBack}已有交易记录会保留。`,
    confirmText: '切换模式',
  }
}
