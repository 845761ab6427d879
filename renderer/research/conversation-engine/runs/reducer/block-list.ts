import type { ProcessItem, TimelineBlock } from '../record'

type Block = ProcessItem | TimelineBlock

/** Answers what every event asks, so that an event costs the same however long its run has grown. */
interface Index {
  places: Map<string, number>
  running: Set<string>
  /** Block ids of each assistant message, in timeline order. */
  ofMessage: Map<string, string[]>
  /** The blocks of every message stand by their content index. */
  isOrdered: boolean
}

/** The index belongs to the newest version of a list; an older version that is taken up again gets its own. */
const indexes = new WeakMap<readonly Block[], Index>()

const messageOf = (block: Block) => ('message_id' in block ? block.message_id : undefined)
const contentIndexOf = (block: Block) => ('content_index' in block && block.content_index) || 0

function createIndex(blocks: readonly Block[], isOrdered = false): Index {
  const index: Index = { places: new Map(), running: new Set(), ofMessage: new Map(), isOrdered }
  blocks.forEach((block, place) => enter(index, block, place))
  return index
}

function enter(index: Index, block: Block, place: number): void {
  if (!index.places.has(block.id)) index.places.set(block.id, place)
  if (block.status === 'running') index.running.add(block.id)
  const message = messageOf(block)
  if (message === undefined) return
  const ids = index.ofMessage.get(message)
  if (ids) ids.push(block.id)
  else index.ofMessage.set(message, [block.id])
}

/** The blocks of one record while an event works on them. The list it began with stays as it is. */
export class BlockList<T extends Block> {
  private index: Index
  /** What the event did so far, so that the list is copied once and at its final length. */
  private readonly changed = new Map<number, T>()
  private added: T[] = []

  constructor(private list: readonly T[]) {
    this.index = indexes.get(list) ?? createIndex(list)
    indexes.delete(list)
  }

  /** The new version of the list, or the old one when nothing changed. */
  finish(): readonly T[] {
    indexes.set(this.all, this.index)
    return this.list
  }

  get all(): readonly T[] {
    if (this.added.length === 0 && this.changed.size === 0) return this.list
    const list = this.list.concat(this.added)
    for (const [place, block] of this.changed) list[place] = block
    this.added = []
    this.changed.clear()
    this.list = list
    return list
  }

  get last(): T | undefined {
    return this.at(this.length - 1)
  }

  find(id: string): T | undefined {
    const place = this.index.places.get(id)
    return place === undefined ? undefined : this.at(place)
  }

  /** In list order. */
  running(): T[] {
    if (this.index.running.size === 0) return []
    const places = [...this.index.running].map((id) => this.index.places.get(id)!)
    return places.sort((a, b) => a - b).map((place) => this.at(place)!)
  }

  ofMessage(messageId: string): T[] {
    return (this.index.ofMessage.get(messageId) ?? []).map((id) => this.find(id)!)
  }

  append(block: T): T {
    const message = messageOf(block)
    const before = message === undefined ? undefined : this.ofMessage(message).at(-1)
    if (before && contentIndexOf(before) > contentIndexOf(block)) this.index.isOrdered = false
    enter(this.index, block, this.length)
    this.added.push(block)
    return block
  }

  change(block: T, changes: Partial<T>): T {
    const next = { ...block, ...changes }
    const place = this.index.places.get(block.id)!
    if (place < this.list.length) this.changed.set(place, next)
    else this.added[place - this.list.length] = next
    if (next.status === 'running') this.index.running.add(block.id)
    else this.index.running.delete(block.id)
    return next
  }

  remove(blocks: readonly T[]): void {
    if (blocks.length > 0) this.replace(this.all.filter((block) => !blocks.includes(block)))
  }

  /** Puts the blocks of each message, within the places they hold, in the order of the message. */
  sortMessages(): void {
    if (this.index.isOrdered) return
    const list = [...this.all]
    for (const ids of this.index.ofMessage.values()) {
      const places = ids.map((id) => this.index.places.get(id)!)
      const blocks = places.map((place) => this.list[place])
      blocks.sort((a, b) => contentIndexOf(a) - contentIndexOf(b))
      places.forEach((place, at) => (list[place] = blocks[at]))
    }
    this.replace(list, true)
  }

  private get length(): number {
    return this.list.length + this.added.length
  }

  private at(place: number): T | undefined {
    const { length } = this.list
    return place < length ? (this.changed.get(place) ?? this.list[place]) : this.added[place - length]
  }

  private replace(list: readonly T[], isOrdered = this.index.isOrdered): void {
    this.list = list
    this.index = createIndex(list, isOrdered)
  }
}
