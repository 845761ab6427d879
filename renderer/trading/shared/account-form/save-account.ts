/*
 * Sends a new or changed account to one of two APIs, and can look up afterwards whether a creation
 * went through. Creating and updating add the session's user and hand back the envelope
 * unexamined, so the caller has to check its code. The lookup examines the envelope itself.
 */
import type { ApiEnvelope } from '@/common/envelope'
import { getUserId } from '@/renderer/shell/auth/session'
import { accountOverviewApi, type HierarchyAccountBody } from '@/renderer/trading/api/account-overview-api'
import { assertEnvelopeOk } from '@/renderer/trading/api/envelope'
import type { FutureAccountPayload } from '@/renderer/trading/api/futures-records'
import { futureAccountApi } from '@/renderer/trading/api/futures-api'
import { POLL_LIMIT } from '@/renderer/trading/api/poll-limit'

/** Which API stores the account. */
export type CreateApi = 'legacy' | 'hierarchy'

/**
 * The account number is taken out of the payload so that it goes out under accountCode alone.
 */
function hierarchyBody({ accountId, ...payload }: FutureAccountPayload): HierarchyAccountBody {
  return { accountCode: accountId, modifyUser: getUserId(), ...payload }
}

export function submitCreate(api: CreateApi, payload: FutureAccountPayload): Promise<ApiEnvelope> {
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

/**
 * Each API finds the account by its own ID: legacy takes recordId, even when null, and hierarchy
 * takes realAccountId.
 */
export async function submitUpdate(
  api: CreateApi,
  payload: FutureAccountPayload,
  { recordId, realAccountId }: { recordId: number | null; realAccountId?: number },
): Promise<ApiEnvelope> {
  if (api === 'legacy') {
    return futureAccountApi.alterFutureAccount({ ...payload, modifyUser: getUserId(), id: recordId })
  }
  // Undefined, 0, negative numbers, NaN and Infinity all end here, before any request. As the
  // function is async, the caller gets a rejected promise.
  if (!realAccountId || !(realAccountId > 0 && Number.isFinite(realAccountId))) {
    throw new Error('缺少实盘账户标识，无法保存修改')
  }
  return accountOverviewApi.updateAccount(realAccountId, hierarchyBody(payload))
}

/** Whether the account is stored by now, for a creation without a response. */
export async function isListed(api: CreateApi, { accountId, accountName }: FutureAccountPayload): Promise<boolean> {
  // Number and name must both match, so an account with the same number under another name does
  // not count as this one. An envelope without data counts as an empty list.
  if (api === 'legacy') {
    const { data = [] } = assertEnvelopeOk(await futureAccountApi.getFutureAccountList(getUserId(), POLL_LIMIT), '')
    return data.some((account) => account.accountId === accountId && account.accountName === accountName)
  }
  const { data = [] } = assertEnvelopeOk(await accountOverviewApi.getOverview(POLL_LIMIT), '')
  return data.some((account) => account.accountCode === accountId && account.accountName === accountName)
}
