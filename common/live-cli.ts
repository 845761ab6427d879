/** The live CLI bridge: reads and reconciliations of an account that is traded through the CLI. */
export interface LiveCliQuery {
  /**
   * A query and a reconciliation request name the account by its number alone, whereas the replies
   * pair that number with its code in `LiveCliAccount`.
   */
  realAccountId: number
  kind: 'positions' | 'trades' | 'orders'
  count?: number
  lastId?: string
  tradeDate?: string
  status?: 'ALL' | 'OPEN' | 'FILLED' | 'CANCELLED' | 'REJECTED' | 'UNKNOWN'
}

export interface LiveCliAccount {
  realAccountId: number
  accountCode: string
}

/** The backend's response, passed on unchanged. */
export interface LiveCliPage {
  account: LiveCliAccount
  /**
   * The items are untyped for all three kinds, so a reader has to check each field before using
   * it.
   */
  items: Record<string, unknown>[]
  available?: boolean
  snapshot_at_utc?: string | null
  snapshot_status?: string | null
  meta?: { hasMore?: boolean; nextLastId?: string | null }
}

/**
 * Checking `action` narrows the union: only after `resolve` does the compiler allow access to the
 * order fields.
 */
export type LiveCliReconcileRequest =
  | { realAccountId: number; action: 'list' }
  | {
      realAccountId: number
      action: 'resolve'
      cliOrderId: string
      finalStatus: 'CANCELLED' | 'FILLED' | 'REJECTED'
      filledQuantity: number
      evidence: string
      revision: string
      clientRequestId: string
      /**
       * The literal type refuses a plain boolean, so the caller must have settled on true before
       * it can build the request.
       */
      confirmed: true
    }

export interface LiveCliUnverifiedOrder {
  cli_order_id: string
  contract_code: string
  trading_day: string
  quantity: number
  filled_quantity: number
  can_reconcile: boolean
  blocked_reason?: string | null
  revision: string
}

export interface LiveCliReconciliationList {
  account: LiveCliAccount
  items: LiveCliUnverifiedOrder[]
  unknown_operation_count: number
  historical_unknown_operation_count: number
  total_unknown_operation_count: number
}
