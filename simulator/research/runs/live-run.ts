import { PassThrough } from 'node:stream'

export type Value = Record<string, unknown>

export interface PatchOp {
  op: 'set' | 'append'
  path: (string | number)[]
  value?: unknown
  items?: unknown[]
  /** Filled in here. */
  offset?: number
}

/** Operations that set these members of the record, or of what lies at `path` in it. */
export const setting = (members: Value, path: PatchOp['path'] = []): PatchOp[] =>
  Object.entries(members).map(([name, value]) => ({ op: 'set', path: [...path, name], value }))

/** One moment in the life of a run, `after` milliseconds from the one before. */
export interface RunStep {
  after?: number
  /** Changes the record. */
  ops?: PatchOp[]
  /** Resets the record. */
  reset?: Value
  result_versions?: Value
  terminal?: boolean
  /** The followers never hear of this change, so the next one leaves a gap. */
  lost?: boolean
  /** The line ends, in the middle of an event where that is asked for. */
  drop?: boolean | 'broken'
  /** The next connection gets this status. */
  refuse?: number
}

/** A run whose record changes while others follow it. A script of steps begins with the first of them. */
export class LiveRun {
  /** What was sent, by the cursor that it led to. */
  private readonly history = [{ cursor: 'c0', text: '' }]
  private readonly followers = new Set<PassThrough>()
  private readonly refusals: number[] = []
  private hasStarted = false
  hasEnded = false

  constructor(
    private readonly kind: string,
    private readonly id: string,
    public value: Value,
    private readonly steps: RunStep[] = [],
  ) {}

  /** The status of a connection that the script refuses. */
  refusal = (): number | undefined => this.refusals.shift()

  /** What came after the cursor, or the whole record, and then every change. */
  follow(cursor: string | undefined): PassThrough {
    const follower = new PassThrough()
    const last = this.history.findIndex((sent) => sent.cursor === cursor)
    if (last < 0) follower.write(this.whole(cursor === undefined ? 'snapshot' : 'reset'))
    for (const { text } of last < 0 ? [] : this.history.slice(last + 1)) follower.write(text)
    if (this.hasEnded) return follower.end()
    this.followers.add(follower)
    follower.on('close', () => this.followers.delete(follower))
    if (!this.hasStarted) void this.play()
    return follower
  }

  private async play(): Promise<void> {
    this.hasStarted = true
    for (const step of this.steps) {
      await new Promise((next) => setTimeout(next, step.after ?? 0).unref())
      if (step.refuse) this.refusals.push(step.refuse)
      if (step.reset || step.ops) this.change(step)
      if (step.drop) this.drop(step.drop === 'broken')
    }
  }

  change({ reset, ops = [], result_versions: versions, terminal = false, lost = false }: RunStep): void {
    const base_cursor = this.cursor
    const cursor = `c${this.history.length}`
    this.value = structuredClone(reset ?? this.value)
    for (const op of ops) applyTo(this.value, op)
    if (versions) this.value.result_versions = { ...(this.value.result_versions as Value), ...versions }
    this.hasEnded = terminal
    const patch = { base_cursor, ops, result_versions: versions, terminal }
    const message = reset ? this.whole('reset', cursor) : this.block('patch', cursor, patch)
    const text = lost ? '' : message
    this.history.push({ cursor, text })
    for (const follower of this.followers) follower.write(text)
    if (terminal) this.drop(false)
  }

  drop(isBroken: boolean): void {
    for (const follower of this.followers) {
      if (!isBroken) follower.end()
      else follower.write('event: patch\ndata: {"protocol":2,"i', () => follower.destroy(new Error('The line broke')))
    }
    this.followers.clear()
  }

  /** The connections stay open but carry nothing more, as after a change of network. */
  silence(): void {
    this.followers.clear()
  }

  private get cursor(): string {
    return this.history[this.history.length - 1].cursor
  }

  private whole(event: 'snapshot' | 'reset', cursor = this.cursor): string {
    const { value, hasEnded: terminal } = this
    return this.block(event, cursor, { base_cursor: null, value, result_versions: value.result_versions, terminal })
  }

  private block(event: string, cursor: string, fields: object): string {
    const data = { protocol: 2, id: this.id, kind: this.kind, cursor, source_seq: Number(cursor.slice(1)), ...fields }
    return `event: ${event}\nid: ${cursor}\ndata: ${JSON.stringify(data)}\n\n`
  }
}

function applyTo(value: Value, op: PatchOp): void {
  const parent = op.path.slice(0, -1).reduce<Value>((place, step) => place[step] as Value, value)
  const last = op.path[op.path.length - 1]
  if (op.op === 'set') {
    parent[last] = op.value
    return
  }
  parent[last] ??= []
  const list = parent[last] as unknown[]
  op.offset = list.length
  list.push(...(op.items ?? []))
}
