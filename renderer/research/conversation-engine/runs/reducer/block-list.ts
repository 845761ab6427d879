import type { ProcessItem, TimelineBlock } from '@/renderer/research/foundation/records/conversation-run'

type Block = ProcessItem | TimelineBlock

/** An index for per-event lookups, so that an event's cost does not grow with the run's length. */
interface Index {
  places: Map<string, number>
  running: Set<string>
  /** Block ids of each assistant message, and of the images of each tool call, in timeline order. */
  owned: Map<string, string[]>
  /** True when every message's blocks are sorted by content index. */
  isOrdered: boolean
}

/** The index belongs to the newest version of a list; reusing an older version builds a new index. */
const indexes = new WeakMap<readonly Block[], Index>()

const messageKey = (messageId: string) => `message:${messageId}`
const imagesKey = (callId: string) => `images:${callId}`

function ownerOf(block: Block): string | undefined {
  if ('message_id' in block && block.message_id) return messageKey(block.message_id)
  return 'tool_call_id' in block && block.tool_call_id && block.kind === 'image'
    ? imagesKey(block.tool_call_id)
    : undefined
}

/** Position within its owner; images keep their arrival order. */
const contentIndexOf = (block: Block) => ('message_id' in block && block.message_id && block.content_index) || 0

function createIndex(blocks: readonly Block[], isOrdered = false): Index {
  const index: Index = { places: new Map(), running: new Set(), owned: new Map(), isOrdered }
  blocks.forEach((block, place) => enter(index, block, place))
  return index
}

function enter(index: Index, block: Block, place: number): void {
  if (!index.places.has(block.id)) index.places.set(block.id, place)
  if (block.status === 'running') index.running.add(block.id)
  const owner = ownerOf(block)
  if (owner === undefined) return
  const ids = index.owned.get(owner)
  if (ids) ids.push(block.id)
  else index.owned.set(owner, [block.id])
}

/** A copy-on-write view of a record's blocks while an event is applied. */
export class BlockList<T extends Block> {
  private index: Index
  /** Pending changes, so that the list is copied only once. */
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
    return this.ownedBy(messageKey(messageId))
  }

  imagesOf(callId: string): T[] {
    return this.ownedBy(imagesKey(callId))
  }

  append(block: T): T {
    const owner = ownerOf(block)
    const before = owner === undefined ? undefined : this.ownedBy(owner).at(-1)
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

  /** Sorts each message's blocks by content order, within the slots they occupy. */
  sortMessages(): void {
    if (this.index.isOrdered) return
    const list = [...this.all]
    for (const ids of this.index.owned.values()) {
      const places = ids.map((id) => this.index.places.get(id)!)
      const blocks = places.map((place) => this.list[place])
      blocks.sort((a, b) => contentIndexOf(a) - contentIndexOf(b))
      places.forEach((place, at) => (list[place] = blocks[at]))
    }
    this.replace(list, true)
  }

  private ownedBy(owner: string): T[] {
    return (this.index.owned.get(owner) ?? []).map((id) => this.find(id)!)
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
