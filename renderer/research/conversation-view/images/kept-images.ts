import { readToken } from '@/renderer/research/foundation/requests/core'

const MOST_BYTES = 64 * 2 ** 20

/** The pictures shown last, newest at the end. A row that scrolls back into view shows its own without a request. */
const images = new Map<string, Blob>()
let owner = ''

/** Those of the present login alone. */
function ownImages(): typeof images {
  const token = readToken() ?? ''
  if (token !== owner) images.clear()
  owner = token
  return images
}

export function keptImage(id: string): Blob | undefined {
  const image = ownImages().get(id)
  if (image) keepImage(id, image)
  return image
}

export function keepImage(id: string, image: Blob): void {
  const kept = ownImages()
  kept.delete(id)
  kept.set(id, image)
  let bytes = [...kept.values()].reduce((sum, { size }) => sum + size, 0)
  for (const [oldest, { size }] of kept) {
    if (bytes <= MOST_BYTES) return
    kept.delete(oldest)
    bytes -= size
  }
}

export const dropImage = (id: string) => void images.delete(id)
