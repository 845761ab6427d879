import { shallowRef } from 'vue'
import { getUserId } from '@/renderer/shell/auth/session'
import { toast } from '@/renderer/ui/overlays/toast'
import { useLatest } from '@/renderer/utils/use-latest'
import type { RealAccount } from '@/renderer/trading/api/real-account'
import { accountOverviewApi, type AccountDeletePrecheck } from '@/renderer/trading/api/account-overview-api'
import { assertEnvelopeOk, joinPrecheckMessages } from '@/renderer/trading/api/envelope'
import { runCommand } from '@/renderer/trading/shared/commands/run-command'
import { accountCommandKey } from './account-state'
import type { AccountsPage } from './use-accounts-page'

/** Deletes an account after a precheck. */
export function useAccountDeletion(page: AccountsPage) {
  const question = shallowRef<{ account: RealAccount; precheck: AccountDeletePrecheck }>()
  const prechecks = useLatest()

  async function startDelete(account: RealAccount): Promise<void> {
    const failure = '删除检查失败'
    try {
      const response = await prechecks(async (signal) =>
        assertEnvelopeOk(await accountOverviewApi.getDeletePrecheck(account.realAccountId, { signal }), failure),
      )
      if (response) question.value = { account, precheck: response.data ?? {} }
    } catch (error) {
      toast.error(joinPrecheckMessages(error, failure))
    }
  }

  async function confirmDelete(): Promise<void> {
    const asked = question.value
    if (asked?.precheck.canDelete !== true) return
    const { realAccountId, accountName } = asked.account
    const confirmsPositions = !!asked.precheck.requiresPositionConfirmation
    const outcome = await runCommand({
      key: accountCommandKey('delete', realAccountId),
      subject: { name: accountName, isShown: () => question.value === asked },
      send: () =>
        accountOverviewApi.deleteAccount(realAccountId, confirmsPositions, getUserId(), '期货账号页面用户删除'),
      done: (message) => message || '期货账号已删除',
      failed: '删除期货账号失败',
      describe: joinPrecheckMessages,
      async check() {
        const accounts = await page.loadAccounts()
        return accounts !== undefined && !accounts.some((account) => account.realAccountId === realAccountId)
      },
      refresh: page.refresh,
    })
    if (outcome === 'done' && question.value === asked) question.value = undefined
  }

  return { question, startDelete, confirmDelete, closeDeleteDialog: () => (question.value = undefined) }
}
