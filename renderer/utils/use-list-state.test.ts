/*
 * Drives `useListState` with reads that succeed, fail or hang, and checks the rows, the loading
 * flag and the failure text after each step. The outcome that a load returns is compared as well,
 * since a stale response must be reported as such and leave the state alone. Retries matter most
 * here: they run the last remembered read again with its own merge.
 */
import { expect, test } from 'vitest'
import { useListState } from './use-list-state'

const textOf = (error: unknown) => (error as Error).message
const fail = (text: string) => () => Promise.reject(new Error(text))

test('a failed read keeps the rows, and the retry repeats that read, not an earlier one', async () => {
  const list = useListState<number[]>([], textOf)
  const sent: number[] = []
  let isAway = false
  // `isAway` is looked up when the read runs, so the very same read can fail first and succeed on
  // the retry.
  const readPage = (page: number) => async () => {
    sent.push(page)
    return isAway ? Promise.reject(new Error('away')) : [page]
  }
  const append = (rows: number[]) => [...list.data, ...rows]
  await list.load(readPage(1), append)
  isAway = true
  expect(await list.load(readPage(2), append)).toBe('failed')
  expect(list).toMatchObject({ data: [1], loading: false, failure: 'away' })

  isAway = false
  const retried = list.retry()
  expect(list.loading).toBe(true)
  await retried
  expect(list).toMatchObject({ data: [1, 2], loading: false, failure: '' })
  expect(sent).toEqual([1, 2, 2])
})

test('a poll shows no loading, and its outcome ends that of a hung load', async () => {
  const list = useListState('', textOf)
  const take = (text: string) => text
  void list.load(() => new Promise<string>(() => undefined), take)
  // A refresh aborts nothing until it succeeds. Its failure alone ends the loading, though the
  // hung load is still in flight.
  await list.refresh(fail('no response'), take)
  expect(list).toMatchObject({ loading: false, failure: 'no response' })
  await list.refresh(async () => 'polled', take)
  expect(list).toMatchObject({ data: 'polled', loading: false, failure: '' })
})

test('a load that hangs can be repeated, and is stale from then on', async () => {
  const list = useListState('', textOf)
  const responses: ((text: string) => void)[] = []
  const load = list.load(
    () => new Promise<string>((resolve) => responses.push(resolve)),
    (text) => text,
  )
  const repeated = list.retry()
  // Both resolvers exist already without an await, because a load calls its read synchronously.
  // Index 0 is the first load, which the retry has aborted.
  responses[1]('new')
  responses[0]('old')
  expect({ load: await load, repeated: await repeated, data: list.data }).toEqual({
    load: 'stale',
    repeated: 'loaded',
    data: 'new',
  })
})

test('a cleared list forgets its failure, and a late response of it changes nothing', async () => {
  const list = useListState<string[]>([], textOf)
  await list.load(fail('of the old account'), () => [])
  let respond!: (rows: string[]) => void
  const late = list.load(
    () => new Promise<string[]>((resolve) => (respond = resolve)),
    (rows) => rows,
  )
  list.clear()
  respond(['old'])
  expect(await late).toBe('stale')
  expect(list).toMatchObject({ data: [], loading: false, failure: '' })
  // Clearing also drops the remembered read, so there is nothing to repeat, not even the one that
  // failed for the old account.
  expect(await list.retry()).toBeUndefined()
})
