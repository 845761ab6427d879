/** Runs the task for each item in order, two at once. The first failure rejects, and no further item is started. */
export async function twoAtATime<Item>(items: Iterable<Item>, task: (item: Item) => Promise<unknown>): Promise<void> {
  const waiting = [...items]
  async function work(): Promise<void> {
    try {
      while (waiting.length > 0) await task(waiting.shift()!)
    } finally {
      waiting.length = 0
    }
  }
  await Promise.all([work(), work()])
}
