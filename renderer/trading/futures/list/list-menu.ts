import { FirmofferStatus, FutureAccountStatus, type ListMode } from '../status'

/** An entry of the left list: an account or a live strategy. */
export interface ListItem {
  id: string | number
  name: string
  status: number | null
  /** Accounts. */
  brokerId?: string
  /** Live strategies: the account that one trades. */
  accountName?: string
}

export interface MenuEntry {
  id: 'start' | 'stop' | 'alter' | 'delete' | 'start-all' | 'stop-all'
  text: string
}

const MENUS: Record<ListMode, MenuEntry[][]> = {
  'firmoffer-list': [
    [
      { id: 'start', text: '启动' },
      { id: 'stop', text: '结束' },
    ],
    [
      { id: 'start-all', text: '启动全部实盘' },
      { id: 'stop-all', text: '结束全部实盘' },
    ],
    [{ id: 'delete', text: '删除' }],
  ],
  'future-account': [
    [
      { id: 'start', text: '连接' },
      { id: 'stop', text: '断开' },
    ],
    [
      { id: 'alter', text: '修改' },
      { id: 'delete', text: '删除' },
    ],
    [
      { id: 'start-all', text: '一键全部连接' },
      { id: 'stop-all', text: '一键全部断开' },
    ],
  ],
}

const forAll = (entry: MenuEntry) => entry.id === 'start-all' || entry.id === 'stop-all'

/** The context menu. Opened on the empty part of the list, its single-item commands are disabled. */
export function listMenu(mode: ListMode, item: ListItem | null) {
  return MENUS[mode].map((group) =>
    group.map((entry) => ({ ...entry, danger: entry.id === 'delete', disabled: !item && !forAll(entry) })),
  )
}

/** Why a command is not allowed on this item now; undefined when it is allowed. */
export function refusal(mode: ListMode, entry: MenuEntry, item: ListItem | null): string | undefined {
  if (mode === 'firmoffer-list') {
    const running = item?.status === FirmofferStatus.RUNNING
    return running && entry.id === 'delete' ? '请先停止实盘运行，再进行删除操作!' : undefined
  }
  const connected = item?.status === FutureAccountStatus.CONNECTED || item?.status === FutureAccountStatus.CONNECTING
  if (connected && entry.id === 'alter') return '请先断开期货账号连接，再进行修改操作!'
  if (connected && entry.id === 'delete') return '请先断开期货账号连接，再进行删除操作!'
}
