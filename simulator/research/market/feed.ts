/*
 * Serves ticks as STOMP messages over secure WebSockets, with domestic and overseas instruments on
 * separate paths of one loopback port. Each accepted upgrade becomes a session that is kept with
 * its path until its socket closes. A timer, or a direct call of `tick`, goes through the
 * subscriptions of these sessions, resolves each destination to an instrument and publishes what
 * the market says at that moment. `listen` starts the timer, and `close` stops it.
 */
import { once } from 'node:events'
import { createServer, type Server } from 'node:https'
import type { AddressInfo } from 'node:net'
import { WebSocketServer } from 'ws'
import { createCertificate } from './certificate'
import { findInstrument, INSTRUMENTS, isOverseas, type Instrument } from './instruments'
import { startsSlow } from '../../slowness'
import type { Market } from './market'
import { tickOf } from './quotes'
import { StompSession } from './stomp-session'

const DOMESTIC_PATH = '/ws-native'
export const OVERSEAS_PATH = '/ws-overseas'
const DESTINATION = /^\/topic\/liveData\/(stock|etf|future|hk|us)_tick_(.+)$/

function instrumentAt(destination: string, path: string): Instrument | undefined {
  const [, kind, name] = DESTINATION.exec(destination) ?? []
  // A destination counts only on its own path: `hk_tick_0112.HK` subscribed at `/ws-native`
  // resolves to nothing and gets no ticks.
  if (!kind || isOverseas(kind) !== (path === OVERSEAS_PATH)) return undefined
  // Futures are named by product here, so `future_tick_AU` finds `AU_DOMINANT.SHF`, which a lookup
  // by symbol would miss.
  if (kind === 'future') return INSTRUMENTS.future.find(({ product }) => product === name)
  const instrument = findInstrument(name)
  // Funds are published among the stocks too.
  return instrument?.market === kind || (instrument?.market === 'etf' && kind === 'stock') ? instrument : undefined
}

/** The domestic and the overseas quote feed: STOMP over a secure WebSocket. */
export class QuoteFeed {
  readonly certificate = createCertificate()
  /** New connections are turned away. */
  isRefusing = false
  /** Connections stay open but carry nothing, not even heartbeats. */
  isSilent = false
  /** Messages come in bursts. */
  isSlow = startsSlow()
  /** The overseas messages tell only the order book, as between two trades. */
  isBookOnly = false
  private readonly server: Server
  private readonly sessions = new Map<StompSession, string>()
  private timer?: NodeJS.Timeout

  constructor(private readonly market: Market) {
    const { key, cert } = this.certificate
    const sockets = new WebSocketServer({ noServer: true })
    this.server = createServer({ key, cert }, (_request, response) => response.writeHead(426).end())
    this.server.on('upgrade', (request, socket, head) => {
      const path = request.url ?? ''
      // Checked at the upgrade only, so refusing leaves open connections alone. The path must
      // match whole; a query string is enough to be turned away.
      if (this.isRefusing || ![DOMESTIC_PATH, OVERSEAS_PATH].includes(path)) return socket.destroy()
      sockets.handleUpgrade(request, socket, head, (webSocket) => {
        const session = new StompSession(webSocket, this)
        this.sessions.set(session, path)
        webSocket.on('close', () => this.sessions.delete(session))
      })
    })
  }

  /** Resolves with the port. */
  async listen(port: number): Promise<number> {
    // Port 0 lets the system choose a free one, so the real port is read back below.
    await once(this.server.listen(port, '127.0.0.1'), 'listening')
    this.tickEvery(1000)
    return (this.server.address() as AddressInfo).port
  }

  async close(): Promise<void> {
    this.tickEvery(0)
    this.drop()
    // This does not reach upgraded sockets, hence the `drop` before it; `server.close` calls back
    // only once the connections have ended.
    this.server.closeAllConnections()
    await new Promise((closed) => this.server.close(closed))
  }

  /** 0 stops the ticks. */
  tickEvery(ms: number): void {
    // Clearing first keeps a single timer, however often the interval changes.
    clearInterval(this.timer)
    if (ms > 0) this.timer = setInterval(() => this.tick(), ms)
  }

  tick(): void {
    // Each instrument is serialised once per tick, so its subscribers all get the same text.
    const bodies = new Map<Instrument, string>()
    for (const [session, path] of this.sessions) {
      for (const [id, destination] of session.subscriptions) {
        const instrument = instrumentAt(destination, path)
        if (!instrument || !this.market.isOpen(instrument)) continue
        if (!bodies.has(instrument)) bodies.set(instrument, JSON.stringify(this.messageOf(instrument)))
        session.publish(id, bodies.get(instrument)!)
      }
    }
  }

  private messageOf(instrument: Instrument): object {
    const tick = tickOf(this.market, instrument)
    if (!this.isBookOnly || !isOverseas(instrument.market)) return tick
    // Keeps the symbol, market, time and the ask and bid fields; `lastPrice` falls away.
    return Object.fromEntries(
      Object.entries(tick).filter(([field]) => /^(symbol|market|tickTime|(ask|bid).*)$/.test(field)),
    )
  }

  drop(): void {
    for (const session of this.sessions.keys()) session.drop()
  }

  fail(message: string): void {
    for (const session of this.sessions.keys()) session.fail(message)
  }

  get state() {
    const sessions = [...this.sessions.keys()]
    return { connections: sessions.length, subscriptions: sessions.flatMap((own) => [...own.subscriptions.values()]) }
  }
}
