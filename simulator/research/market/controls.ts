import type { FastifyInstance } from 'fastify'
import type { QuoteFeed } from './feed'
import { findInstrument } from './instruments'
import type { Hours, Market } from './market'

/** The body of `POST /simulator/market`; what it leaves out stays as it is. */
interface MarketInstructions {
  hours?: Hours
  /** Time between two ticks; 0 stops them. */
  tickMs?: number
  /** The instrument trades at this price from now on, and a tick says so at once. */
  trade?: { symbol: string; price: number }
  /** Cuts every connection of the feeds. */
  drop?: boolean
  /** Ends every connection with an ERROR frame of this message. */
  error?: string
  refuse?: boolean
  silent?: boolean
  /** Messages come in bursts, as with slow services. */
  slow?: boolean
  /** Overseas messages tell only the order book. */
  bookOnly?: boolean
}

export function registerMarketControls(site: FastifyInstance, market: Market, feed: QuoteFeed): void {
  site.get('/simulator/market', async () => feed.state)

  site.post('/simulator/market', async (request, reply) => {
    const { hours, tickMs, trade, drop, error, refuse, silent, slow, bookOnly } = request.body as MarketInstructions
    const traded = findInstrument(trade?.symbol)
    if (trade && !(traded && trade.price > 0)) return reply.code(422).send({ detail: 'unknown symbol or no price' })
    if (hours) market.setHours(hours)
    if (tickMs !== undefined) feed.tickEvery(tickMs)
    feed.isRefusing = refuse ?? feed.isRefusing
    feed.isSilent = silent ?? feed.isSilent
    feed.isSlow = slow ?? feed.isSlow
    feed.isBookOnly = bookOnly ?? feed.isBookOnly
    if (error) feed.fail(error)
    if (drop) feed.drop()
    if (trade && traded) {
      market.pin(traded, trade.price)
      feed.tick()
    }
    return { code: 0 }
  })
}
