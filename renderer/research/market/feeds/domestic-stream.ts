/*
 * Receives the ticks of one instrument over STOMP and passes on those that parse and are newer
 * than the last. The client reconnects by itself and subscribes anew each time, while the last
 * timestamp carries over, so ticks repeated after a reconnect are dropped. States are reported
 * along the way, and once the returned function has run, no callback fires.
 */
import { Client, ReconnectionTimeMode, Versions, type IMessage, type StompSubscription } from '@stomp/stompjs'
import { settings } from '@/renderer/utils/settings'
import { domesticTickTopic, parseDomesticTick, type InstrumentOrSymbol } from './domestic-tick'
import { unwrapData, type LiveFeedState, type MarketQuote } from './quote'

export interface DomesticStreamOptions {
  market: string
  instrument: InstrumentOrSymbol
  feedUrl?: string
  onQuote(quote: MarketQuote): void
  onState?(state: LiveFeedState): void
  /** Called on the first connect and on every reconnect. */
  onConnect?(): void
}

/** Opens a connection for one instrument and returns its close function. Ticks arrive in strictly rising time order. */
export function openDomesticQuoteStream(options: DomesticStreamOptions): () => void {
  const { market, instrument, feedUrl = settings.domesticQuoteFeedUrl } = options
  // `new URL` below would throw on such an address. The caller gets an error state and a close
  // function that does nothing.
  if (!URL.canParse(feedUrl)) {
    options.onState?.('error')
    return () => {}
  }
  // Funds may be published as stocks.
  const topics = (market === 'etf' ? ['etf', 'stock'] : [market]).map((kind) => domesticTickTopic(kind, instrument))
  let subscriptions: StompSubscription[] = []
  // Shared by all topics, so a fund's tick that arrives on both is passed on once.
  let lastTimestamp = 0
  let isClosed = false

  function report(state: LiveFeedState): void {
    if (!isClosed) options.onState?.(state)
  }

  function receive({ body }: IMessage): void {
    if (isClosed) return
    try {
      const message = unwrapData(JSON.parse(body))
      const quote = message && parseDomesticTick(message, market, instrument)
      // Ticks of other contracts on the same topic also end here, without a change of state.
      if (!quote || quote.timestamp <= lastTimestamp) return
      lastTimestamp = quote.timestamp
      // Runs inside the `try`, so an exception from the consumer is reported as an error, too.
      options.onQuote(quote)
      report('receiving')
    } catch {
      // The connection stays open, and the next good tick clears the state.
      report('error')
    }
  }

  // The wait between attempts doubles from 1 s up to the limit of 30 s.
  const client = new Client({
    brokerURL: feedUrl,
    stompVersions: new Versions([Versions.V1_2]),
    connectHeaders: { host: new URL(feedUrl).hostname },
    reconnectDelay: 1000,
    maxReconnectDelay: 30_000,
    reconnectTimeMode: ReconnectionTimeMode.EXPONENTIAL,
    heartbeatIncoming: 10_000,
    heartbeatOutgoing: 10_000,
    connectionTimeout: 8000,
    onConnect() {
      if (isClosed) return
      // Subscriptions end with their connection, so each connect makes new ones and replaces the
      // list.
      subscriptions = topics.map((topic) => client.subscribe(topic, receive))
      report('waiting')
      options.onConnect?.()
    },
    onWebSocketClose: () => report('disconnected'),
    onWebSocketError: () => report('error'),
    onStompError: () => report('error'),
  })
  report('connecting')
  client.activate()

  return () => {
    if (isClosed) return
    // Set before deactivating, so that the closing socket is not reported as a lost connection.
    isClosed = true
    // Unsubscribing without a connection would throw in the STOMP client.
    if (client.connected) for (const subscription of subscriptions) subscription.unsubscribe()
    void client.deactivate()
  }
}
