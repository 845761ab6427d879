/*
 * Checks which fields `dropMistypedFields` converts, removes or leaves alone.
 */
import { expect, test } from 'vitest'
import { dropMistypedFields } from './field-types'

// The number 7 becomes text as a `username`, stays as an `id` and is removed as `code`. A null
// list of records is removed too.
test.each<[object, object]>([
  [{ user: { username: 7, id: 7 } }, { user: { username: '7', id: 7 } }],
  [{ items: [{ model_name: {}, created_at: [], run_count: {} }] }, { items: [{}] }],
  [{ code: 7, content: {} }, {}],
  [
    { turn: { messages: [null, { id: 'm' }], runs: 'x', asset_references: null } },
    { turn: { messages: [{ id: 'm' }] } },
  ],
])('%j reads as %j', (body, read) => expect(dropMistypedFields(body)).toStrictEqual(read))

test('nulls, gaps in a series and free-form records stay as they came', () => {
  const body = {
    description: null,
    series: [{ data: [1, null] }],
    parameters_draft: { name: 7, code: [1] },
    native_events: [{ message: { content: [] } }],
  }
  // The function edits its argument, so without the clone `body` would be compared with itself.
  expect(dropMistypedFields(structuredClone(body))).toStrictEqual(body)
})
