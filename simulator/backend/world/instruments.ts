/**
 * Holds the fixed table of tradable contracts and answers lookups by symbol. The hand-written main
 * contracts are expanded into twelve further delivery months each, and both sets go into one map
 * at module load, from which the exported list, the listing check and the throwing lookup are
 * served. Prices here are starting values that the price function varies over time, not live
 * quotes.
 */
export interface Instrument {
  symbol: string
  exchange: string
  variety: string
  /**
   * Turns a price into money: one RB2605 contract at 3112 is worth 3112 * 10 = 31,120, and ties up
   * 8% of that as margin.
   */
  multiplier: number
  price: number
  tick: number
  marginRate: number
}

const contract = (
  symbol: string,
  exchange: string,
  variety: string,
  multiplier: number,
  price: number,
  tick: number,
  marginRate = 0.12,
): Instrument => ({ symbol, exchange, variety, multiplier, price, tick, marginRate })

const MAIN_CONTRACTS: Instrument[] = [
  contract('CU2603', 'SHFE', '沪铜', 5, 101_240, 10),
  contract('AL2603', 'SHFE', '沪铝', 5, 24_185, 5),
  contract('ZN2603', 'SHFE', '沪锌', 5, 23_260, 5),
  contract('NI2603', 'SHFE', '沪镍', 1, 132_840, 10),
  contract('SN2603', 'SHFE', '沪锡', 1, 341_250, 10),
  contract('AU2604', 'SHFE', '黄金', 1000, 978.46, 0.02),
  contract('AG2604', 'SHFE', '白银', 15, 17_932, 1),
  contract('RB2605', 'SHFE', '螺纹钢', 10, 3112, 1, 0.08),
  contract('HC2605', 'SHFE', '热卷', 10, 3278, 1, 0.08),
  contract('TA605', 'CZCE', 'PTA', 5, 4912, 2, 0.08),
  contract('TA609', 'CZCE', 'PTA', 5, 4868, 2, 0.08),
  contract('RM605', 'CZCE', '菜粕', 10, 2394, 1, 0.08),
  contract('M2605', 'DCE', '豆粕', 10, 2783, 1, 0.08),
  contract('Y2605', 'DCE', '豆油', 10, 7846, 2, 0.08),
  contract('P2605', 'DCE', '棕榈油', 10, 8562, 2, 0.08),
  contract('C2605', 'DCE', '玉米', 10, 2258, 1, 0.08),
  contract('CS2605', 'DCE', '玉米淀粉', 10, 2541, 1, 0.08),
  contract('IF2603', 'CFFEX', '沪深300股指', 300, 4705.2, 0.2),
  contract('IH2603', 'CFFEX', '上证50股指', 300, 3058.4, 0.2),
  contract('IC2603', 'CFFEX', '中证500股指', 200, 6245.8, 0.2),
  contract('IM2603', 'CFFEX', '中证1000股指', 200, 7482.4, 0.2),
]

/** The twelve delivery months of the following year. */
const farMonths = (main: Instrument): Instrument[] =>
  Array.from({ length: 12 }, (_, index) => {
    // CZCE symbols carry a one-digit year, so TA605 yields TA701 to TA712, while CU2603 yields
    // CU2701 to CU2712.
    const month = `${main.exchange === 'CZCE' ? 7 : 27}${String(index + 1).padStart(2, '0')}`
    return { ...main, symbol: main.symbol.replace(/\d+$/, month) }
  })

/**
 * Duplicate symbols collapse here: TA605 and TA609 both generate TA701, and the later entry wins,
 * so TA701 starts at 4868 and not 4912. Without the map, INSTRUMENTS would list such contracts
 * twice.
 */
const bySymbol = new Map(
  [...MAIN_CONTRACTS, ...MAIN_CONTRACTS.flatMap(farMonths)].map((instrument) => [instrument.symbol, instrument]),
)

export const INSTRUMENTS = [...bySymbol.values()]

export const isListed = (symbol: string) => bySymbol.has(symbol)

/** The symbol of a product's main contract: "RB2605" for "RB". */
export const mainContractOf = (product: string) =>
  MAIN_CONTRACTS.find(({ symbol }) => symbol.replace(/\d+$/, '') === product)?.symbol

export function instrumentOf(symbol: string): Instrument {
  const instrument = bySymbol.get(symbol)
  if (!instrument) throw new Error(`Unknown contract ${symbol}`)
  return instrument
}

export const openingPrices = () => Object.fromEntries(INSTRUMENTS.map(({ symbol, price }) => [symbol, price]))

/** The fields by which responses name a contract. */
export function contractFields(symbol: string) {
  const { exchange, variety } = instrumentOf(symbol)
  return { symbol, exchange, varietyName: variety }
}
