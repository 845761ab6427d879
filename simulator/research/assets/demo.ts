/*
 * Fills the demo user's library with ready-made factors and strategies, complete with past runs,
 * versions and a tuning for the first asset of each kind. Small helpers build two tables of plain
 * entries, and the lab's markets decide which table is used. `fillDemoLibraries` turns each entry
 * into an asset through the lab, then `addHistory` replays its runs and versions from oldest to
 * newest. Factors have to come before strategies, because the third strategy is bound to a version
 * of the first factor.
 */
import { DAY, HOUR } from '../market/calendar'
import { INSTRUMENTS, type MarketKind } from '../market/instruments'
import { Tuning } from '../runs/tuning'
import { draftOf, type Asset, type AssetKind } from './asset'
import { demoAssetId, partId } from './ids'
import type { Lab } from './lab'
import { factorSource, formulaSource, strategySource } from './samples'
import { declaredParameters, withParameters } from './source'

interface Demo {
  title: string
  description: string
  market: MarketKind
  code: string
  /** One run for each version. Without versions the asset has never been run. */
  versions: number
  /** Its newest run has failed. */
  fails?: boolean
}

const symbols = (market: MarketKind, from: number, count: number) =>
  INSTRUMENTS[market].slice(from, from + count).map(({ symbol }) => symbol)

const demo = (title: string, description: string, market: MarketKind, code: string, versions: number): Demo => ({
  title,
  description,
  market,
  code,
  versions,
})

/**
 * An empty `name` selects a formula instead of a Python class. The entry doesn't record this
 * choice; `fillDemoLibraries` reads it back from the start of the code.
 */
const factor = (
  title: string,
  description: string,
  market: MarketKind,
  window: number,
  name: string,
  versions: number,
) => demo(title, description, market, name ? factorSource(market, window, name) : formulaSource(window), versions)

/**
 * `plan` packs four numbers: the fast and slow windows, then where the symbols start and how many
 * to take. So [10, 40, 0, 4] means windows of 10 and 40 over the market's first four instruments.
 */
function strategy(title: string, description: string, market: MarketKind, plan: number[], versions: number): Demo {
  const [fast, slow, first, count] = plan
  return demo(title, description, market, strategySource(market, [fast, slow], symbols(market, first, count)), versions)
}

/**
 * The line goes after the end of the generated code, so it must bring its own Python indentation:
 * eight spaces for the factors, four for the strategies.
 */
const failing = (entry: Demo, line: string): Demo => ({ ...entry, code: `${entry.code}${line}\n`, fails: true })

/**
 * Position matters: it gives an entry its id and its age, and it picks which ones get a tuning or
 * a factor binding. The tests also expect the last two of each list to be the failing one and the
 * one never run.
 */
const DOMESTIC: Record<AssetKind, Demo[]> = {
  factor: [
    factor('波动调整动量', '60 日动量除以同期波动率，走势越稳得分越高。', 'stock', 60, 'SteadyMomentum', 3),
    factor('期货近远月价差因子', '用主力合约的中期走势近似期限结构的强弱。', 'future', 40, 'TermSpread', 2),
    factor('20 日动量', '过去 20 个交易日涨幅的横截面排名。', 'stock', 20, '', 2),
    factor('行业 ETF 相对强弱', '比较各行业 ETF 近一个季度的风险调整收益。', 'etf', 55, 'SectorStrength', 1),
    factor('商品时序动量', '半年涨幅居前的品种得分更高。', 'future', 120, '', 1),
    failing(
      factor('量价背离', '价格创新高而成交量萎缩时降低得分。', 'stock', 30, 'Divergence', 1),
      "        raise KeyError('vwap')",
    ),
    factor('隔夜跳空反转', '', 'stock', 5, '', 0),
  ],
  strategy: [
    strategy('宽基 ETF 趋势跟踪', '用双均线跟踪趋势，资金在宽基 ETF 之间平分。', 'etf', [10, 40, 0, 4], 3),
    strategy('股指期货日内突破', '突破短期均线区间后顺势开仓，反向信号出现时平仓。', 'future', [5, 30, 20, 3], 5),
    strategy(
      '低波红利月度轮动',
      '在沪深300 中选走势稳、波动低的股票，按绑定因子的得分每月轮动。',
      'stock',
      [20, 60, 0, 24],
      4,
    ),
    strategy('能化近远月价差', '价格偏离 60 日均值时顺势建仓。', 'future', [3, 60, 5, 3], 2),
    strategy('北向资金行业轮动', '每周持有资金净流入居前的行业龙头。', 'stock', [5, 50, 30, 8], 4),
    strategy('贵金属波动率择时', '趋势向上时持有沪金和沪银，否则反手。', 'future', [15, 60, 3, 2], 3),
    strategy('A 股 5-20 日均线差', '5 日均线高于 20 日均线时持有。', 'stock', [5, 20, 50, 12], 1),
    failing(
      strategy('股债 ETF 风险平价', '按 60 日波动率的倒数分配股债权重。', 'etf', [20, 60, 3, 2], 1),
      "    raise ZeroDivisionError('float division by zero')",
    ),
    strategy('两融情绪反转', '', 'stock', [3, 10, 70, 5], 0),
  ],
}

const OVERSEAS: Record<AssetKind, Demo[]> = {
  factor: [
    factor('波動調整動量', '60 日動量除以同期波動率，走勢越穩得分越高。', 'hk', 60, 'SteadyMomentum', 3),
    factor('美股半年動量', '過去半年漲幅的橫截面排名。', 'us', 120, '', 2),
    factor('財報後漂移', '近一個月的風險調整收益。', 'us', 20, 'EarningsDrift', 1),
    failing(
      factor('量價背離', '價格創新高而成交量萎縮時降低得分。', 'hk', 30, 'Divergence', 1),
      "        raise KeyError('vwap')",
    ),
    factor('隔夜跳空反轉', '', 'hk', 5, '', 0),
  ],
  strategy: [
    strategy('港股藍籌趨勢跟蹤', '用雙均線跟蹤趨勢，資金在藍籌股之間平分。', 'hk', [10, 40, 0, 6], 3),
    strategy('美股科技動量', '持有均線向上的科技股。', 'us', [10, 50, 0, 10], 2),
    strategy('高股息月度輪動', '按綁定因子的得分每月輪動。', 'hk', [20, 60, 10, 24], 2),
    failing(
      strategy('公用事業風險平價', '按 60 日波動率的倒數分配權重。', 'us', [20, 60, 50, 4], 1),
      "    raise ZeroDivisionError('float division by zero')",
    ),
    strategy('能源股反轉', '', 'us', [3, 10, 10, 5], 0),
  ],
}

/** The demo user's libraries. Their ids are the same at every start. */
export function fillDemoLibraries(lab: Lab, userId: number): void {
  const demos = lab.markets.includes('stock') ? DOMESTIC : OVERSEAS
  for (const kind of ['factor', 'strategy'] as const) {
    for (const [at, entry] of demos[kind].entries()) {
      const code_type = entry.code.startsWith('RANK') ? 'formula' : 'python'
      const asset = lab.createAsset(userId, kind, { ...entry, code_type }, demoAssetId(kind, at + 1))
      // The age grows with the square of the position: the first entry is 2 hours old, the second
      // 0.43 days older than that, the third 1.72 days. Sorting by `updated_at` therefore gives
      // the table's order.
      const updated = Date.now() - 2 * HOUR - at * at * 0.43 * DAY
      asset.updated_at = new Date(updated).toISOString()
      // This falls before the oldest run: with 3 versions the asset is created 8 days before its
      // last update, and its first run is 4 days before it.
      asset.created_at = new Date(updated - (entry.versions + 1) * 2 * DAY).toISOString()
      if (kind === 'strategy' && at === 2) {
        // The binding must be set before `addHistory`, whose drafts copy it and whose runs look up
        // the bound version.
        const { id, versions } = lab.findAsset(userId, demoAssetId('factor', 1))!
        asset.factor_binding = { factor_id: id, factor_version_id: versions[0].id }
      }
      addHistory(lab, asset, entry, updated)
      if (at > 0) continue
      asset.tunings.push(
        new Tuning(lab, asset, draftOf(asset), { id: partId(asset.id, 'tuning-1'), past: updated - HOUR }),
      )
    }
  }
}

function addHistory(lab: Lab, asset: Asset, { versions, fails }: Demo, updated: number): void {
  // Going from oldest to newest lets `unshift` leave the newest run first and lets `saveVersion`
  // count up from 1. With 0 versions nothing happens, and the asset has no run or base version.
  for (let age = versions - 1; age >= 0; age--) {
    const past = updated - age * 2 * DAY
    // Earlier versions looked back less far.
    const shorter = Object.entries(declaredParameters(asset.code)).map(([name, value]) => [
      name,
      Math.max(2, Math.round(value * (1 - age * 0.15))),
    ])
    // A declared value of 60 becomes 42 at age 2, 51 at age 1 and stays 60 at age 0; none drops
    // below 2.
    const draft = {
      ...draftOf(asset),
      code: withParameters(asset.code, Object.fromEntries(shorter) as Record<string, number>),
    }
    // Run ids count back from the newest, so `run-1` is the latest run however many there are,
    // while `version-1` is the oldest version.
    const run = lab.createRun(asset, draft, { id: partId(asset.id, `run-${age + 1}`), past })
    asset.runs.unshift(run)
    const name = age === versions - 1 ? '初版' : `窗口 ×${(1 - age * 0.15).toFixed(2)}`
    const version = lab.saveVersion(asset, draft, { name, description: '', run_id: fails ? undefined : run.id })
    // `saveVersion` stamps the present time, so it is replaced by one minute after the run's.
    version.created_at = new Date(past + 60_000).toISOString()
  }
}
