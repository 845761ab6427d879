import type { Direction } from '../world/records'
import type { Unit } from '../world/state'

export type DemoPosition = [symbol: string, direction: Direction, quantity: number]

export interface DemoUnit {
  name: string
  workflowId: string
  tradeMode: Unit['tradeMode']
  run: Unit['run']
  preheating?: Unit['preheating']
  capital: number
  /** Roughly what its past trades add up to. */
  profit: number
  positions: DemoPosition[]
  /** Its workflow was edited after the strategy was bound. */
  drifted?: boolean
}

export const MAIN_UNITS: DemoUnit[] = [
  {
    name: '沪铜趋势一号',
    workflowId: 'wf-2101',
    tradeMode: 'auto_approved',
    run: 'RUNNING',
    capital: 3_500_000,
    profit: 362_000,
    positions: [
      ['CU2603', 'LONG', 5],
      ['AL2603', 'LONG', 3],
      ['ZN2603', 'LONG', 2],
      ['NI2603', 'SHORT', 2],
      ['SN2603', 'LONG', 1],
    ],
  },
  {
    name: '黑色系套利',
    workflowId: 'wf-2102',
    tradeMode: 'auto_approved',
    run: 'RUNNING',
    capital: 2_300_000,
    profit: 119_000,
    positions: [
      ['HC2605', 'LONG', 120],
      ['RB2605', 'SHORT', 184],
    ],
  },
  {
    name: '股指日内动量',
    workflowId: 'wf-2103',
    tradeMode: 'signal_only',
    run: 'RUNNING',
    preheating: 'preparing',
    capital: 1_900_000,
    profit: 120_000,
    positions: [
      ['IF2603', 'LONG', 1],
      ['IM2603', 'SHORT', 1],
    ],
  },
  {
    name: '能化期限结构',
    workflowId: 'wf-2104',
    tradeMode: 'auto_approved',
    run: 'STOPPED',
    capital: 1_650_000,
    profit: -63_000,
    positions: [
      ['TA605', 'LONG', 60],
      ['TA609', 'SHORT', 60],
    ],
    drifted: true,
  },
  {
    name: '贵金属对冲',
    workflowId: 'wf-2105',
    tradeMode: 'confirm_required',
    run: 'RUNNING',
    capital: 1_000_000,
    profit: 70_000,
    positions: [
      ['AU2604', 'LONG', 1],
      ['AG2604', 'SHORT', 3],
    ],
  },
]

export const HEDGE_UNITS: DemoUnit[] = [
  {
    name: '豆菜粕价差',
    workflowId: 'wf-2106',
    tradeMode: 'auto_approved',
    run: 'RUNNING',
    capital: 2_200_000,
    profit: -54_000,
    positions: [
      ['M2605', 'LONG', 160],
      ['RM605', 'SHORT', 190],
    ],
  },
  {
    name: '油脂跨品种轮动',
    workflowId: 'wf-2107',
    tradeMode: 'auto_approved',
    run: 'RUNNING',
    capital: 1_750_000,
    profit: -15_000,
    positions: [
      ['Y2605', 'LONG', 42],
      ['P2605', 'SHORT', 40],
    ],
  },
  {
    name: '玉米淀粉套利',
    workflowId: 'wf-2106',
    tradeMode: 'signal_only',
    run: 'STOPPED',
    capital: 1_400_000,
    profit: 25_000,
    positions: [
      ['C2605', 'SHORT', 140],
      ['CS2605', 'LONG', 120],
    ],
  },
]

export const INDEX_UNITS: DemoUnit[] = [
  {
    name: '中证日内反转',
    workflowId: 'wf-2103',
    tradeMode: 'auto_approved',
    run: 'STOPPED',
    capital: 870_000,
    profit: 10_000,
    positions: [['IC2603', 'LONG', 1]],
  },
  {
    name: '上证50对冲',
    workflowId: 'wf-2103',
    tradeMode: 'signal_only',
    run: 'STOPPED',
    capital: 610_000,
    profit: 5_000,
    positions: [['IH2603', 'SHORT', 1]],
  },
]

/** Held by the account that is traded through the CLI. */
export const CLI_POSITIONS: DemoPosition[] = [
  ['CU2603', 'LONG', 2],
  ['AG2604', 'LONG', 4],
  ['RB2605', 'SHORT', 30],
  ['M2605', 'LONG', 25],
  ['IF2603', 'SHORT', 1],
]
