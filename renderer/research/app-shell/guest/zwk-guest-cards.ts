/*
 * Holds the guest cards of the zwk edition, each with its text in Traditional Chinese and English.
 * A small factory fixes the type and market of a card, the constants made from it act as short
 * constructors, and the exported list calls them with an id and two texts. The cards are not yet
 * in the shape that the screen uses: guestPromptCards picks one language and moves its title and
 * description to the top level.
 */
import type { PromptCard } from '@/renderer/research/foundation/records/prompt-card'

/**
 * The position decides the meaning: title first, then description. Both are strings, so the
 * compiler does not notice if they are swapped.
 */
type Copy = [title: string, description: string]

/**
 * Works in two steps: the first call fixes type and market, and the returned function takes what
 * differs per card. Without a market, the spread of undefined adds nothing, so the key is absent
 * rather than present with the value undefined. For example, cardOf('factor', 'hk') gives cards
 * with market hk, and cardOf('fetch') gives cards with no market key. The Chinese text comes
 * before the English one, and since both have the type Copy, a wrong order would compile and show
 * each language under the other's locale.
 */
const cardOf = (type: PromptCard['type'], market?: PromptCard['market']) => (id: string, zhTW: Copy, en: Copy) => ({
  id,
  type,
  ...(market && { market }),
  copy: { 'zh-TW': { title: zhTW[0], description: zhTW[1] }, en: { title: en[0], description: en[1] } },
})

/**
 * No market is set, even for cards about a single exchange; there the text alone names it.
 */
const dataQuery = cardOf('data_query')
const webSearch = cardOf('websearch')
/**
 * Factor and strategy cards come in three kinds: Hong Kong, US and without a market. Use the
 * constant that matches the text, because the market field is set here and nothing compares it
 * with the title.
 */
const hkFactor = cardOf('factor', 'hk')
const usFactor = cardOf('factor', 'us')
/**
 * For the one factor card that leaves the market open. It differs from hkFactor and usFactor just
 * in the missing key.
 */
const factor = cardOf('factor')
const hkStrategy = cardOf('strategy', 'hk')
const usStrategy = cardOf('strategy', 'us')
/**
 * The counterpart of factor, likewise used for a single generic card.
 */
const strategy = cardOf('strategy')
/**
 * The card type is fetch; a constant of that name would hide the browser's global function in this
 * module.
 */
const webFetch = cardOf('fetch')
const schedule = cardOf('schedule')
/**
 * The type string is llmwiki, which differs from the constant's name.
 */
const wiki = cardOf('llmwiki')

/**
 * Cards of one kind stand together: five each for Hong Kong factors, US factors, Hong Kong
 * strategies and US strategies, and one or two of each other kind. The browser test relies on this
 * content: it names nine ids as top cards and expects the counter 2/5 on the Hong Kong factors, so
 * renaming an id or changing that group means updating the test. Every entry needs both languages,
 * since guestPromptCards reads the chosen one without a fallback. The ids must stay unique within
 * the list if a card is to be found by its id.
 */
export const ZWK_GUEST_PROMPT_CARDS = [
  dataQuery(
    'market-tencent-20d',
    ['騰訊控股近 20 日行情', '查看 0700.HK 的價格、成交量與漲跌幅。'],
    ['Tencent: last 20 trading days', 'Review price, volume, and returns for 0700.HK.'],
  ),
  dataQuery(
    'market-aapl-msft-month',
    ['比較兩隻美股近月表現', '並排比較 AAPL.NB 與 MSFT.NB。'],
    ['Compare two US stocks over one month', 'Compare AAPL.NB and MSFT.NB side by side.'],
  ),
  webSearch(
    'search-market-news-24h',
    ['過去 24 小時市場新聞', '整理港股與美股值得關注的消息。'],
    ['Market news, last 24 hours', 'Summarize what moved Hong Kong and US stocks.'],
  ),
  webSearch(
    'search-ai-news-week',
    ['本週 AI 產業動態', '整理過去一週 AI 產業的重要新聞。'],
    ['This week in AI', 'Collect the main AI industry news of the past week.'],
  ),
  hkFactor(
    'factor-hk-opening-gap',
    ['港股開盤跳空幅度', '以市場提供的前收盤價為基準，計算開盤跳空幅度。'],
    ['Hong Kong opening gap', 'Measure the opening gap relative to the market-provided previous close.'],
  ),
  hkFactor(
    'factor-hk-relative-volume-20d',
    ['港股 20 日相對成交量', '比較當日成交量與過去 20 日的平均水平。'],
    ['20-day relative volume', 'Compare daily volume with its 20-day average.'],
  ),
  hkFactor(
    'factor-hk-average-daily-value-20d',
    ['港股 20 日平均成交額', '以過去 20 日的平均成交額衡量流動性。'],
    ['20-day average turnover', 'Measure liquidity by average daily traded value.'],
  ),
  hkFactor(
    'factor-hk-amihud-illiquidity-20d',
    ['港股 Amihud 非流動性', '計算 20 日內每單位成交額帶來的價格變動。'],
    ['Amihud illiquidity', 'Measure the price move per unit of turnover over 20 days.'],
  ),
  hkFactor(
    'factor-hk-low-volatility-rank-20d',
    ['港股低波動排名', '按 20 日報酬波動率由低到高排名。'],
    ['Low-volatility rank', 'Rank Hong Kong stocks by 20-day volatility, lowest first.'],
  ),
  usFactor(
    'factor-us-return-volatility-20d',
    ['美股 20 日報酬波動率', '計算過去 20 日每日報酬的標準差。'],
    ['20-day return volatility', 'Compute the standard deviation of daily US returns.'],
  ),
  usFactor(
    'factor-us-moving-average-distance-50d',
    ['美股 50 日均線乖離', '衡量收盤價偏離 50 日均線的幅度。'],
    ['Distance from the 50-day average', 'Measure how far the close is from its 50-day average.'],
  ),
  usFactor(
    'factor-us-one-month-reversal',
    ['美股一個月反轉', '偏好過去一個月跌幅較大的股票。'],
    ['One-month reversal', 'Favor the US stocks that fell most in the past month.'],
  ),
  usFactor(
    'factor-us-drawdown-63d',
    ['美股 63 日回撤', '計算收盤價距 63 日高點的跌幅。'],
    ['63-day drawdown', 'Measure the fall from the highest close of 63 days.'],
  ),
  usFactor(
    'factor-us-volume-trend-ratio',
    ['美股成交量趨勢比', '比較短期與長期的平均成交量。'],
    ['Volume trend ratio', 'Compare short-term with long-term average volume.'],
  ),
  factor(
    'factor-stock-generic-research',
    ['研究一個股票因子', '把你的想法寫成因子並檢驗其效果。'],
    ['Research a stock factor', 'Turn your idea into a factor and test it.'],
  ),
  hkStrategy(
    'strategy-trend-risk-rules',
    ['港股趨勢跟蹤回測', '用雙均線跟蹤趨勢，按波動率調整倉位。'],
    ['Trend following with risk rules', 'Follow the trend and size positions by volatility.'],
  ),
  hkStrategy(
    'strategy-tencent-breakout-backtest',
    ['騰訊控股突破回測', '突破 20 日高點時買入，跌破 10 日低點時賣出。'],
    ['Tencent breakout backtest', 'Buy above the 20-day high and sell below the 10-day low.'],
  ),
  hkStrategy(
    'strategy-hk-dual-moving-average',
    ['港股雙均線回測', '短期均線上穿時買入，下穿時賣出。'],
    ['Dual moving average backtest', 'Trade the crosses of a short and a long average.'],
  ),
  hkStrategy(
    'strategy-hk-rsi-reversion',
    ['港股 RSI 均值回歸', 'RSI 超賣時買入，回到中性時賣出。'],
    ['RSI mean reversion', 'Buy when RSI is oversold and sell when it is neutral.'],
  ),
  hkStrategy(
    'strategy-hk-opening-gap-continuation',
    ['港股跳空延續回測', '向上跳空且收盤走強時順勢買入。'],
    ['Opening gap continuation', 'Buy Hong Kong stocks that gap up and close strong.'],
  ),
  usStrategy(
    'strategy-us-cross-sectional-momentum',
    ['美股橫截面動能', '定期買入過去半年表現最強的股票。'],
    ['Cross-sectional momentum', 'Hold the strongest US stocks of the past six months.'],
  ),
  usStrategy(
    'strategy-us-dual-moving-average',
    ['蘋果 5 / 20 日雙均線回測', '金叉時用當下可用現金的 10% 買入，死叉時賣出可賣持倉。'],
    [
      'Apple 5/20-day moving average backtest',
      'Use 10% of available cash to buy on each golden cross and sell on a death cross.',
    ],
  ),
  usStrategy(
    'strategy-us-bollinger-reversion',
    ['美股布林通道回歸', '跌破下軌時買入，回到中軌時賣出。'],
    ['Bollinger band reversion', 'Buy below the lower band and sell at the middle band.'],
  ),
  usStrategy(
    'strategy-us-monthly-low-volatility-rotation',
    ['美股低波動月度輪動', '每月換入波動率最低的一組股票。'],
    ['Monthly low-volatility rotation', 'Move into the calmest US stocks every month.'],
  ),
  usStrategy(
    'strategy-us-volume-confirmed-breakout',
    ['美股放量突破回測', '只在成交量放大時跟進價格突破。'],
    ['Volume-confirmed breakout', 'Follow a price breakout only when volume rises with it.'],
  ),
  strategy(
    'strategy-stock-generic-backtest',
    ['回測一個股票策略', '把你的交易規則寫成策略並回測。'],
    ['Backtest a stock strategy', 'Turn your trading rules into a strategy and test it.'],
  ),
  webFetch(
    'fetch-hkex-overview',
    ['讀取港交所官網簡介', '擷取港交所的主要業務與投資者服務。'],
    ['Read the HKEX overview', 'Extract its main business and investor services.'],
  ),
  webFetch(
    'fetch-sec-filings-search',
    ['讀取 SEC 申報查詢說明', '整理查找美股公司申報文件的方法。'],
    ['Read the SEC filings guide', 'Summarize how to find the filings of a US company.'],
  ),
  schedule(
    'schedule-hk-market-morning-recap',
    ['開市前市場小結', '工作日早上在 Yune 查看港美股上一交易日重點。'],
    ['Morning market recap', 'Get a weekday morning recap of the latest Hong Kong and US trading sessions.'],
  ),
  schedule(
    'schedule-listed-company-announcements',
    ['追蹤上市公司公告', '每天整理你關注公司的最新公告。'],
    ['Track company announcements', 'Get a daily digest for the companies you follow.'],
  ),
  wiki(
    'llmwiki-save-backtest-checklist',
    ['把回測檢查清單存進 Wiki', '在個人 Yune Wiki 留下一份可重複使用的回測檢查清單。'],
    ['Save a backtest checklist', 'Keep a reusable checklist in your personal Yune Wiki.'],
  ),
  wiki(
    'llmwiki-search-factor-research',
    ['找找現有的因子研究筆記', '從個人 Wiki 找出動能因子筆記並整理重點。'],
    ['Find my factor research notes', 'Look up existing momentum-factor notes in your personal Yune Wiki.'],
  ),
]
