import type { ApiEnvelope } from '@/common/envelope'
import { getUserId } from '@/renderer/shell/auth/session'
import { accountOverviewApi, type HierarchyAccountBody } from '@/renderer/trading/api/account-overview-api'
import type { AccountPayload } from './use-account-form'
import { futureAccountApi } from '@/renderer/trading/api/futures-api'

/** Where an account is kept: alone, or in the account hierarchy. */
export type CreateApi = 'legacy' | 'hierarchy'

function hierarchyBody({ accountId, ...payload }: AccountPayload): HierarchyAccountBody {
  return { accountCode: accountId, modifyUser: getUserId(), ...payload }
}

export function createAccount(api: CreateApi, payload: AccountPayload): Promise<ApiEnvelope> {
  if (api === 'legacy') return futureAccountApi.createFutureAccount({ ...payload, modifyUser: getUserId() })
  return accountOverviewApi.createAccount({
    ...hierarchyBody(payload),
    accountType: 'FUTURES',
    reserveMode: 'FIXED',
    reserveCash: 0,
    reserveRatio: 0,
    minReserveCash: 0,
    status: 'ACTIVE',
  })
}

export async function updateAccount(
  api: CreateApi,
  payload: AccountPayload,
  { recordId, realAccountId }: { recordId: number | null; realAccountId?: number },
): Promise<ApiEnvelope> {
  if (api === 'legacy') {
    return futureAccountApi.alterFutureAccount({ ...payload, modifyUser: getUserId(), id: recordId })
  }
  if (!realAccountId || !(realAccountId > 0 && Number.isFinite(realAccountId))) {
    throw new Error('缺少实盘账户标识，无法保存修改')
  }
  return accountOverviewApi.updateAccount(realAccountId, hierarchyBody(payload))
}
