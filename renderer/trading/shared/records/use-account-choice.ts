import { computed, ref } from 'vue'
import { accountOverviewApi } from '@/renderer/trading/api/account-overview-api'
import { useRecord } from './use-record'

/** The account selector of a page that shows one futures account. */
export function useAccountChoice(fallback: string) {
  const accounts = useRecord(accountOverviewApi.getOverview, fallback)
  const accountId = ref<number>()
  const options = computed(() =>
    (accounts.data.value ?? []).map(({ realAccountId, accountName, accountCode }) => ({
      id: realAccountId,
      name: `${accountName || '期货账号'} · ${accountCode}`,
    })),
  )

  /** Shown while there is no account to select. */
  const placeholder = computed(() => {
    if (accounts.reads.loading) return '正在加载账号…'
    return accounts.reads.failure ? '账号加载失败' : '暂无账号'
  })

  /** Selects the first account when the selected one is gone. Resolves to false when the response was stale. */
  async function load(): Promise<boolean> {
    if (!(await accounts.load())) return false
    if (!options.value.some(({ id }) => id === accountId.value)) accountId.value = options.value[0]?.id
    return true
  }

  return { accountId, options, placeholder, reads: accounts.reads, load }
}
