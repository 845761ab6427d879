import { effectScope } from 'vue'
import { expect, test } from 'vitest'
import { useLatest } from './use-latest'

/** A read that ends only when told to, as a slow server would have it. */
function slow<T>() {
  let resolve!: (answer: T) => void
  let reject!: (error: Error) => void
  let signal!: AbortSignal
  const promise = new Promise<T>((...ends) => ([resolve, reject] = ends))
  const read = (given: AbortSignal) => {
    signal = given
    return promise
  }
  return { read, resolve, reject, aborted: () => signal.aborted }
}

test('an older answer never reaches the caller, even when it comes last or fails', async () => {
  const latest = useLatest()
  const [first, second, third] = [slow<string>(), slow<string>(), slow<string>()]
  const answers = [latest(first.read), latest(second.read), latest(third.read)]
  expect([first.aborted(), second.aborted(), third.aborted()]).toEqual([true, true, false])

  third.resolve('third')
  first.resolve('first')
  second.reject(new Error('late failure'))
  expect(await Promise.all(answers)).toEqual([undefined, undefined, 'third'])
})

test('a failure of the newest read is the caller’s to show', async () => {
  const read = slow()
  const answer = useLatest()(read.read)
  read.reject(new Error('backend away'))
  await expect(answer).rejects.toThrow('backend away')
})

test('leaving the component drops the read in flight', async () => {
  const scope = effectScope()
  const latest = scope.run(useLatest)!
  const read = slow<string>()
  const answer = latest(read.read)
  scope.stop()
  expect(read.aborted()).toBe(true)
  read.resolve('too late')
  expect(await answer).toBeUndefined()
})
