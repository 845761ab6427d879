import { expect, test } from 'vitest'
import { ApiError } from '../errors/api-error'
import { expectLists, expectTunings } from './responses'

const run = { id: 'r' }
const readRuns = (body: unknown) => expectLists<{ runs: object[] }>(Promise.resolve(body), 'runs')

test.each([
  [{ runs: [null, run, 'x'] }, [run]],
  [{ runs: { items: [run] } }, [run]],
  [{ runs: null }, []],
])('%j yields its records', async (body, runs) => expect(await readRuns(body)).toEqual({ runs }))

test.each([[null], [undefined], [[run]], [{ runs: 'x' }], [{ runs: {} }]])('%j is a failed request', (body) =>
  expect(readRuns(body)).rejects.toBeInstanceOf(ApiError),
)

test.each([[[run]], [{ tunings: [run] }], [{ tasks: [run] }]])('tunings are read from %j', async (body) =>
  expect(await expectTunings(Promise.resolve(body))).toEqual([run]),
)
