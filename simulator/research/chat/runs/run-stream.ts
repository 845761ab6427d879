import { PassThrough } from 'node:stream'
import type { RunEvent } from './run-events'

/** A one-time failure of a run's event stream, at the event with sequence number `at`. */
export interface StreamFault {
  at: number
  /** The event is not sent, so the next one leaves a gap. */
  lose?: boolean
  /** This many of the latest events are sent again. */
  repeat?: number
  /** The connection closes; with "broken", in the middle of the event. */
  drop?: boolean | 'broken'
  /** The next connection gets this status. */
  refuse?: number
}

const block = (event: RunEvent) => `data: ${JSON.stringify(event)}\n\n`

export class RunStream {
  private readonly subscribers = new Set<PassThrough>()
  private readonly refusals: number[] = []

  constructor(private readonly faults: StreamFault[]) {}

  /** The status of a connection that is to fail. */
  refusal = (): number | undefined => this.refusals.shift()

  /** Replays the missed events, then streams new ones. */
  subscribe(missed: RunEvent[], hasEnded: boolean): PassThrough {
    const subscriber = new PassThrough()
    for (const event of missed) subscriber.write(block(event))
    if (hasEnded) return subscriber.end()
    this.subscribers.add(subscriber)
    return subscriber.on('close', () => this.subscribers.delete(subscriber))
  }

  send(event: RunEvent, events: RunEvent[]): void {
    const at = this.faults.findIndex((fault) => fault.at === event.seq)
    const { lose, repeat = 0, drop, refuse }: Partial<StreamFault> = at < 0 ? {} : this.faults.splice(at, 1)[0]
    if (refuse) this.refusals.push(refuse)
    if (this.subscribers.size === 0) return
    if (drop === 'broken') return this.breakOff(block(event))
    const blocks = lose ? '' : block(event) + (repeat > 0 ? events.slice(-repeat).map(block).join('') : '')
    for (const subscriber of this.subscribers) subscriber.write(blocks)
    if (drop) this.end()
  }

  end(): void {
    for (const subscriber of this.subscribers) subscriber.end()
  }

  private breakOff(text: string): void {
    for (const subscriber of this.subscribers) {
      subscriber.write(text.slice(0, text.length / 2), () => subscriber.destroy(new Error('The connection broke')))
    }
  }
}
