/*
 * Checks how the response checkers treat good, wrapped, empty and wrong bodies, and which fields a
 * reader removes. Resolved promises take the place of requests, so no server is needed.
 */
import { expect, test } from 'vitest'
import { ApiError } from '../errors/api-error'
import { readAsset } from './readers/assets'
import { readRun } from './readers/runs'
import { expectLists, expectRecord, expectTunings } from './responses'

const run = { id: 'r' }
const readRuns = (body: unknown) => expectLists<{ runs: object[] }>(Promise.resolve(body), { runs: readRun })

// Entries that are not records are dropped, a list inside `items` is unwrapped, and null counts as
// an empty list.
test.each([
  [{ runs: [null, run, 'x'] }, [run]],
  [{ runs: { items: [run] } }, [run]],
  [{ runs: null }, []],
])('%j yields its records', async (body, runs) => expect(await readRuns(body)).toEqual({ runs }))

// `{ runs: {} }` fails although `{ runs: null }` does not: a record without a list in `items` is a
// wrong value, not an absent one.
test.each([[null], [undefined], [[run]], [{ runs: 'x' }], [{ runs: {} }]])('%j is a failed request', (body) =>
  expect(readRuns(body)).rejects.toBeInstanceOf(ApiError),
)

test.each([[[run]], [{ tunings: [run] }], [{ tasks: [run] }]])('tunings are read from %j', async (body) =>
  expect(await expectTunings(Promise.resolve(body))).toEqual([run]),
)

test('a field of a wrong type counts as not sent; what the client does not read stays as it came', async () => {
  const untouched = {
    description: null,
    parameters_draft: { name: 7, code: [1], label: {} },
    factor_binding: { factor_id: 7 },
    future_title: { zh: '动量' },
  }
  // Only `id` stays as it is: the title becomes '2024', `code`, `updated_at` and `latest_run` are
  // removed, and the null diagnostic is dropped.
  const sent = { id: 7, title: 2024, code: 7, updated_at: {}, latest_run: 'x', validation: { diagnostics: [null, {}] } }
  const asset = await expectRecord(Promise.resolve({ ...sent, ...untouched }), readAsset)
  // `toStrictEqual` also fails when a removed field is left behind as undefined.
  expect(asset).toStrictEqual({ id: 7, title: '2024', validation: { diagnostics: [{}] }, ...untouched })
})
