import { Client, type StompSubscription } from '@stomp/stompjs'
import { settings } from '@/renderer/utils/settings'
import { isRecord } from '@/renderer/utils/values'
import { isFreshTick } from './market-time'
import { mergeOverseasQuote, normalizeOverseasSymbol, parseOverseasTick } from './overseas-tick'
import { latestTime, type LiveFeedState, type MarketQuote } from './quote'

interface QuoteListener {
  onQuote(quote: MarketQuote): void
  onState(state: LiveFeedState): void
}

interface QuoteRegistryEntry {
  market: string
  symbol: string
  listeners: Set<QuoteListener>
  state: LiveFeedState
  subscription?: StompSubscription
  /** Outlives the client, so that a day's ticks keep merging across reconnects. */
  quote?: MarketQuote
  /** The JSON of the last quote delivered. */
  packet?: string
}

const registry = new Map<string, QuoteRegistryEntry>()
let currentClient: Client | undefined
let isClosing = false

/** Only an encrypted URL without credentials or parameters is used. */
export function usableFeedUrl(text: string): URL | undefined {
  if (!URL.canParse(text)) return undefined
  const url = new URL(text)
  return url.protocol === 'wss:' && !url.username && !url.password && !url.search && !url.hash ? url : undefined
}

function setState(entry: QuoteRegistryEntry, state: LiveFeedState): void {
  entry.state = state
  for (const listener of [...entry.listeners]) listener.onState(state)
}

const setEveryState = (state: LiveFeedState) => registry.forEach((entry) => setState(entry, state))
const forgetSubscriptions = () => registry.forEach((entry) => (entry.subscription = undefined))

function deliver(entry: QuoteRegistryEntry, body: string): void {
  const message: unknown = JSON.parse(body)
  const tick = isRecord(message) && parseOverseasTick(message, entry.market, entry.symbol)
  if (!tick) return
  const quote = mergeOverseasQuote(entry.quote, tick, entry.market)
  const packet = JSON.stringify(quote)
  if (packet === entry.packet) return
  Object.assign(entry, { quote, packet })
  for (const listener of [...entry.listeners]) listener.onQuote(quote)
  setState(entry, isFreshTick(latestTime(quote)) ? 'receiving' : 'waiting')
}

function subscribeQuoteEntry(entry: QuoteRegistryEntry, client: Client): void {
  if (client !== currentClient || !client.connected || entry.subscription || !entry.listeners.size) return
  setState(entry, 'waiting')
  const receive = ({ body }: { body: string }) => {
    if (client !== currentClient || !entry.listeners.size || document.hidden) return
    try {
      deliver(entry, body)
    } catch {
      // One unreadable message says nothing about the connection.
    }
  }
  entry.subscription = client.subscribe(`/topic/liveData/${entry.market}_tick_${entry.symbol}`, receive, {
    ack: 'auto',
  })
}

function createClient(url: URL): Client {
  const whileCurrent = (hook: () => void) => () => {
    if (client === currentClient) hook()
  }
  const client: Client = new Client({
    brokerURL: url.href,
    connectHeaders: { host: url.hostname },
    heartbeatIncoming: 10_000,
    heartbeatOutgoing: 10_000,
    connectionTimeout: 10_000,
    reconnectDelay: 5000,
    discardWebsocketOnCommFailure: true,
    beforeConnect: whileCurrent(() => setEveryState('connecting')),
    onConnect: whileCurrent(() => registry.forEach((entry) => subscribeQuoteEntry(entry, client))),
    onWebSocketClose: whileCurrent(() => {
      forgetSubscriptions()
      setEveryState('disconnected')
    }),
    onWebSocketError: whileCurrent(() => setEveryState('disconnected')),
    onStompError: whileCurrent(() => {
      setEveryState('disconnected')
      client.forceDisconnect()
    }),
  })
  return client
}

function ensureOverseasQuoteClient(): void {
  if (isClosing || document.hidden || !registry.size) return
  const client = currentClient
  if (client) return registry.forEach((entry) => subscribeQuoteEntry(entry, client))
  const url = usableFeedUrl(settings.overseasQuoteFeedUrl)
  if (!url) return setEveryState('unavailable')
  currentClient = createClient(url)
  setEveryState('connecting')
  currentClient.activate()
}

function closeOverseasQuoteClient(): void {
  const client = currentClient
  if (!client) return
  currentClient = undefined
  forgetSubscriptions()
  isClosing = true
  // Subscribers may have arrived during the close, whether or not it succeeded.
  const reopen = () => {
    isClosing = false
    ensureOverseasQuoteClient()
  }
  client.deactivate({ force: true }).then(reopen, reopen)
}

function onVisibilityChange(): void {
  if (!document.hidden) return ensureOverseasQuoteClient()
  setEveryState('disconnected')
  closeOverseasQuoteClient()
}

/** All overseas instruments share one connection. Returns the unsubscribe function. */
export function subscribeOverseasQuote(
  market: string,
  rawSymbol: string,
  onQuote: QuoteListener['onQuote'],
  onState: QuoteListener['onState'],
): () => void {
  const symbol = normalizeOverseasSymbol(market, rawSymbol)
  if (!symbol) {
    onState('unavailable')
    return () => {}
  }
  if (!registry.size) document.addEventListener('visibilitychange', onVisibilityChange)
  const key = `${market}:${symbol}`
  const entry: QuoteRegistryEntry = registry.get(key) ?? { market, symbol, listeners: new Set(), state: 'connecting' }
  const listener = { onQuote, onState }
  registry.set(key, entry)
  entry.listeners.add(listener)
  onState(entry.state)
  ensureOverseasQuoteClient()

  return () => {
    if (!entry.listeners.delete(listener) || entry.listeners.size) return
    if (currentClient?.connected) entry.subscription?.unsubscribe()
    registry.delete(key)
    if (registry.size) return
    document.removeEventListener('visibilitychange', onVisibilityChange)
    closeOverseasQuoteClient()
  }
}
