/**
 * Supplies the suggested prompts of a homepage in one language. Each edition has a list of plans
 * that keep the language-independent fields once and the texts once per language; homepageCards
 * picks one language by its index and flattens each plan into a card. The index has no names
 * attached, so callers and plans must agree on which language stands at which position.
 */
export interface PromptCard {
  id: string
  type: string
  /**
   * Set on the factor and strategy cards and left out on the other types, whose prompts are not
   * tied to one market code.
   */
  market?: string
  title: string
  description: string
  prompt: string
}

/** Texts in each of the edition's languages, in the order title, description, prompt. */
interface CardPlan {
  /**
   * Unique within its edition, and the same in each language, so switching the language changes a
   * card's texts but not its identity.
   */
  id: string
  type: string
  /**
   * Where a plan has no market, the finished card has no such key either, rather than one with an
   * undefined value.
   */
  market?: string
  /**
   * One row per language, in the same order for each card of an edition. The type does not enforce
   * the number of rows: a plan with fewer rows than its neighbours still compiles, but fails once
   * the absent language is asked for.
   */
  texts: [title: string, description: string, prompt: string][]
}

/**
 * The order of the plans is the order of the cards, since homepageCards neither sorts nor filters.
 * The first list has one row of texts per card, the second has two, Chinese before English. The
 * key type also limits which edition names homepageCards accepts, so a further edition needs its
 * name added there as well as a list.
 */
const CARDS: Record<'corvane' | 'zwk', CardPlan[]> = {
  corvane: [
    {
      id: 'rb-basis',
      type: 'data_query',
      texts: [
        [
          '螺纹钢近月基差',
          '对比现货与近月合约的价差。',
          '查一下螺纹钢近 20 个交易日的现货与近月合约基差，用表格列出来。',
        ],
      ],
    },
    {
      id: 'night-news',
      type: 'websearch',
      texts: [
        ['昨夜要闻', '汇总影响今日开盘的消息。', '汇总昨夜到今早对国内期货和 A 股开盘有影响的消息，按重要性排序。'],
      ],
    },
    {
      id: 'momentum-20d',
      type: 'factor',
      market: 'stock',
      texts: [
        [
          '20 日动量因子',
          '收盘价相对 20 日前的涨幅。',
          '写一个 A 股因子：收盘价相对 20 个交易日前的涨幅，并跑一次因子分析。',
        ],
      ],
    },
    {
      id: 'term-spread',
      type: 'factor',
      market: 'future',
      texts: [['期货展期收益', '近月与次月合约的价差率。', '写一个期货因子：近月与次月合约的价差率，按品种分组分析。']],
    },
    {
      id: 'dual-average',
      type: 'strategy',
      market: 'stock',
      texts: [
        [
          '双均线择时',
          '5 日与 20 日均线交叉。',
          '用沪深 300 成分股做一个 5 日与 20 日均线交叉的择时策略，并回测近三年。',
        ],
      ],
    },
    {
      id: 'opening-recap',
      type: 'schedule',
      texts: [['开盘前小结', '工作日早上 8:30 发送。', '每个工作日早上 8:30，给我一份前一交易日的市场小结。']],
    },
    {
      id: 'low-volatility',
      type: 'factor',
      market: 'stock',
      texts: [
        [
          'A 股低波动因子',
          '按 20 日收益率的标准差由低到高排序。',
          '写一个 A 股因子：20 日收益率标准差的相反数，并分析分层收益。',
        ],
      ],
    },
    {
      id: 'average-gap',
      type: 'factor',
      market: 'stock',
      texts: [
        [
          'A 股 5 / 20 日均线差',
          '用收盘价的 5 日均线减去 20 日均线。',
          '用 5 日与 20 日均线之差构建 A 股因子，并分析它近三年的分层收益。',
        ],
      ],
    },
    {
      id: 'open-interest',
      type: 'factor',
      market: 'future',
      texts: [
        [
          '期货持仓变化',
          '比较主力合约持仓量与 10 日前的水平。',
          '写一个期货因子：主力合约持仓量的 10 日变化率，并跑一次因子分析。',
        ],
      ],
    },
    {
      id: 'volatility-target',
      type: 'strategy',
      market: 'stock',
      texts: [
        [
          '趋势跟踪加波动率调仓',
          '用双均线跟踪趋势，按 20 日波动率调仓。',
          '写一个 A 股策略：双均线跟踪趋势，按 20 日波动率控制仓位，并回测近三年。',
        ],
      ],
    },
    {
      id: 'futures-trend',
      type: 'strategy',
      market: 'future',
      texts: [
        [
          '股指期货趋势跟踪',
          '用双均线跟踪趋势，并按波动率控制仓位。',
          '写一个股指期货的双均线趋势策略，并回测近三年。',
        ],
      ],
    },
    {
      id: 'copper-trend',
      type: 'data_query',
      texts: [
        [
          '沪铜近 20 日行情',
          '查看主力合约的价格、成交量与涨跌幅。',
          '查一下沪铜主力合约近 20 个交易日的行情，用表格列出来。',
        ],
      ],
    },
    {
      id: 'exchange-news',
      type: 'fetch',
      texts: [
        [
          '读取交易所最新公告',
          '提取保证金与涨跌停板调整的要点。',
          '读取上期所官网的最新新闻与公告，提取保证金调整的要点。',
        ],
      ],
    },
  ],
  zwk: [
    {
      id: 'overnight-news',
      type: 'websearch',
      texts: [
        ['隔夜市場新聞', '整理影響今日開市的消息。', '整理隔夜對港股開市有影響的新聞，按重要性排序。'],
        [
          'Overnight market news',
          'What matters for the opening bell.',
          'Summarize the overnight news that matters for the Hong Kong open.',
        ],
      ],
    },
    {
      id: 'us-reversal',
      type: 'factor',
      market: 'us',
      texts: [
        [
          '美股一個月反轉',
          '偏好近月跌幅較大的股票。',
          '撰寫一個美股因子：過去 21 個交易日報酬的相反數，並執行因子分析。',
        ],
        [
          'One-month US reversal',
          'Favors the stocks that fell most.',
          'Write a US factor of the negative 21-day return and run a factor analysis.',
        ],
      ],
    },
    {
      id: 'us-average',
      type: 'strategy',
      market: 'us',
      texts: [
        ['美股雙均線擇時', '5 日與 20 日均線交叉。', '建立一個美股雙均線擇時策略，並回測近三年。'],
        [
          'US moving average timing',
          'Trades the 5-day and 20-day cross.',
          'Build a US dual moving average strategy and backtest three years.',
        ],
      ],
    },
    {
      id: 'hsi-20d',
      type: 'data_query',
      texts: [
        ['恆指近 20 日走勢', '查看指數漲跌與成交額。', '查詢恆生指數近 20 個交易日的漲跌幅與成交額，以表格列出。'],
        [
          'Hang Seng, last 20 days',
          'Index moves and turnover.',
          'List the Hang Seng Index moves and turnover of the last 20 trading days in a table.',
        ],
      ],
    },
    {
      id: 'us-momentum',
      type: 'factor',
      market: 'us',
      texts: [
        [
          '美股 60 日動量',
          '收盤價相對 60 日前的漲幅。',
          '撰寫一個美股因子：收盤價相對 60 個交易日前的漲幅，並執行因子分析。',
        ],
        [
          '60-day US momentum',
          'Price change over 60 trading days.',
          'Write a US factor of the price change over 60 trading days and run a factor analysis.',
        ],
      ],
    },
    {
      id: 'hk-dividend',
      type: 'strategy',
      market: 'hk',
      texts: [
        ['港股高股息輪動', '每季調倉一次。', '建立一個港股高股息輪動策略，每季調倉，並回測近三年。'],
        [
          'H.K. dividend rotation',
          'Rebalanced every quarter.',
          'Build a Hong Kong dividend rotation strategy with quarterly rebalancing and backtest three years.',
        ],
      ],
    },
  ],
}

/**
 * Taking texts out by destructuring leaves id, type and, where present, market in card, so the
 * other languages do not reach the client. For ("zwk", 1) the first result is { id:
 * "overnight-news", type: "websearch", title: "Overnight market news", ... }; with 0 it has the
 * same id and type but the Chinese texts.
 */
export const homepageCards = (edition: keyof typeof CARDS, language: number): PromptCard[] =>
  CARDS[edition].map(({ texts, ...card }) => {
    // The index must exist in each plan of the edition: destructuring an absent row throws a
    // TypeError, and no card of the list is returned. For the first edition this leaves only 0,
    // for the second 0 and 1.
    const [title, description, prompt] = texts[language]
    // A new object on each call, so a caller that changes a card does not alter the plans.
    return { ...card, title, description, prompt }
  })
