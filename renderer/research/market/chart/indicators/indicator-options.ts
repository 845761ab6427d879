export const MAIN_INDICATOR_OPTIONS = ['AVP', 'BOLL', 'BBI', 'EMA', 'MA', 'SMA', 'SAR']

export const SUB_INDICATOR_OPTIONS = [
  'AO',
  'BIAS',
  'BRAR',
  'CCI',
  'CR',
  'DMA',
  'DMI',
  'EMV',
  'MACD',
  'MTM',
  'OBV',
  'PVT',
  'PSY',
  'ROC',
  'RSI',
  'KDJ',
  'TRIX',
  'VOL',
  'VR',
  'WR',
]

/** SMA has no entry: it keeps the library's own parameters. */
export const DEFAULT_INDICATOR_PARAMS: Readonly<Record<string, number[]>> = {
  AVP: [],
  AO: [5, 34],
  BIAS: [6, 12, 24],
  BOLL: [20, 2],
  BRAR: [26],
  BBI: [3, 6, 12, 24],
  CCI: [20],
  CR: [26, 10, 20, 40, 60],
  DMA: [10, 50, 10],
  DMI: [14, 6],
  EMV: [14, 9],
  EMA: [6, 12, 20],
  MA: [5, 10, 20],
  MTM: [12, 6],
  OBV: [30],
  PVT: [],
  PSY: [12, 6],
  ROC: [12, 6],
  RSI: [6, 12, 24],
  KDJ: [9, 3, 3],
  SAR: [2, 2, 20],
  TRIX: [12, 9],
  VOL: [5, 10, 20],
  VR: [26, 6],
  WR: [6, 10, 14],
  MACD: [12, 26, 9],
}

export const MAX_INDICATOR_PARAM = 10_000

/** Undefined for a text that must be rejected. */
export function parseIndicatorParam(text: string): number | undefined {
  const value = Number(text)
  return value > 0 && value <= MAX_INDICATOR_PARAM ? value : undefined
}

/** Most parameters count bars. The library uses them as indexes, and a fraction would leave the indicator blank. */
export const wholeBarCounts = (name: string, params: number[]): number[] =>
  params.map((value, index) =>
    name === 'SAR' || (name === 'BOLL' && index === 1) ? value : Math.max(1, Math.floor(value)),
  )
