import { httpDelete, httpGet, httpPost, httpPut, isHttpRequestError, type RequestOptions } from '@/renderer/shell/http'
import type { AccountMode } from './real-account'

const REAL_ACCOUNTS = '/api/v1/accountHierarchy/realAccounts'
const ACTIVE = { status: 'ACTIVE' }

/** What the account form knows of an account. */
export interface HierarchyAccountBody {
  accountCode: string
  accountName: string
  modifyUser: string
  password: string
  productInfo: string
  brokerCode?: string
  serverId?: number
  brokerId: string
  tradeServerUrl: string
  marketServerUrl: string
  companyName: string
  authCode?: string
}

export interface NewHierarchyAccountBody extends HierarchyAccountBody {
  accountType: 'FUTURES'
  reserveMode: 'FIXED'
  reserveCash: number
  reserveRatio: number
  minReserveCash: number
  status: 'ACTIVE'
}

export interface AccountDeletePrecheck {
  canDelete?: boolean
  /** The account holds positions: the deletion has to say that this is known. */
  requiresPositionConfirmation?: boolean
  blockers?: { message?: string }[]
  warnings?: { message?: string }[]
  checks?: { message?: string }[]
}

/** The local backend's account hierarchy. Success is code 0, which the callers judge. */
export const accountOverviewApi = {
  /** Accounts with the capital that new capital units can still get. */
  async getAllocationOptions(options?: RequestOptions) {
    try {
      return await httpGet(`${REAL_ACCOUNTS}/allocationOptions`, ACTIVE, options)
    } catch (error) {
      if (!isUnknownPath(error)) throw error
      return accountOverviewApi.getOverview(options)
    }
  },

  getOverview: (options?: RequestOptions) => httpGet(`${REAL_ACCOUNTS}/overview`, ACTIVE, options),

  createAccount: (body: NewHierarchyAccountBody) => httpPost(REAL_ACCOUNTS, body),

  updateAccount: (realAccountId: number, body: HierarchyAccountBody) =>
    httpPut(`${REAL_ACCOUNTS}/${realAccountId}`, body, { showLoading: '保存中…' }),

  setAccountMode: (realAccountId: number, accountMode: AccountMode, modifyUser: string) =>
    httpPut(`${REAL_ACCOUNTS}/${realAccountId}`, { accountMode, modifyUser }, { showLoading: '切换交易接入模式中…' }),

  /** Answers whether the attempt was accepted; the overview tells how it goes on. */
  connect: (realAccountId: number) =>
    httpPost<{ accepted?: boolean; connectionError?: string | null }>(
      `${REAL_ACCOUNTS}/${realAccountId}/connect`,
      undefined,
      { params: { timeoutSeconds: 30 } },
    ),

  disconnect: (realAccountId: number) => httpPost(`${REAL_ACCOUNTS}/${realAccountId}/disconnect`),

  sync: (realAccountId: number) =>
    httpPost(`${REAL_ACCOUNTS}/${realAccountId}/sync`, undefined, { params: { waitSeconds: 10 } }),

  getDeletePrecheck: (realAccountId: number, options?: RequestOptions) =>
    httpGet<AccountDeletePrecheck>(`${REAL_ACCOUNTS}/${realAccountId}/deletePrecheck`, undefined, options),

  deleteAccount(realAccountId: number, confirmPositionWarning: boolean, operator: string, reason = '用户删除') {
    const query = new URLSearchParams({ confirmPositionWarning: String(confirmPositionWarning), operator, reason })
    return httpDelete(`${REAL_ACCOUNTS}/${realAccountId}?${query}`)
  },

  setSharedCoordination: (realAccountId: number, enabled: boolean, modifyUser: string) =>
    httpPut(
      `${REAL_ACCOUNTS}/${realAccountId}/sharedCoordination`,
      { enabled, modifyUser },
      { showLoading: '切换共享协调中…' },
    ),

  getAccountLogs: (accountId: string, options?: RequestOptions) =>
    httpGet('/api/v1/accounts/getAccountLogs', { accountId, page: 1, pageSize: 50 }, options),
}

/** Backends without the allocation read refuse its path, or take its last part for an account's id. */
function isUnknownPath(error: unknown): boolean {
  const answer = isHttpRequestError(error) ? error.response : undefined
  if (!answer) return false
  if (answer.status === 404 || answer.status === 405) return true
  const { data } = (answer.data ?? {}) as { data?: { errors?: { field?: string; type?: string }[] } }
  const errors = data?.errors
  return (
    answer.status === 422 &&
    Array.isArray(errors) &&
    errors.length === 1 &&
    errors[0].field === 'path.real_account_id' &&
    errors[0].type === 'int_parsing'
  )
}
