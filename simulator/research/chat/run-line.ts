import { PassThrough } from 'node:stream'
import type { RunEvent } from './run-events'

/** What goes wrong between a run and its followers, once: when the event of this number is told. */
export interface LineTrouble {
  at: number
  /** It never leaves, so the next one leaves a gap. */
  lose?: boolean
  /** So many of the last events come again. */
  repeat?: number
  /** The line ends, in the middle of the event where that is asked for. */
  drop?: boolean | 'broken'
  /** The next connection gets this status. */
  refuse?: number
}

const block = (event: RunEvent) => `data: ${JSON.stringify(event)}\n\n`

export class RunLine {
  private readonly followers = new Set<PassThrough>()
  private readonly refusals: number[] = []

  constructor(private readonly troubles: LineTrouble[]) {}

  /** The status of a connection that is to fail. */
  refusal = (): number | undefined => this.refusals.shift()

  /** First what was missed, then every event as it is told. */
  follow(missed: RunEvent[], hasEnded: boolean): PassThrough {
    const follower = new PassThrough()
    for (const event of missed) follower.write(block(event))
    if (hasEnded) return follower.end()
    this.followers.add(follower)
    return follower.on('close', () => this.followers.delete(follower))
  }

  send(event: RunEvent, told: RunEvent[]): void {
    const at = this.troubles.findIndex((trouble) => trouble.at === event.seq)
    const { lose, repeat = 0, drop, refuse }: Partial<LineTrouble> = at < 0 ? {} : this.troubles.splice(at, 1)[0]
    if (refuse) this.refusals.push(refuse)
    if (this.followers.size === 0) return
    if (drop === 'broken') return this.tear(block(event))
    const blocks = lose ? '' : block(event) + (repeat > 0 ? told.slice(-repeat).map(block).join('') : '')
    for (const follower of this.followers) follower.write(blocks)
    if (drop) this.end()
  }

  end(): void {
    for (const follower of this.followers) follower.end()
  }

  private tear(text: string): void {
    for (const follower of this.followers) {
      follower.write(text.slice(0, text.length / 2), () => follower.destroy(new Error('The line broke')))
    }
  }
}
