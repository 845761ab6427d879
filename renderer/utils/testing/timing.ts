/** Milliseconds of the fastest round, after one round to warm up. */
export function bestOf(rounds: number, run: () => void): number {
  const times = Array.from({ length: rounds + 1 }, () => {
    const start = performance.now()
    run()
    return performance.now() - start
  })
  return Math.min(...times.slice(1))
}

/** Runs the step once in each of the next frames. */
export async function everyFrame(frames: number, step: (frame: number) => void): Promise<void> {
  for (let frame = 0; frame < frames; frame++) {
    step(frame)
    await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)))
  }
}
