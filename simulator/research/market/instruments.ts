import { randomFrom, round } from './random'

export type MarketKind = 'stock' | 'etf' | 'future' | 'hk' | 'us'

export interface Instrument {
  market: MarketKind
  symbol: string
  name: string
  exchange: string
  /** About where it trades today. */
  price: number
  tickSize: number
  multiplier: number
  /** Volume of an ordinary day, in shares or contracts. */
  dailyVolume: number
  /** Daily deviation of its own, beside that of its market. */
  volatility: number
  /** Futures only. */
  product?: string
  nightEnd?: string
}

export const isOverseas = (market: string): boolean => market === 'hk' || market === 'us'
const OVERSEAS_CURRENCIES: Partial<Record<MarketKind, string>> = { hk: 'HKD', us: 'USD' }
export const currencyOf = (market: MarketKind): string => OVERSEAS_CURRENCIES[market] ?? 'CNY'

const words = (text: string) => text.split(' ')

function company(market: MarketKind, symbol: string, name: string, exchange: string): Instrument {
  const random = randomFrom(symbol)
  const price = round((market === 'us' ? 40 : 15) + random() ** 2 * (market === 'us' ? 320 : 90))
  const dailyVolume = Math.round((3 + random() * 25) * 1e6)
  const volatility = 0.009 + random() * 0.008
  return { market, symbol, name, exchange, price, tickSize: 0.01, multiplier: 1, dailyVolume, volatility }
}

const PLACES = words(
  '浦原 云港 东岚 华澈 澄江 辰泽 青屿 岭川 嘉衡 长漪 南枫 海岱 星渚 瑞禾 晟原 远汀 恒峤 锦溪 泰屏 明浔 川岳',
)
const TRADES = words(
  '银行 机场 汽车 能源 精工 科技 港务 高速 证券 电力 医药 重工 通信 食品 新材 航运 地产 纺织 化工 光电 矿业',
)

const STOCKS = Array.from({ length: 126 }, (_, at) => {
  const name = PLACES[at % PLACES.length] + TRADES[(at + Math.floor(at / PLACES.length) * 4) % TRADES.length]
  return at < 84
    ? company('stock', `${600102 + at * 10}.SH`, name, 'SSE')
    : company('stock', `${String(2011 + at * 7).padStart(6, '0')}.SZ`, name, 'SZSE')
})

const FUNDS: [symbol: string, name: string, price: number][] = [
  ['510050.SH', '上证50ETF', 3.08],
  ['510300.SH', '沪深300ETF', 4.72],
  ['510500.SH', '中证500ETF', 7.41],
  ['510880.SH', '红利ETF', 3.19],
  ['511010.SH', '国债ETF', 141.2],
  ['512010.SH', '医药ETF', 0.91],
  ['512100.SH', '中证1000ETF', 3.02],
  ['512480.SH', '半导体ETF', 1.46],
  ['512660.SH', '军工ETF', 1.27],
  ['512800.SH', '银行ETF', 0.83],
  ['512880.SH', '证券ETF', 1.21],
  ['515030.SH', '新能源车ETF', 1.82],
  ['518880.SH', '黄金ETF', 9.35],
  ['588000.SH', '科创50ETF', 1.42],
  ['159915.SZ', '创业板ETF', 3.17],
  ['159928.SZ', '消费ETF', 0.86],
]

type Product = [code: string, name: string, exchange: string, price: number, tick: number, size: number, night?: string]

/** The prices are near those of the trading backend's contracts. */
const PRODUCTS: Product[] = [
  ['RB', '螺纹钢', 'SHF', 3112, 1, 10, '23:00'],
  ['CU', '沪铜', 'SHF', 101240, 10, 5, '01:00'],
  ['AL', '沪铝', 'SHF', 24185, 5, 5, '01:00'],
  ['AU', '沪金', 'SHF', 978, 0.02, 1000, '02:30'],
  ['AG', '沪银', 'SHF', 17930, 1, 15, '02:30'],
  ['RU', '橡胶', 'SHF', 15200, 5, 10, '23:00'],
  ['FU', '燃料油', 'SHF', 2860, 1, 10, '23:00'],
  ['SC', '原油', 'INE', 512, 0.1, 1000, '02:30'],
  ['I', '铁矿石', 'DCE', 782, 0.5, 100, '23:00'],
  ['M', '豆粕', 'DCE', 2783, 1, 10, '23:00'],
  ['Y', '豆油', 'DCE', 7846, 2, 10, '23:00'],
  ['P', '棕榈油', 'DCE', 8562, 2, 10, '23:00'],
  ['C', '玉米', 'DCE', 2260, 1, 10, '23:00'],
  ['PP', '聚丙烯', 'DCE', 7010, 1, 5, '23:00'],
  ['JD', '鸡蛋', 'DCE', 3420, 1, 10],
  ['FG', '玻璃', 'CZC', 1180, 1, 20, '23:00'],
  ['TA', 'PTA', 'CZC', 4912, 2, 5, '23:00'],
  ['MA', '甲醇', 'CZC', 2410, 1, 10, '23:00'],
  ['SR', '白糖', 'CZC', 5680, 1, 10, '23:00'],
  ['AP', '苹果', 'CZC', 8150, 1, 10],
  ['IF', '沪深300股指', 'CFE', 4705, 0.2, 300],
  ['IH', '上证50股指', 'CFE', 3058, 0.2, 300],
  ['IC', '中证500股指', 'CFE', 6246, 0.2, 200],
  ['IM', '中证1000股指', 'CFE', 7482, 0.2, 200],
]

const HK_PLACES = words('維灣 獅嶺 啟帆 滙川 南丫 東澳 鯉門 青嵐 昂坪 赤柱')
const HK_TRADES = words('控股 銀行 地產 科技 能源 醫藥')
const US_PLACES = words('Alder Brightwater Cobalt Dunmore Everpine Fairhollow Granite Halcyon Ironvale Juniper')
const US_TRADES = words('Systems Energy Health Financial Devices Utilities')

export const INSTRUMENTS: Record<MarketKind, Instrument[]> = {
  stock: STOCKS,
  etf: FUNDS.map(([symbol, name, price]) => ({
    ...company('etf', symbol, name, symbol.endsWith('SH') ? 'SSE' : 'SZSE'),
    price,
    tickSize: 0.001,
    dailyVolume: Math.round(1.2e9 / price),
    volatility: 0.006,
  })),
  future: PRODUCTS.map(([product, name, exchange, price, tickSize, multiplier, nightEnd]) => ({
    ...company('future', `${product}_DOMINANT.${exchange}`, `${name}主力`, exchange),
    product,
    price,
    tickSize,
    multiplier,
    nightEnd,
    dailyVolume: Math.round(2e10 / (price * multiplier)) + 60_000,
    volatility: 0.009,
  })),
  hk: Array.from({ length: 60 }, (_, at) => {
    const name = HK_PLACES[at % 10] + HK_TRADES[(at + Math.floor(at / 10) * 3) % 6]
    const suffix = at >= 20 ? words('國際 集團')[Math.floor(at / 20) - 1] : ''
    return company('hk', `${String(112 + at * 37).padStart(4, '0')}.HK`, name + suffix, 'HKEX')
  }),
  us: Array.from({ length: 60 }, (_, at) => {
    const [place, trade] = [US_PLACES[at % 10], US_TRADES[Math.floor(at / 10)]]
    const symbol = `${place.slice(0, 3)}${trade[0]}.NB`.toUpperCase()
    return company('us', symbol, `${place} ${trade}`, at % 3 ? 'NASDAQ' : 'NYSE')
  }),
}

const BY_SYMBOL = new Map(
  Object.values(INSTRUMENTS)
    .flat()
    .map((instrument) => [instrument.symbol, instrument]),
)

export const findInstrument = (symbol: string | undefined): Instrument | undefined =>
  BY_SYMBOL.get(symbol?.trim().toUpperCase() ?? '')

/** A benchmark: it has a history like any instrument, but no list shows it. */
export const indexOf = (market: MarketKind, symbol: string): Instrument => ({
  ...company(market, `${market}:${symbol}`, symbol, ''),
  price: 4000,
  volatility: 0.002,
})

export const toTick = ({ tickSize }: Instrument, price: number): number =>
  round(Math.max(1, Math.round(price / tickSize)) * tickSize, 3)

/** The contract that is traded most: the one delivered four months on. */
export function contractOf({ product }: Instrument, day: string): string {
  const delivery = new Date(Date.UTC(Number(day.slice(0, 4)), Number(day.slice(5, 7)) + 3))
  return `${product}${delivery.toISOString().slice(2, 7).replace('-', '')}`
}
