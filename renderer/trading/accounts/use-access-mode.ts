/*
 * Switches an account's mode in two steps. switchAccountMode stores a question with the account
 * and a guard for the login; confirm takes the question, compares it with the present state and
 * hands over to change. That sends the command and can check the outcome by reading the accounts
 * again.
 */
import { shallowRef } from 'vue'
import { loginSignal } from '@/renderer/shell/auth/login-signal'
import { getUserId } from '@/renderer/shell/auth/session'
import type { RealAccount } from '@/renderer/trading/api/real-account'
import { isModeSwitchBlocked } from './access-mode'
import { accountOverviewApi } from '@/renderer/trading/api/account-overview-api'
import { runCommand } from '@/renderer/trading/shared/commands/run-command'
import { isBusy } from '@/renderer/trading/shared/commands/under-way'
import { accountCommandKey, isDirectCli, modeLabel } from './account-state'
import type { useCliEntryGate } from './cli-entry/use-cli-entry-gate'
import type { AccountsPage } from './use-accounts-page'

type CliEntryGate = ReturnType<typeof useCliEntryGate>

/** Switches the selected account between capital units and the CLI, after confirmation. */
export function useAccessMode({ selectedAccount, ...page }: AccountsPage, gate: CliEntryGate) {
  const question = shallowRef<{ account: RealAccount; isSameLogin: () => boolean }>()

  // No selected account counts as blocked, as does a mode command still under way for it.
  function isBlocked(): boolean {
    const account = selectedAccount.value
    return !account || isModeSwitchBlocked(account, isBusy(accountCommandKey('mode of', account.realAccountId)))
  }
  // The gate is asked only on the way into the CLI; an account already there may leave without it.
  const mayEnter = (account: RealAccount) => isDirectCli(account) || gate.canUseCliEntry()

  function switchAccountMode(): void {
    const account = selectedAccount.value
    if (!account || isBlocked() || !mayEnter(account)) return
    question.value = { account, isSameLogin: gate.captureSessionGuard() }
  }

  /** Sends nothing if the login, the selection or the account's state changed while the dialog was open. */
  async function confirm(): Promise<void> {
    if (!question.value) return
    const { account, isSameLogin } = question.value
    // Cleared before anything is awaited, so a second confirmation finds no question and sends
    // nothing.
    question.value = undefined
    const present = selectedAccount.value
    // Compares id and mode, not the object: a new read of the list may replace the object though
    // the account is the same.
    const isUnchanged =
      present?.realAccountId === account.realAccountId && present.accountMode === account.accountMode && !isBlocked()
    if (isSameLogin() && isUnchanged && mayEnter(account)) await change(account, isSameLogin)
  }

  async function change(account: RealAccount, isSameLogin: () => boolean) {
    const { realAccountId, accountCode } = account
    const target = isDirectCli(account) ? 'PARTITIONED' : 'DIRECT_CLI'
    // Taken before sending, so it belongs to the login that confirmed.
    const login = loginSignal()
    await runCommand({
      key: accountCommandKey('mode of', realAccountId),
      subject: page.subjectOf(account),
      send: () => accountOverviewApi.setAccountMode(realAccountId, target, getUserId()),
      done: () => (login.aborted ? '' : `账号 ${accountCode} 已切换为${modeLabel(target === 'DIRECT_CLI')}模式`),
      failed: '切换交易接入模式失败',
      goesOn: target === 'PARTITIONED' ? 'AI 可能仍在交易。请在“账户管理”核对后再次切换' : undefined,
      // The switch counts as made only when a fresh list shows the target mode; without a list the
      // answer is no.
      async check() {
        const accounts = await page.loadAccounts()
        return !!accounts?.some((each) => each.realAccountId === realAccountId && each.accountMode === target)
      },
      refresh: async (isDone) => isDone && isSameLogin() && page.refresh(),
      report: () => login.aborted,
    })
  }

  return { question, switchAccountMode, confirm }
}
