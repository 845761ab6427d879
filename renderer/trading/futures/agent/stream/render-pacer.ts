/** Up to this length every piece is shown at once. */
const UNPACED_LENGTH = 1000
/** A text of 20,000 characters is redrawn four times a second. */
const PAUSE_MS_PER_CHARACTER = 1 / 80

/**
 * Every rendering covers the whole text so far. Pausing in proportion to its length keeps the cost per second level,
 * however long a reply grows.
 */
export function createRenderPacer() {
  let pause: ReturnType<typeof setTimeout> | undefined
  let waiting: { render: () => void; length: number } | undefined

  function endPause() {
    clearTimeout(pause)
    const job = waiting
    pause = undefined
    waiting = undefined
    return job
  }

  function request(render: () => void, length: number): void {
    if (pause !== undefined) {
      waiting = { render, length }
      return
    }
    render()
    if (length <= UNPACED_LENGTH) return
    pause = setTimeout(() => {
      const job = endPause()
      if (job) request(job.render, job.length)
    }, length * PAUSE_MS_PER_CHARACTER)
  }

  return { request, flush: () => endPause()?.render() }
}
