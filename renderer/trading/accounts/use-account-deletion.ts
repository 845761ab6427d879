import { ref, shallowRef } from 'vue'
import { getUserId } from '@/renderer/shell/auth/session'
import { toast } from '@/renderer/ui/overlays/toast'
import type { RealAccount } from '@/renderer/trading/api/real-account'
import { accountOverviewApi, type AccountDeletePrecheck } from '@/renderer/trading/api/account-overview-api'
import { assertEnvelopeOk, joinPrecheckMessages } from '@/renderer/trading/api/envelope'
import type { AccountsPage } from './use-accounts-page'

/** Deletes an account after a precheck. Only one deletion runs at a time. */
export function useAccountDeletion(page: AccountsPage) {
  const question = shallowRef<{ account: RealAccount; precheck: AccountDeletePrecheck }>()
  const isBusy = ref(false)

  async function startDelete(account: RealAccount): Promise<void> {
    const failure = '删除检查失败'
    isBusy.value = true
    try {
      const response = await accountOverviewApi.getDeletePrecheck(account.realAccountId)
      question.value = { account, precheck: assertEnvelopeOk(response, failure).data ?? {} }
    } catch (error) {
      toast.error(joinPrecheckMessages(error, failure))
    }
    isBusy.value = false
  }

  async function confirmDelete(): Promise<void> {
    if (isBusy.value || question.value?.precheck.canDelete !== true) return
    const { account, precheck } = question.value
    const failure = '删除期货账号失败'
    isBusy.value = true
    try {
      const response = await accountOverviewApi.deleteAccount(
        account.realAccountId,
        !!precheck.requiresPositionConfirmation,
        getUserId(),
        '期货账号页面用户删除',
      )
      const { message } = assertEnvelopeOk(response, failure)
      question.value = undefined
      toast.success(message || '期货账号已删除')
      page.clearTabData()
      await page.refresh()
    } catch (error) {
      toast.error(joinPrecheckMessages(error, failure))
      // If this reload fails, the next poll retries.
      await page.loadAccounts().catch(() => undefined)
    }
    isBusy.value = false
  }

  function closeDeleteDialog(): void {
    if (!isBusy.value) question.value = undefined
  }

  return { question, isBusy, startDelete, confirmDelete, closeDeleteDialog }
}
