/*
 * Copies and merges plain data from research events without changing its inputs. A merge descends
 * while both sides hold records and otherwise replaces the old member with a cleaned copy. Lists
 * under the key `candidates` are the exception: their entries are matched by identifier and merged
 * one by one.
 */
import { scalarText, isRecord } from '@/renderer/utils/values'
import type { PlainObject } from '../records/plain-object'

/** Keys that could pollute a prototype: never copied, merged or traversed. */
export const RESERVED_KEYS: ReadonlySet<string> = new Set(['__proto__', 'prototype', 'constructor'])

const CANDIDATE_KEYS = ['trial_id', 'id', 'run_id', 'candidate_index', 'index']

export function cleanCopy(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(cleanCopy)
  if (!isRecord(value)) return value
  const copy: PlainObject = {}
  // Reserved keys are dropped at every depth, as the recursion passes through here for nested
  // records and arrays too.
  for (const key of Object.keys(value)) if (!RESERVED_KEYS.has(key)) copy[key] = cleanCopy(value[key])
  return copy
}

/**
 * Reads own members only, so an inherited name such as "toString" gives undefined.
 */
export const memberOf = (value: PlainObject, key: string): unknown =>
  Object.hasOwn(value, key) ? value[key] : undefined

/** Deep-merges the source over the target; arrays are replaced whole. */
export function mergeResearchValue(target: PlainObject, source: PlainObject): PlainObject {
  // A shallow copy: members that the source doesn't mention stay shared with the target.
  const merged = { ...target }
  for (const key of Object.keys(source)) {
    if (RESERVED_KEYS.has(key)) continue
    merged[key] = mergeMember(key, memberOf(merged, key), source[key])
  }
  return merged
}

function mergeMember(key: string, current: unknown, incoming: unknown): unknown {
  return isRecord(current) && isRecord(incoming)
    ? mergeResearchValue(current, incoming)
    : replaceMember(key, current, incoming)
}

/** Tuning candidates keep fields that an update omits; every other field is replaced. */
export function replaceMember(key: unknown, current: unknown, incoming: unknown): unknown {
  return key === 'candidates' && Array.isArray(current) && Array.isArray(incoming)
    ? mergeCandidates(current, incoming)
    : cleanCopy(incoming)
}

function mergeCandidates(current: unknown[], incoming: unknown[]): unknown[] {
  // The incoming list decides order and length. With [{id: 'a', x: 1}, {id: 'b'}] known, an
  // incoming [{id: 'a', y: 2}] gives [{id: 'a', x: 1, y: 2}], and 'b' is gone.
  const known = new Map(current.filter(isRecord).map((candidate) => [candidateKey(candidate), candidate]))
  return incoming.map((candidate) => {
    const key = isRecord(candidate) ? candidateKey(candidate) : ''
    // Candidates without an identifier all share the empty key, so they must not be matched with
    // each other.
    const earlier = key === '' ? undefined : known.get(key)
    return earlier && isRecord(candidate) ? mergeResearchValue(earlier, candidate) : cleanCopy(candidate)
  })
}

const candidateKey = (candidate: PlainObject): string =>
  scalarText(
    CANDIDATE_KEYS.map((key) => memberOf(candidate, key)).find((value) => value !== undefined && value !== null),
  )
