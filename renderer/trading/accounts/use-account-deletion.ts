/*
 * Deletes an account in two steps. The dialog reads a precheck for the account it is opened with,
 * and confirmDelete sends the deletion only if that precheck allows it. Its messages serve both
 * the dialog and the command's failure.
 */
import { getUserId } from '@/renderer/shell/auth/session'
import type { RealAccount } from '@/renderer/trading/api/real-account'
import { accountOverviewApi } from '@/renderer/trading/api/account-overview-api'
import { assertEnvelopeOk, joinPrecheckMessages } from '@/renderer/trading/api/envelope'
import { runCommand } from '@/renderer/trading/shared/commands/run-command'
import { useDialogRead } from '@/renderer/trading/shared/records/use-dialog-read'
import { accountCommandKey } from './account-state'
import type { AccountsPage } from './use-accounts-page'

const FAILED = '删除检查失败'

/** Deletes an account after a precheck. */
export function useAccountDeletion(page: AccountsPage) {
  const dialog = useDialogRead(
    async ({ realAccountId }: RealAccount, signal) => {
      const response = await accountOverviewApi.getDeletePrecheck(realAccountId, { signal })
      return assertEnvelopeOk(response, FAILED).data ?? {}
    },
    FAILED,
    joinPrecheckMessages,
  )
  const { subject: asked, content: precheck } = dialog

  async function confirmDelete(): Promise<void> {
    const account = asked.value
    // Only an explicit true passes: a precheck that is still loading, failed or came without data
    // stops here.
    if (!account || precheck.value?.canDelete !== true) return
    const { realAccountId, accountName } = account
    // Tells the backend that positions were confirmed, exactly when the precheck asked for it.
    const confirmsPositions = !!precheck.value.requiresPositionConfirmation
    const outcome = await runCommand({
      key: accountCommandKey('delete', realAccountId),
      subject: { name: accountName, isShown: () => asked.value === account },
      send: () =>
        accountOverviewApi.deleteAccount(realAccountId, confirmsPositions, getUserId(), '期货账号页面用户删除'),
      done: (message) => message || '期货账号已删除',
      failed: '删除期货账号失败',
      describe: joinPrecheckMessages,
      // A missing list proves nothing, so the account counts as deleted only when a list was read
      // and lacks it.
      async check() {
        const accounts = await page.loadAccounts()
        return accounts !== undefined && !accounts.some((account) => account.realAccountId === realAccountId)
      },
      refresh: page.refresh,
    })
    // The dialog may by now ask about another account, which must stay open.
    if (outcome === 'done' && asked.value === account) dialog.close()
  }

  return { ...dialog, confirmDelete }
}
