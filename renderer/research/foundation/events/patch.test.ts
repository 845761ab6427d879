/*
 * Checks patch operations and the application of whole events as plain function calls, without a
 * connection. A table runs lists of operations against the same three rows, with undefined as the
 * expected result of a rejected patch. The later tests pass the shared rows without cloning them,
 * so they rely on patches leaving their input alone.
 */
import { expect, test } from 'vitest'
import { applyPatchOps } from './patch'
import { applyResearchEvent } from './research-event'

const rows = [
  { id: 'a', n: 1 },
  { id: 'b', n: 2 },
  { id: 'c', n: 3 },
]
const keyed = (change: object) => ({
  op: 'keyed',
  path: ['rows'],
  key: 'id',
  updates: [],
  inserts: [],
  remove: [],
  ...change,
})
const idsOf = (value: unknown) => (value as { rows: { id: string }[] } | undefined)?.rows.map(({ id }) => id)

// An operation may be named by op, type or kind. An index equal to the length extends the list, so
// 3 is valid for three rows and 4 would leave a gap. An append must start exactly where the list
// ends: offset 4 means that one was missed, 2 that one came twice.
test.each<[string, unknown[], unknown]>([
  [
    'set within lists and records',
    [{ op: 'set', path: ['rows', 1, 'n'], value: 9 }],
    { rows: [rows[0], { id: 'b', n: 9 }, rows[2]] },
  ],
  ['set at the end of a list', [{ type: 'set', path: ['rows', 3], value: 0 }], { rows: [...rows, 0] }],
  ['set beyond the end', [{ op: 'set', path: ['rows', 4], value: 0 }], undefined],
  ['set through a member that is not there', [{ op: 'set', path: ['x', 'y'], value: 1 }], undefined],
  ['set of everything', [{ kind: 'set', path: [], value: { more: true } }], { rows, more: true }],
  ['unset an element', [{ op: 'unset', path: ['rows', 0] }], { rows: rows.slice(1) }],
  ['unset a member', [{ op: 'unset', path: ['rows'] }], {}],
  ['append where the list ends', [{ op: 'append', path: ['rows'], offset: 3, items: [1] }], { rows: [...rows, 1] }],
  ['append that was missed', [{ op: 'append', path: ['rows'], offset: 4, items: [1] }], undefined],
  ['append that came twice', [{ op: 'append', path: ['rows'], offset: 2, items: [1] }], undefined],
  ['append to nothing', [{ op: 'append', path: ['log'], offset: 0, items: [1] }], { rows, log: [1] }],
  ['trim nothing', [{ op: 'trim', path: ['rows'], count: 0 }], { rows }],
  ['trim', [{ op: 'trim', path: ['rows'], count: 2 }], { rows: [rows[2]] }],
  ['trim more than there is', [{ op: 'trim', path: ['rows'], count: 4 }], undefined],
  ['a path into the prototype', [{ op: 'set', path: ['constructor', 'x'], value: 1 }], undefined],
  ['an unknown operation', [{ op: 'move', path: ['rows'] }], undefined],
  ['one bad operation among good ones', [{ op: 'set', path: ['x'], value: 1 }, null], undefined],
  ['an update of a key that is not there', [keyed({ updates: [{ id: 'z', ops: [] }] })], undefined],
  [
    'an insert of a key that is there',
    [keyed({ inserts: [{ id: 'a', m: 0 }], remove: ['b', 'c'] })],
    { rows: [{ id: 'a', n: 1, m: 0 }] },
  ],
  [
    'an update with operations of its own',
    [keyed({ updates: [{ id: 'c', ops: [{ op: 'set', path: ['n'], value: 5 }] }], remove: ['a', 'b'] })],
    { rows: [{ id: 'c', n: 5 }] },
  ],
])('%s', (_, ops, after) => {
  const before = structuredClone({ rows })
  expect(applyPatchOps(before, ops)).toEqual(after)
  // Catches an operation that gives the right result but changes its input on the way.
  expect(before).toEqual({ rows })
})

test('keyed elements take the given order, the others after them', () => {
  expect(idsOf(applyPatchOps({ rows }, [keyed({ order: ['b', 'a'] })]))).toEqual(['b', 'a', 'c'])
})

test('a key changed between two keyed operations is found under its new value', () => {
  const update = (id: string) => keyed({ updates: [{ id, ops: [{ op: 'set', path: ['n'], value: 0 }] }] })
  const rename = { op: 'set', path: ['rows', 0, 'id'], value: 'z' }
  // The list in this result already has cached key positions, which the two patches below must not
  // misuse.
  const once = applyPatchOps({ rows }, [update('a')])!
  expect(idsOf(applyPatchOps(once, [update('a'), rename, update('z')]))).toEqual(['z', 'b', 'c'])
  // The rename works on a copy of the list that has no cached positions, so a is looked up among
  // z, b and c, and its absence fails the whole patch.
  expect(applyPatchOps(once, [rename, update('a')])).toBeUndefined()
})

test('candidates keep fields that an update omits, and unchanged parts are shared', () => {
  const value = { candidates: [{ trial_id: 1, score: 2 }, { trial_id: 2 }], rows }
  // Trial 2 is missing from the new list and goes; trial 1 keeps its score although the update
  // does not mention it.
  const next = applyPatchOps(value, [{ op: 'set', path: ['candidates'], value: [{ trial_id: 1, state: 'done' }] }])
  expect(next?.candidates).toEqual([{ trial_id: 1, score: 2, state: 'done' }])
  // Compares identity: the path touches candidates alone, so rows must be the same array and not
  // an equal copy.
  expect(next?.rows).toBe(rows)
})

const event = { protocol: 2, id: 'r', kind: 'factor_analysis', event: 'snapshot', cursor: '2', base_cursor: null }

test('a new attempt keeps only what identifies the run', () => {
  const current = { id: 'r', title: 'T', attempt_id: 1, metrics: { ic: 1 }, result_versions: { metrics: 3 } }
  // The attempt goes from 1 to 2, so this plain snapshot acts as a reset: id and title stay, while
  // the metrics and their versions go.
  const snapshot = { ...event, value: { attempt_id: 2, status: 'running' } }
  expect(applyResearchEvent(current, '1', snapshot)).toEqual({
    value: { id: 'r', title: 'T', attempt_id: 2, status: 'running' },
    cursor: '2',
    reset: true,
    ignored: false,
  })
  // Without an attempt in the snapshot there is nothing to compare, so it is merged and the
  // metrics stay.
  expect(applyResearchEvent(current, '1', { ...snapshot, value: { status: 'running' } })).toMatchObject({
    value: { ...current, status: 'running' },
    reset: false,
  })
})

test('keys that could pollute a prototype are never copied', () => {
  // JSON.parse creates __proto__ as an ordinary own member; in an object literal it would set the
  // prototype instead.
  const value = JSON.parse('{"a":{"__proto__":{"admin":true},"b":1}}') as object
  const result = applyResearchEvent({}, null, { ...event, value })
  expect(result?.value.a).toEqual({ b: 1 })
  // This read also follows the prototype chain, where an assigned __proto__ would have put admin.
  expect((result?.value.a as { admin?: boolean }).admin).toBeUndefined()
})

test.each([
  ['protocol', { protocol: 1 }],
  ['run', { id: 'other' }],
  ['kind', { kind: 'strategy_backtest' }],
  ['name', { event: 'message' }],
  ['base', { event: 'patch', base_cursor: '0', ops: [] }],
  ['attempt', { event: 'patch', base_cursor: '1', ops: [{ op: 'set', path: ['attempt_id'], value: 2 }] }],
])('an event with the wrong %s is not applied', (_, wrong) => {
  // Each case breaks one condition. The attempt case has the right base cursor, so it is the
  // touched field that gets it refused.
  expect(applyResearchEvent({}, '1', { ...event, value: {}, ...wrong }, 'r', 'factor_analysis')).toBeUndefined()
})
