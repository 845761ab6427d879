/*
 * Writes sample source code as text: a one-line formula, a Python factor or a Python strategy,
 * with the caller's numbers filled in. Both Python texts begin with a parameter literal that the
 * rest of the text reads by name, and the market decides which Chinese script their comments use.
 */
import { INSTRUMENTS, isOverseas, type MarketKind } from '../market/instruments'

/**
 * Both lists keep one order, because the entries are picked by position: the first two go into a
 * factor, the third into a strategy.
 */
const COMMENTS = {
  domestic: ['跳过最近 5 日，避开短期反转', '同样的涨幅，走得越稳得分越高', '快线在慢线之上时持有，资金在标的之间平分'],
  overseas: ['略過最近 5 日，避開短期反轉', '同樣的漲幅，走得越穩得分越高', '快線在慢線之上時持有，資金在標的之間平分'],
}
const commentsOf = (market: MarketKind) => COMMENTS[isOverseas(market) ? 'overseas' : 'domestic']

export const formulaSource = (window = 20): string => `RANK(CLOSE / DELAY(CLOSE, ${window}) - 1)\n`

export function factorSource(market: MarketKind, window = 60, name = 'SteadyMomentum'): string {
  const [skip, steady] = commentsOf(market)
  return `import numpy as np

FACTOR_PARAMS = {'window': ${window}}


class ${name}(Factor):
    def compute(self, factors):
        close = factors['close']
        window = FACTOR_PARAMS['window']

        # ${skip}
        momentum = close.shift(5) / close.shift(window + 5) - 1

        # ${steady}
        risk = close.pct_change().rolling(window).std() * np.sqrt(252)
        return momentum / risk.clip(lower=0.05)
`
}

export function strategySource(
  market: MarketKind,
  [fast, slow] = [10, 40],
  symbols = INSTRUMENTS[market].slice(0, 4).map(({ symbol }) => symbol),
): string {
  // `history` asks for `slow` closes, so `close.mean()` is the slow average and the tail gives the
  // fast one. Four symbols get 0.95 / 4 = 0.2375 each.
  return `STRATEGY_PARAMS = {'fast': ${fast}, 'slow': ${slow}}

SYMBOLS = [
${symbols.map((symbol) => `    '${symbol}',`).join('\n')}
]


def initialize(context):
    context.weight = 0.95 / len(SYMBOLS)


def handle_data(context, data):
    # ${commentsOf(market)[2]}
    for symbol in SYMBOLS:
        close = data.history(symbol, 'close', context.params['slow'])
        rising = close.tail(context.params['fast']).mean() > close.mean()
        order_target_percent(symbol, context.weight if rising else ${market === 'future' ? '-context.weight' : '0'})
`
}
