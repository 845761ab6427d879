import { textOf, unwrapItems } from '../fields'

// Orders and trades come in several shapes, so each item has a list of field names; the first that is not blank counts.

const SHARED_ALIASES = {
  orderId: ['order_ref', 'orderId', 'order_id', 'order_sys_id', 'orderSysId'],
  symbol: ['instrument_id', 'symbol', 'contract', 'contractCode'],
  platformFlag: ['now_system_order', 'nowSystemOrder'],
}

const ORDER_ALIASES = {
  ...SHARED_ALIASES,
  side: ['side', 'direction', 'bs_flag', 'trade_type'],
  offset: ['effect', 'offset_flag', 'offset', 'open_close', 'action'],
  status: ['status', 'order_status', 'orderStatus'],
  price: ['limit_price', 'price', 'order_price'],
  orderVolume: ['quantity', 'volume_total_original', 'volume', 'total_volume', 'order_volume'],
  filledVolume: ['filled_quantity', 'volume_traded', 'traded_volume', 'filled', 'deal_volume'],
  statusDetail: ['message', 'status_msg', 'statusDetail', 'status_detail', 'status_name'],
  orderTime: ['datetime', 'insert_time', 'order_time', 'create_time', 'gmt_create'],
}

const TRADE_ALIASES = {
  ...SHARED_ALIASES,
  tradeId: ['trade_id', 'tradeId', 'trade_no', 'tradeNo'],
  side: ['business', 'side', 'bs_flag', 'trade_type'],
  // On a trade `direction` is the offset; on an order it is the side.
  offset: ['direction', 'effect', 'offset_flag', 'offset', 'open_close', 'action'],
  tradePrice: ['trade_price', 'price', 'match_price'],
  tradeVolume: ['trade_volume', 'volume', 'deal_volume'],
  tradeTime: ['trade_time', 'create_time', 'gmt_create'],
}

/** Every item is text, and "" when it is absent. */
export type StrategyOrderRow = Record<keyof typeof ORDER_ALIASES, string>
export type StrategyTradeRow = Record<keyof typeof TRADE_ALIASES, string>

/** A flag may come as a boolean. */
const itemText = (value: unknown) => textOf(typeof value === 'boolean' ? Number(value) : value)

function readRows<Item extends string>(data: unknown, aliases: Record<Item, string[]>): Record<Item, string>[] {
  const items = Object.entries<string[]>(aliases)
  return unwrapItems(data).map((row) => {
    const firstPresent = (names: string[]) => names.map((name) => itemText(row[name])).find((text) => text.trim()) ?? ''
    return Object.fromEntries(items.map(([item, names]) => [item, firstPresent(names)])) as Record<Item, string>
  })
}

export const readStrategyOrders = (data: unknown): StrategyOrderRow[] => readRows(data, ORDER_ALIASES)

export const readStrategyTrades = (data: unknown): StrategyTradeRow[] => readRows(data, TRADE_ALIASES)
