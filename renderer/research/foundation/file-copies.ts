/** Of one choice of files. */
const MOST_IN_MEMORY = 32 * 2 ** 20

/**
 * The chosen files as they are now. The browser refuses to read a file that has been written to since it was chosen, and
 * a running log is by the time its upload begins. Large files are not copied: they can be read if they stay unchanged
 * until then.
 */
export function copyFiles(chosen: readonly File[]): Promise<File[]> {
  let room = MOST_IN_MEMORY
  const copy = async (file: File): Promise<File> => {
    const { name, type, size } = file
    if (size > room) return file
    room -= size
    // The upload of one that cannot be read finds out why.
    return file.arrayBuffer().then(
      (content) => new File([content], name, { type }),
      () => file,
    )
  }
  return Promise.all(chosen.map(copy))
}
