/*
 * Sends the requests for listing, editing, connecting and deleting accounts, plus one for account
 * logs. Reads pass their response through `readData` with a function that shapes the payload,
 * while writes return what the HTTP helper gives. The allocation read has a second route: if the
 * backend doesn't know its path, it asks the overview, and one reader handles both answers.
 */
import { httpDelete, httpGet, httpPost, httpPut, isHttpRequestError, type RequestOptions } from '@/renderer/shell/http'
import { readData } from './envelope'
import { recordOf, withLists } from './fields'
import { readAccountLog } from './futures-readers'
import { readAllocationOptions, readRealAccounts, type AccountMode } from './real-account'

const REAL_ACCOUNTS = '/api/v1/accountHierarchy/realAccounts'
/**
 * Both account lists, the overview and the allocation options, send this filter, so the fallback
 * asks for the same status.
 */
const ACTIVE = { status: 'ACTIVE' }

/** The account form's values as the hierarchy API takes them. */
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

/**
 * Creation adds the reserve terms and the fixed type, mode and status; `updateAccount` sends only
 * the base fields.
 */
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
  /** The account holds positions, and the delete request must acknowledge that. */
  requiresPositionConfirmation?: boolean
  blockers?: { message?: string }[]
  warnings?: { message?: string }[]
  checks?: { message?: string }[]
}

/**
 * The raw response, shared by `getOverview` and the allocation fallback, which apply different
 * readers.
 */
const requestOverview = (options?: RequestOptions) => httpGet(`${REAL_ACCOUNTS}/overview`, ACTIVE, options)

/** The local backend's account hierarchy. Callers check for success code 0. */
export const accountOverviewApi = {
  /** Accounts with the capital still available for new capital units. */
  getAllocationOptions(options?: RequestOptions) {
    const request = httpGet(`${REAL_ACCOUNTS}/allocationOptions`, ACTIVE, options).catch((error: unknown) => {
      // Only an unknown path leads to the overview. A 500 or a lost connection is thrown on, so a
      // real failure isn't hidden behind a second request.
      if (!isUnknownPath(error)) throw error
      return requestOverview(options)
    })
    return readData(request, readAllocationOptions)
  },

  getOverview: (options?: RequestOptions) => readData(requestOverview(options), readRealAccounts),

  createAccount: (body: NewHierarchyAccountBody) => httpPost(REAL_ACCOUNTS, body),

  /** No loading overlay: it would cover the form's "取消" while the request hangs. */
  updateAccount: (realAccountId: number, body: HierarchyAccountBody) =>
    httpPut(`${REAL_ACCOUNTS}/${realAccountId}`, body),

  // Same URL and method as `updateAccount`, but the body holds only the mode and the user.
  setAccountMode: (realAccountId: number, accountMode: AccountMode, modifyUser: string) =>
    httpPut(`${REAL_ACCOUNTS}/${realAccountId}`, { accountMode, modifyUser }, { showLoading: '切换交易接入模式中…' }),

  /** Returns whether the attempt was accepted; poll the overview for its result. */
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
    readData(httpGet(`${REAL_ACCOUNTS}/${realAccountId}/deletePrecheck`, undefined, options), (data) =>
      withLists<AccountDeletePrecheck>(data, 'blockers', 'warnings', 'checks'),
    ),

  deleteAccount(realAccountId: number, confirmPositionWarning: boolean, operator: string, reason = '用户删除') {
    // `URLSearchParams` escapes the free text, so an '&' in the reason can't split the query. With
    // false, '0' and 'a b' the query is `confirmPositionWarning=false&operator=0&reason=a+b`.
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
    readData(httpGet('/api/v1/accounts/getAccountLogs', { accountId, page: 1, pageSize: 50 }, options), readAccountLog),
}

/** Older backends reject the allocation path, or parse its last segment as an account id. */
function isUnknownPath(error: unknown): boolean {
  const response = isHttpRequestError(error) ? error.response : undefined
  // No response, as after a dropped connection, says nothing about the path.
  if (!response) return false
  if (response.status === 404 || response.status === 405) return true
  // The error list sits two `data` levels down in the response. A 422 must hold exactly one error,
  // the failed integer parsing of the id segment; two errors, or another type, mean a refusal for
  // some other reason.
  const { errors } = recordOf(recordOf(response.data).data)
  return (
    response.status === 422 &&
    Array.isArray(errors) &&
    errors.length === 1 &&
    recordOf(errors[0]).field === 'path.real_account_id' &&
    recordOf(errors[0]).type === 'int_parsing'
  )
}
