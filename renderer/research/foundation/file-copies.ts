/** Of one choice of files, while they wait for their turn. */
const MOST_IN_MEMORY = 32 * 2 ** 20

/** Gives the file's copy, to be asked for right before it is sent. Rejects as soon as the signal is aborted. */
export type FileCopy = (signal: AbortSignal) => Promise<File>

/**
 * Copies of the chosen files, so that none is sent half as it was and half as somebody has changed it on the way. The
 * browser refuses to read a file that has been written to since it was chosen, and a running log is by the time its
 * upload begins: so what fits into memory is copied at once, and the rest file by file.
 */
export function copyFiles(chosen: readonly File[]): FileCopy[] {
  let room = MOST_IN_MEMORY
  return chosen.map((file) => {
    const isEarly = file.size <= room
    if (isEarly) room -= file.size
    const early = isEarly ? copyOf(file) : undefined
    // The upload of one that cannot be read finds out why.
    const read = async () => (await early) ?? (await copyOf(file)) ?? file
    return async (signal) => {
      signal.throwIfAborted()
      return Promise.race([read(), rejection(signal)])
    }
  })
}

const copyOf = (file: File): Promise<File | undefined> =>
  file.arrayBuffer().then(
    (content) => new File([content], file.name, { type: file.type }),
    () => undefined,
  )

/** A slow drive may take long for a file that nobody wants any more. */
const rejection = (signal: AbortSignal) =>
  new Promise<never>((_, reject) => signal.addEventListener('abort', () => reject(signal.reason)))
