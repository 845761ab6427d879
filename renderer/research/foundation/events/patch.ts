import type { PlainObject } from '../records/plain-object'
import { isRecord } from '@/renderer/utils/values'
import { changeKeyedList } from './keyed-list'
import { cleanCopy, memberOf, mergeResearchValue, replaceMember, RESERVED_KEYS } from './values'

type Path = (string | number)[]
type Container = PlainObject | unknown[]

const isCount = (value: unknown): value is number => Number.isInteger(value) && (value as number) >= 0
const isContainer = (value: unknown): value is Container => typeof value === 'object' && value !== null

const isPatchPath = (value: unknown): value is Path =>
  Array.isArray(value) && value.every((step) => (typeof step === 'string' ? !RESERVED_KEYS.has(step) : isCount(step)))

/** The value with the operations applied in order, or undefined when any of them is invalid. */
export const applyPatchOps = (value: PlainObject, ops: readonly unknown[]): PlainObject | undefined =>
  new Patch().apply(value, ops)

/**
 * Applies one patch, copy-on-write: each container on a changed path is copied once and then mutated in place, so the
 * cost depends on the operations and not on the size of the value.
 */
class Patch {
  private readonly copies = new WeakSet<Container>()

  apply(value: PlainObject, ops: readonly unknown[]): PlainObject | undefined {
    let result: PlainObject | undefined = this.copyOf(value)
    for (const op of ops) {
      result = result && this.applyOne(result, op)
      if (!result) return undefined
    }
    return result
  }

  private copyOf<C extends Container>(container: C): C {
    if (this.copies.has(container)) return container
    const copy = (Array.isArray(container) ? [...container] : { ...container }) as C
    this.copies.add(copy)
    return copy
  }

  private applyOne(root: PlainObject, op: unknown): PlainObject | undefined {
    if (!isRecord(op) || !isPatchPath(op.path)) return undefined
    const name = op.op ?? op.type ?? op.kind
    if (op.path.length === 0) {
      return name === 'set' && isRecord(op.value) ? this.copyOf(mergeResearchValue(root, op.value)) : undefined
    }
    const parent = this.copyPathToParent(root, op.path)
    const last = op.path[op.path.length - 1]
    if (!parent || !fits(parent, last)) return undefined
    return this.change(parent, last, name, op) ? root : undefined
  }

  /** Copies every container down to the parent of the path's last key. */
  private copyPathToParent(root: PlainObject, path: Path): Container | undefined {
    let parent: Container = root
    for (const step of path.slice(0, -1)) {
      const child = read(parent, step)
      if (!isContainer(child)) return undefined
      const copy = this.copyOf(child)
      write(parent, step, copy)
      parent = copy
    }
    return parent
  }

  private change(parent: Container, last: string | number, name: unknown, op: PlainObject): boolean {
    const current = read(parent, last)
    switch (name) {
      case 'set':
        write(parent, last, replaceMember(last, current, op.value))
        return true
      case 'unset':
        if (Array.isArray(parent)) parent.splice(last as number, 1)
        else delete parent[last]
        return true
      case 'append': {
        const list = current ?? []
        // Any other length means that an append was missed or duplicated.
        if (!Array.isArray(list) || !Array.isArray(op.items) || list.length !== op.offset) return false
        const longer = this.copyOf(list)
        for (const item of op.items) longer.push(cleanCopy(item))
        write(parent, last, longer)
        return true
      }
      case 'trim': {
        if (!Array.isArray(current) || !isCount(op.count) || op.count > current.length) return false
        if (op.count > 0) write(parent, last, current.slice(op.count))
        return true
      }
      case 'keyed': {
        const list = Array.isArray(current)
          ? changeKeyedList(current, op, (element, ops) => this.apply(element, ops))
          : undefined
        if (list) write(parent, last, list)
        return list !== undefined
      }
      default:
        return false
    }
  }
}

/** Arrays take an index that leaves no gap; records take a string key. */
const fits = (container: Container, step: string | number) =>
  Array.isArray(container) ? typeof step === 'number' && step <= container.length : typeof step === 'string'

function read(container: Container, step: string | number): unknown {
  if (!fits(container, step)) return undefined
  return Array.isArray(container) ? container[step as number] : memberOf(container, step as string)
}

function write(container: Container, step: string | number, value: unknown): void {
  ;(container as PlainObject)[step] = value
}
