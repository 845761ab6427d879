/*
 * Changes a list of records that are addressed by the value of one key field. An operation that
 * just updates goes through an index of positions, cached per list; any other, or a list without a
 * usable index, is rebuilt through a map from key to element. Both ways return a new list, and an
 * invalid operation gives undefined instead of a partial change.
 */
import { scalarText, isRecord } from '@/renderer/utils/values'
import type { PlainObject } from '../records/plain-object'
import { cleanCopy, memberOf, mergeResearchValue } from './values'

type ApplyOps = (value: PlainObject, ops: readonly unknown[]) => PlainObject | undefined

/** Caches the key positions of each list. Lists are immutable, so an entry never goes stale. */
const knownPlaces = new WeakMap<unknown[], { key: string; places: Map<string, number> }>()

const isTextList = (value: unknown): value is string[] =>
  Array.isArray(value) && value.every((item) => typeof item === 'string')

/**
 * An empty string stands for "no key", as for an element that is not a record.
 */
const keyOf = (element: unknown, key: string): string => (isRecord(element) ? scalarText(memberOf(element, key)) : '')

/** Applies a keyed operation to a list; undefined when the operation is invalid. */
export function changeKeyedList(list: unknown[], op: PlainObject, applyOps: ApplyOps): unknown[] | undefined {
  const { key, updates = [], inserts = [], remove = [], order } = op
  const hasOrder = order !== undefined && order !== null
  if (typeof key !== 'string' || !Array.isArray(updates) || !Array.isArray(inserts) || !isTextList(remove)) {
    return undefined
  }
  if (hasOrder && !isTextList(order)) return undefined
  // Inserts, removals and an order can move elements, so they rule out the index.
  const places = inserts.length > 0 || remove.length > 0 || hasOrder ? undefined : placesOf(list, key)
  if (places) return updateInPlace(list, key, places, updates, applyOps)

  const elements = new Map<string, PlainObject>()
  for (const element of list) {
    const id = keyOf(element, key)
    // Elements without a key are dropped. Of duplicates the last one stays, at the place of the
    // first: a1, b, a2 becomes a2, b.
    if (id !== '') elements.set(id, element as PlainObject)
  }
  // Removals run first, so an id that is both removed and inserted starts afresh at the end.
  // Updates run last and can reach elements just inserted.
  for (const id of remove) elements.delete(id)
  for (const insert of inserts) {
    const id = keyOf(insert, key)
    if (id === '') return undefined
    const present = elements.get(id)
    elements.set(id, (present ? mergeResearchValue(present, insert) : cleanCopy(insert)) as PlainObject)
  }
  for (const update of updates) {
    const id = keyOf(update, 'id')
    const changed = updated(elements.get(id), update, applyOps)
    if (!changed) return undefined
    // Stored under its earlier id even if the update changed the key, so the order refers to ids
    // before the updates.
    elements.set(id, changed)
  }
  return hasOrder ? inOrder(elements, order as string[]) : [...elements.values()]
}

const updated = (element: unknown, update: unknown, applyOps: ApplyOps): PlainObject | undefined =>
  isRecord(element) && isRecord(update) && Array.isArray(update.ops) ? applyOps(element, update.ops) : undefined

/** No index for a list with missing or duplicate keys; it has to be normalized first. */
function placesOf(list: unknown[], key: string): Map<string, number> | undefined {
  const known = knownPlaces.get(list)
  if (known?.key === key) return known.places
  const places = new Map(list.map((element, place) => [keyOf(element, key), place]))
  if (places.size < list.length || places.has('')) return undefined
  knownPlaces.set(list, { key, places })
  return places
}

/** Fast path for live runs: a few of many rows change and none moves. */
function updateInPlace(
  list: unknown[],
  key: string,
  places: Map<string, number>,
  updates: unknown[],
  applyOps: ApplyOps,
): unknown[] | undefined {
  const next = [...list]
  let keysHold = true
  for (const update of updates) {
    const id = keyOf(update, 'id')
    const place = places.get(id)
    const changed = place === undefined ? undefined : updated(next[place], update, applyOps)
    if (!changed) return undefined
    next[place!] = changed
    keysHold &&= keyOf(changed, key) === id
  }
  // The positions hold for the new list too, unless an update rewrote a key; the next lookup then
  // builds a new index.
  if (keysHold) knownPlaces.set(next, { key, places })
  return next
}

/**
 * Ids not in the order share the place after its end, and the stable sort keeps their sequence.
 * With order b, a, the elements a, b, c get places 1, 0, 2 and come out as b, a, c.
 */
function inOrder(elements: Map<string, PlainObject>, order: string[]): PlainObject[] {
  const places = new Map(order.map((id, place) => [id, place]))
  const placeOf = (id: string) => places.get(id) ?? order.length
  return [...elements].sort(([a], [b]) => placeOf(a) - placeOf(b)).map(([, element]) => element)
}
