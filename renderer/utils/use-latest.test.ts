/*
 * Settles overlapping reads by hand, in an order that a real backend could produce, and checks
 * which results `useLatest` hands on. A stale read must resolve to undefined and have its signal
 * aborted, while a current one passes on its result or its error. Both ways of reading are
 * covered: the plain call aborts earlier reads at once, `refresh` only when it succeeds.
 */
import { effectScope } from 'vue'
import { expect, test } from 'vitest'
import { useLatest } from './use-latest'

/** A read that the test settles by hand. */
function slow<T>() {
  let resolve!: (response: T) => void
  let reject!: (error: Error) => void
  let signal!: AbortSignal
  const promise = new Promise<T>((...ends) => ([resolve, reject] = ends))
  // The signal is known only once the read has been called; `aborted()` throws before that.
  const read = (given: AbortSignal) => {
    signal = given
    return promise
  }
  return { read, resolve, reject, aborted: () => signal.aborted }
}

test('an older response never reaches the caller, even when it comes last or fails', async () => {
  const latest = useLatest()
  const [first, second, third] = [slow<string>(), slow<string>(), slow<string>()]
  const responses = [latest(first.read), latest(second.read), latest(third.read)]
  expect({ firstAborted: first.aborted(), secondAborted: second.aborted(), thirdAborted: third.aborted() }).toEqual({
    firstAborted: true,
    secondAborted: true,
    thirdAborted: false,
  })

  // The newest settles first, so both older ones end after their abort, one by success and one by
  // failure.
  third.resolve('third')
  first.resolve('first')
  second.reject(new Error('late failure'))
  expect(await Promise.all(responses)).toEqual([undefined, undefined, 'third'])
})

test('a failure of the newest read reaches the caller', async () => {
  const read = slow()
  const response = useLatest()(read.read)
  read.reject(new Error('backend away'))
  await expect(response).rejects.toThrow('backend away')
})

test('unmounting aborts the read in flight', async () => {
  const scope = effectScope()
  // The scope plays the part of a component: `useLatest` registers its clean-up only when created
  // inside one.
  const latest = scope.run(useLatest)!
  const read = slow<string>()
  const response = latest(read.read)
  scope.stop()
  expect(read.aborted()).toBe(true)
  read.resolve('too late')
  expect(await response).toBeUndefined()
})

test('a refresh lets earlier reads finish until it has succeeded itself', async () => {
  const latest = useLatest()
  const [first, failing, hung, last] = [slow<string>(), slow<string>(), slow<string>(), slow<string>()]
  const results = [first, failing, hung, last].map(({ read }) => latest.refresh(read))
  failing.reject(new Error('timeout'))
  await expect(results[1]).rejects.toThrow('timeout')
  first.resolve('first')
  expect(await results[0]).toBe('first')
  last.resolve('last')
  expect(await results[3]).toBe('last')
  // The success of `last` has aborted this read. That of `first` had not, since a refresh aborts
  // only reads begun before it.
  hung.resolve('stale')
  expect(hung.aborted()).toBe(true)
  expect(await results[2]).toBeUndefined()
})
