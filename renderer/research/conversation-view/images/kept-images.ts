import { readToken } from '@/renderer/research/foundation/requests/core'

const MOST_BYTES = 64 * 2 ** 20

/** The pictures shown last. A row that scrolls back into view shows its own at once. */
export function createKeptImages<Image>(bytesOf: (image: Image) => number) {
  /** The newest at the end. */
  const images = new Map<string, Image>()
  let owner = ''

  /** Those of the present login alone. */
  function ownImages(): typeof images {
    const token = readToken() ?? ''
    if (token !== owner) images.clear()
    owner = token
    return images
  }

  function keep(id: string, image: Image): void {
    const kept = ownImages()
    kept.delete(id)
    kept.set(id, image)
    let bytes = [...kept.values()].reduce((sum, each) => sum + bytesOf(each), 0)
    for (const [oldest, each] of kept) {
      if (bytes <= MOST_BYTES) return
      kept.delete(oldest)
      bytes -= bytesOf(each)
    }
  }

  function find(id: string): Image | undefined {
    const image = ownImages().get(id)
    if (image) keep(id, image)
    return image
  }

  return { keep, find, drop: (id: string) => void images.delete(id) }
}
