import { httpPost, httpPut } from '@/renderer/shell/http'

const REAL_ACCOUNTS = '/api/v1/accountHierarchy/realAccounts'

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

/** The local backend's account hierarchy. Success is code 0, which the callers judge. */
export const accountOverviewApi = {
  createAccount: (body: NewHierarchyAccountBody) => httpPost(REAL_ACCOUNTS, body),

  updateAccount: (realAccountId: number, body: HierarchyAccountBody) =>
    httpPut(`${REAL_ACCOUNTS}/${realAccountId}`, body, { showLoading: '保存中…' }),
}
