import { nextTick } from 'vue'

/** Stands in for a request whose responses the test gives by hand, in any order. */
export function pendingCalls<Result, Args extends unknown[] = unknown[]>() {
  const calls: { args: Args; resolve(result: Result): Promise<void>; reject(error: unknown): Promise<void> }[] = []
  const request = (...args: Args) =>
    new Promise<Result>((resolve, reject) => {
      calls.push({
        args,
        resolve(result) {
          resolve(result)
          return settle()
        },
        reject(error) {
          reject(error)
          return settle()
        },
      })
    })
  return { calls, request }
}

/** Lets promise chains and watchers run, also under fake timers. */
export async function settle(): Promise<void> {
  for (let turn = 0; turn < 10; turn++) await nextTick()
}
