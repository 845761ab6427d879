/*
 * Builds the background data shown beside an instrument: contextOf gives its record with invented
 * sections, fundamentalsOf gives price, volume and valuation figures. The invented figures come
 * from one random stream made from the symbol, which the local helpers share. Which draw a figure
 * gets therefore depends on the order of the calls, and adding or moving one shifts the figures
 * after it.
 */
import { addDays } from './calendar'
import { contractOf, isOverseas, type Instrument, type MarketKind } from './instruments'
import type { Market } from './market'
import { instrumentRecord, latestOf, shareFigures } from './quotes'
import { hashOf, randomFrom, round, sum } from './random'

const SECTORS = [
  ['Technology', 'Software & IT Services', 'Software'],
  ['Financials', 'Banking & Investment Services', 'Banks'],
  ['Energy', 'Energy - Fossil Fuels', 'Oil & Gas'],
  ['Healthcare', 'Pharmaceuticals & Medical Research', 'Pharmaceuticals'],
]

export function contextOf(market: Market, instrument: Instrument) {
  const record = { ...instrumentRecord(market, instrument), partial: false }
  const { today } = latestOf(market, instrument)
  const random = randomFrom(`${instrument.symbol}/context`)
  // A draw of 0 gives a fifth of most and a draw near 1 almost all of it, so figures never sink to
  // zero for a positive most. With a draw of 0.5, upTo(5) is 5 * 0.6 = 3.
  const upTo = (most: number) => round(most * (0.2 + random() * 0.8))
  const count = (most: number) => Math.round(upTo(most))
  const on = (days: number) => addDays(today.day, days)
  const date = today.day

  if (isOverseas(instrument.market)) {
    // The sector takes no draw from the stream: a hash of 10 gives 10 % 4 = 2, the Energy row.
    const [economic_sector, business_sector, industry_group] = SECTORS[hashOf(instrument.symbol) % SECTORS.length]
    const website = `https://${instrument.symbol.split('.')[0].toLowerCase()}.example`
    // With a draw of 0.5 this goes back 3000 days from the base date.
    const listed_date = addDays('2009-06-01', -count(5000))
    return { ...record, economic_sector, business_sector, industry_group, listed_date, website, sections: [] }
  }

  // Takes two draws, the value first and then the change. The change stays within 2.5 % of most in
  // either direction: for 900,000 a draw of 0.9 gives 0.4 * 900,000 * 0.05 = 18,000.
  const quantity = (key: string, most: number) => ({
    key,
    date,
    value_unit: 'quantity',
    value: count(most),
    change: Math.round((random() - 0.5) * most * 0.05),
  })
  const money = (key: string, most: number) => ({ ...quantity(key, most), value_unit: 'currency' })
  // A function, like shareSections, so that only the sections of the instrument's own market take
  // draws.
  const futureSections = () => ({
    fundamentals: [
      { key: 'basis', value: upTo(instrument.price * 0.02), ratio: upTo(2), date },
      quantity('inventory', 900_000),
      quantity('warehouse_receipt', 80_000),
      { key: 'term_structure', text: random() < 0.5 ? '近月升水' : '远月升水', date },
    ],
    positions: [
      { key: 'long_short', value: 0.8 + upTo(0.5), detail: '前 20 名会员', date },
      money('position_flow', 6e8),
    ],
    contracts: [
      { key: 'dominant_contract', text: contractOf(instrument, date), date },
      { key: 'maturity', value: 110, value_unit: 'days', date: on(110) },
    ],
  })
  // Evaluated at once for each market that gets this far, futures included, so five draws precede
  // those of the sections. The later value_unit replaces the one from quantity.
  const flows = [money('margin', 2e9), { ...quantity('northbound', 6e7), value_unit: 'shares', ratio: upTo(5) }]
  const dividend = { key: 'dividend', text: '已实施', detail: '年度现金分红', date: on(-160) }
  const shareSections = () => ({
    risks: [
      { key: 'shareholder_plan', text: '拟减持', detail: '第二大股东', date: on(-17), severity: 'warning' },
      { key: 'unlock', value: count(50) * 1e6, value_unit: 'shares', date: on(70), ratio: upTo(4) },
      { key: 'pledge', value: upTo(20), value_unit: 'ratio', detail: '共 4 笔', date: on(-5) },
      { key: 'litigation', text: '已结案', detail: '买卖合同纠纷', date: on(-136) },
    ],
    events: [
      { key: 'disclosure', text: '定期报告', detail: '预约披露', date: on(48) },
      { key: 'repurchase', value: count(30) * 1e7, value_unit: 'currency', text: '实施中', date: on(-24) },
      dividend,
    ],
    flows: [...flows, money('block_trade', 9e7)],
  })
  // Funds get the dividend and the flows without block trades; a market that is neither future nor
  // etf falls through to the full share sections.
  const sectionsOf = (market: MarketKind) => {
    if (market === 'future') return futureSections()
    if (market === 'etf') return { risks: [], events: [dividend], flows }
    return shareSections()
  }
  // The keys become a list in the order in which they were written, so that order is the order of
  // the sections.
  const sections = Object.entries(sectionsOf(instrument.market)).map(([key, items]) => ({ key, items }))
  return { ...record, sections }
}

export function fundamentalsOf(market: Market, instrument: Instrument) {
  const { days, today } = latestOf(market, instrument)
  // 52 weeks of five trading days make 260 rows; a shorter history is used whole. The ten-day
  // volume average below leaves out the last row and takes the ten before it.
  const year = days.slice(-260)
  const figures = shareFigures(instrument, today)
  return {
    price_volume: {
      high_52w: Math.max(...year.map(({ high }) => high)),
      low_52w: Math.min(...year.map(({ low }) => low)),
      average_volume_10d: sum(days.slice(-11, -1).map(({ volume }) => volume)) / 10,
      beta_5y: round(0.4 + instrument.volatility * 50),
    },
    valuation: {
      market_cap: figures.total_market_cap,
      pe_diluted_excluding_extraordinary: figures.pe_static,
      pb_last_fiscal_year: figures.pb,
    },
  }
}
