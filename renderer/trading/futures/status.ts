import { listCommandKey } from '@/renderer/trading/shared/commands/list-command-key'
import { isStopUnconfirmed } from '@/renderer/trading/shared/commands/under-way'

export const FutureAccountStatus = {
  CONNECTFAILED: -1,
  STOPPED: 0,
  CONNECTED: 1,
  CONNECTING: 2,
  UNREACHABLE: 3,
} as const

export const FirmofferStatus = { RUNFAILED: -1, STOPPED: 0, RUNNING: 1, PENDINGSTART: 2 } as const

/** The other states are not at rest: a strategy whose broker is unreachable still runs. */
export const isAtRest = (status: number | null): boolean => status === 0 || status === -1

export type ListMode = 'future-account' | 'firmoffer-list'

const FAILURE = 'var(--danger)'
const RUNNING = 'var(--ok)'
const IDLE = 'var(--text-3)'

const DISPLAYS: Record<number, { account: string; firmoffer: string; color: string }> = {
  [-1]: { account: '连接失败', firmoffer: '运行失败', color: FAILURE },
  0: { account: '已停止', firmoffer: '已停止', color: IDLE },
  1: { account: '已连接', firmoffer: '运行中', color: RUNNING },
  2: { account: '连接中', firmoffer: '待启动', color: IDLE },
  3: { account: '柜台不可达', firmoffer: '柜台不可达', color: FAILURE },
}

interface Listed {
  id: string | number
  status: number | null
}

/** The strategy was to be stopped, but may still trade. */
export const isStopInDoubt = ({ id, status }: Listed): boolean =>
  status === FirmofferStatus.RUNNING && isStopUnconfirmed(listCommandKey('start', id))

/** Text and colour of a status in the two lists. The strategy detail view uses different texts. */
export function statusDisplay(item: Listed, mode: ListMode): { text: string; color: string } {
  if (mode === 'firmoffer-list' && isStopInDoubt(item)) return { text: '停止未确认', color: FAILURE }
  const display = DISPLAYS[item.status ?? Number.NaN]
  if (!display) return { text: '', color: IDLE }
  return { text: mode === 'future-account' ? display.account : display.firmoffer, color: display.color }
}
