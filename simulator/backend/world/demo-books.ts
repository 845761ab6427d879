import type { Position, Unit } from './state'

/** Contract, direction, lots and floating profit of a position on the demo's first day. */
export type DemoPosition = [symbol: string, direction: Position['direction'], quantity: number, profit: number]

export interface DemoUnit {
  name: string
  workflowId: string
  tradeMode: Unit['tradeMode']
  run: Unit['run']
  preheating?: Unit['preheating']
  allocatedCapital: number
  equity: number
  margin: number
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
    allocatedCapital: 3_500_000,
    equity: 3_862_410.35,
    margin: 1_204_800,
    positions: [
      ['CU2603', 'LONG', 6, 18_240],
      ['AL2603', 'LONG', 3, 6820],
      ['ZN2603', 'LONG', 2, 4150],
      ['NI2603', 'SHORT', 2, 2360],
      ['SN2603', 'LONG', 1, -3110],
    ],
  },
  {
    name: '黑色系套利',
    workflowId: 'wf-2102',
    tradeMode: 'auto_approved',
    run: 'RUNNING',
    allocatedCapital: 2_300_000,
    equity: 2_418_906.8,
    margin: 846_200,
    positions: [
      ['HC2605', 'LONG', 120, 9600],
      ['RB2605', 'SHORT', 184, -21_980],
    ],
  },
  {
    name: '股指日内动量',
    workflowId: 'wf-2103',
    tradeMode: 'signal_only',
    run: 'RUNNING',
    preheating: 'preparing',
    allocatedCapital: 1_900_000,
    equity: 2_105_322.14,
    margin: 512_640,
    positions: [
      ['IF2603', 'LONG', 1, 12_360],
      ['IM2603', 'SHORT', 1, -5440],
    ],
  },
  {
    name: '能化期限结构',
    workflowId: 'wf-2104',
    tradeMode: 'auto_approved',
    run: 'STOPPED',
    allocatedCapital: 1_650_000,
    equity: 1_586_740.62,
    margin: 438_900,
    positions: [
      ['TA605', 'LONG', 60, 0],
      ['TA609', 'SHORT', 60, 0],
    ],
    drifted: true,
  },
  {
    name: '贵金属对冲',
    workflowId: 'wf-2105',
    tradeMode: 'confirm_required',
    run: 'RUNNING',
    allocatedCapital: 800_000,
    equity: 968_425.4,
    margin: 318_000,
    positions: [
      ['AU2604', 'LONG', 1, 22_400],
      ['AG2604', 'SHORT', 3, -6560],
    ],
  },
]

export const HEDGE_UNITS: DemoUnit[] = [
  {
    name: '豆菜粕价差',
    workflowId: 'wf-2106',
    tradeMode: 'auto_approved',
    run: 'RUNNING',
    allocatedCapital: 2_200_000,
    equity: 2_146_380.25,
    margin: 812_600,
    positions: [
      ['M2605', 'LONG', 160, -14_200],
      ['RM605', 'SHORT', 190, 5740],
    ],
  },
  {
    name: '油脂跨品种轮动',
    workflowId: 'wf-2107',
    tradeMode: 'auto_approved',
    run: 'RUNNING',
    allocatedCapital: 1_750_000,
    equity: 1_734_918.6,
    margin: 640_500,
    positions: [
      ['Y2605', 'LONG', 42, -8920],
      ['P2605', 'SHORT', 40, 5800],
    ],
  },
  {
    name: '玉米淀粉套利',
    workflowId: 'wf-2106',
    tradeMode: 'signal_only',
    run: 'STOPPED',
    allocatedCapital: 1_400_000,
    equity: 1_425_310.5,
    margin: 533_300,
    positions: [
      ['C2605', 'SHORT', 140, 7260],
      ['CS2605', 'LONG', 120, -2000],
    ],
  },
]

export const INDEX_UNITS: DemoUnit[] = [
  {
    name: '中证日内反转',
    workflowId: 'wf-2103',
    tradeMode: 'auto_approved',
    run: 'STOPPED',
    allocatedCapital: 870_000,
    equity: 880_400,
    margin: 468_000,
    positions: [['IC2603', 'LONG', 1, 2400]],
  },
  {
    name: '上证50对冲',
    workflowId: 'wf-2103',
    tradeMode: 'signal_only',
    run: 'STOPPED',
    allocatedCapital: 610_000,
    equity: 614_900,
    margin: 396_000,
    positions: [['IH2603', 'SHORT', 1, -1100]],
  },
]

/** Held by the account that is traded through the CLI. */
export const CLI_POSITIONS: DemoPosition[] = [
  ['CU2603', 'LONG', 2, 5260],
  ['AG2604', 'LONG', 4, -2340],
  ['RB2605', 'SHORT', 30, 3900],
  ['M2605', 'LONG', 25, 1750],
  ['IF2603', 'SHORT', 1, -4620],
]
