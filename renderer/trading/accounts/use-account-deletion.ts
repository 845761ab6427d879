import { ref, shallowRef } from 'vue'
import { getUserId } from '@/renderer/shell/auth/session'
import { toast } from '@/renderer/ui/overlays/toast'
import { assertEnvelopeOk, joinReasons } from '@/renderer/trading/api/envelope'
import { READ_LIMIT } from '@/renderer/trading/api/read-limit'
import type { RealAccount } from '@/renderer/trading/api/real-account'
import { accountOverviewApi, type AccountDeletePrecheck } from '@/renderer/trading/api/account-overview-api'
import type { AccountsPage } from './use-accounts-page'

const REASONS = ['blockers', 'warnings', 'checks']

/** Deleting an account: the backend is asked first what stands against it. One at a time for the whole page. */
export function useAccountDeletion(page: AccountsPage) {
  const question = shallowRef<{ account: RealAccount; precheck: AccountDeletePrecheck }>()
  const isBusy = ref(false)

  async function start(account: RealAccount): Promise<void> {
    const failure = '删除检查失败'
    isBusy.value = true
    try {
      const answer = await accountOverviewApi.getDeletePrecheck(account.realAccountId, READ_LIMIT)
      question.value = { account, precheck: assertEnvelopeOk(answer, failure).data ?? {} }
    } catch (error) {
      toast.error(joinReasons(error, REASONS, failure))
    }
    isBusy.value = false
  }

  async function confirm(): Promise<void> {
    if (isBusy.value || question.value?.precheck.canDelete !== true) return
    const { account, precheck } = question.value
    const failure = '删除期货账号失败'
    isBusy.value = true
    try {
      const answer = await accountOverviewApi.deleteAccount(
        account.realAccountId,
        !!precheck.requiresPositionConfirmation,
        getUserId(),
        '期货账号页面用户删除',
      )
      const { message } = assertEnvelopeOk(answer, failure)
      question.value = undefined
      toast.success(message || '期货账号已删除')
      page.clearTabData()
      await page.refresh()
    } catch (error) {
      toast.error(joinReasons(error, REASONS, failure))
      // The next poll reads them in any case.
      await page.loadAccounts().catch(() => undefined)
    }
    isBusy.value = false
  }

  function close(): void {
    if (!isBusy.value) question.value = undefined
  }

  return { question, isBusy, start, confirm, close }
}
