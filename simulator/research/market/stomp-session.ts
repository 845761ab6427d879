/*
 * Speaks the STOMP protocol over one WebSocket: it splits incoming text into frames, keeps the
 * table of subscriptions and writes messages for them. A client must connect before any other
 * frame, or it gets an error and is closed. Everything outgoing passes through one write method,
 * where the feed's flags can mute or delay it. Heartbeat timers start on connecting and end when
 * the socket closes.
 */
import type { WebSocket } from 'ws'
import { burstsOf } from '../../slowness'

const HEARTBEAT_MS = 10_000
/**
 * Newest first, because the first match wins: a client offering "1.0,1.1" gets 1.1.
 */
const VERSIONS = ['1.2', '1.1', '1.0']

type Headers = Record<string, string | undefined>

/** The broker's side of one STOMP connection, for a client that only subscribes. */
export class StompSession {
  /** Destinations by subscription id. */
  readonly subscriptions = new Map<string, string>()
  private isConnected = false
  /**
   * The start of a frame whose closing NUL has not arrived yet.
   */
  private unread = ''
  private sentMessages = 0
  private lastHeard = Date.now()
  private readonly timers: NodeJS.Timeout[] = []

  constructor(
    private readonly socket: WebSocket,
    private readonly feed: { isSilent: boolean; isSlow: boolean },
  ) {
    socket.on('message', (data: Buffer) => this.receive(data.toString()))
    socket.on('error', () => socket.terminate())
    socket.on('close', () => this.timers.forEach(clearInterval))
  }

  /**
   * The subscription should still be in the map, since its destination goes into the header.
   * Message ids count across all subscriptions of the connection.
   */
  publish(subscription: string, body: string): void {
    const destination = this.subscriptions.get(subscription)
    const id = String(++this.sentMessages)
    this.send('MESSAGE', { subscription, destination, 'message-id': id, 'content-type': 'application/json' }, body)
  }

  /** After an ERROR frame the broker must close the connection. */
  fail(message: string): void {
    // Line breaks, colons and backslashes have a meaning in STOMP headers, so they become spaces.
    this.send('ERROR', { message: message.replace(/[\r\n:\\]/g, ' ') })
    this.socket.close()
  }

  drop(): void {
    this.socket.terminate()
  }

  private receive(text: string): void {
    this.lastHeard = Date.now()
    const frames = (this.unread + text).split('\0')
    // The last piece has no NUL yet and waits for more text. Trimming it drops heartbeat line
    // breaks, which would otherwise pile up.
    this.unread = frames.pop()!.trimStart()
    for (const frame of frames) {
      // Only the part before the blank line is read; bodies are ignored. Headers split at their
      // first colon, so "a:b:c" gives the value "b:c".
      const [command, ...lines] = frame
        .trimStart()
        .split(/\r?\n\r?\n/, 1)[0]
        .split(/\r?\n/)
      // Of a repeated header the first counts.
      const headers = Object.fromEntries(lines.reverse().map((line) => line.split(/:(.*)/, 2))) as Headers
      this.handle(command, headers)
    }
  }

  private handle(command: string, headers: Headers): void {
    const { id, destination, receipt } = headers
    if (command === 'CONNECT' || command === 'STOMP') return this.connect(headers)
    if (!this.isConnected) return this.fail('not connected')
    // Reusing an id replaces its destination. A SUBSCRIBE without id or destination falls through
    // to the error branch.
    if (command === 'SUBSCRIBE' && id && destination) this.subscriptions.set(id, destination)
    else if (command === 'UNSUBSCRIBE' && id) this.subscriptions.delete(id)
    else if (command !== 'DISCONNECT') return this.fail(`unexpected frame ${command}`)
    // The receipt must go out before a DISCONNECT closes the socket.
    if (receipt) this.send('RECEIPT', { 'receipt-id': receipt })
    if (command === 'DISCONNECT') this.socket.close()
  }

  private connect(headers: Headers): void {
    const version = VERSIONS.find((own) => (headers['accept-version'] ?? '1.0').split(',').includes(own))
    if (!version) return this.fail('no common protocol version')
    if (!headers.host) return this.fail('the host header is required')
    this.isConnected = true
    this.send('CONNECTED', { version, 'heart-beat': `${HEARTBEAT_MS},${HEARTBEAT_MS}` })

    // The client names first the interval at which it can send, then the one at which it wants to
    // receive. Zero stays zero and starts no timer; 5000 is raised to 10000.
    const [theirs, ours] = (headers['heart-beat'] ?? '0,0')
      .split(',')
      .map((ms) => Number(ms) && Math.max(+ms, HEARTBEAT_MS))
    if (ours) this.timers.push(setInterval(() => this.write('\n'), ours))
    // Any incoming data counts as a sign of life. At an interval of 10 seconds, the connection is
    // dropped at the first check after more than 30 silent seconds.
    const dropWhenSilent = () => {
      if (Date.now() - this.lastHeard > 3 * theirs) this.drop()
    }
    if (theirs) this.timers.push(setInterval(dropWhenSilent, theirs))
  }

  private send(command: string, headers: Headers, body = ''): void {
    const lines = Object.entries(headers).map(([name, value]) => `${name}:${value}\n`)
    this.write(`${command}\n${lines.join('')}\n${body}\0`)
  }

  private readonly sendLater = burstsOf((texts: string[]) => texts.forEach((text) => this.socket.send(text)))

  /**
   * The flags are read on every write, so a change affects open connections at once. Silence also
   * swallows heartbeats and errors, while the socket itself stays open.
   */
  private write(text: string): void {
    if (this.feed.isSilent) return
    if (this.feed.isSlow) this.sendLater(text)
    else this.socket.send(text)
  }
}
