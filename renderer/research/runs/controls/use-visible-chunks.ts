import { useEventListener } from '@vueuse/core'
import { computed, onScopeDispose, shallowReactive, type ObjectDirective } from 'vue'

const CHUNK_LENGTH = 40
/** Beyond the view, so that a scroll or an arrow key finds the next chunk in place. */
const MARGIN = '400px'

interface Size {
  width: number
  height: number
}

/**
 * Splits a long list into chunks, each in an element of its own, and tells which of them are near the view. A box of the
 * same size stands in for each of the others, whose items need not be rendered. With `isPrinted` all of them are, in one
 * chunk: nothing scrolls on paper.
 */
export function useVisibleChunks<Item>(items: () => readonly Item[], itemSize: Size, isPrinted = false) {
  const near = shallowReactive(new Set<number>())
  const sizes = new Map<number, Size>()
  const elements = new Set<Element>()
  const placeOf = (element: Element) => Number((element as HTMLElement).dataset.chunk)
  const isInUse = (chunk: Element) =>
    chunk.contains(document.activeElement) || getSelection()?.containsNode(chunk, true) === true

  const observer = new IntersectionObserver(
    (entries) => {
      for (const { target, isIntersecting, boundingClientRect } of entries) {
        const at = placeOf(target)
        // In a hidden tab nothing has a size, and the list keeps its place.
        const isHidden = boundingClientRect.width === 0
        if (isIntersecting) near.add(at)
        else if (near.has(at) && !isHidden && !isInUse(target)) {
          sizes.set(at, boundingClientRect)
          near.delete(at)
        }
      }
    },
    { scrollMargin: MARGIN } as IntersectionObserverInit,
  )
  onScopeDispose(() => observer.disconnect())

  // Text that is selected from one item to another is copied whole, also where the user has scrolled past it.
  useEventListener(document, 'selectionchange', () => {
    const { anchorNode, focusNode } = getSelection() ?? {}
    const ends = [anchorNode, focusNode].map((end) => [...elements].find((chunk) => end && chunk.contains(end)))
    if (!ends[0] || !ends[1]) return
    const [from, to] = ends.map((chunk) => placeOf(chunk!)).sort((a, b) => a - b)
    for (let at = from + 1; at < to; at++) near.add(at)
  })

  const chunks = computed(() => {
    const all = items()
    const chunkLength = isPrinted ? all.length : CHUNK_LENGTH
    const length = Math.ceil(all.length / chunkLength)
    return Array.from({ length }, (_, at) => {
      const first = at * chunkLength
      const own = all.slice(first, first + chunkLength)
      const { width, height } = sizes.get(at) ?? {
        width: own.length * itemSize.width,
        height: own.length * itemSize.height,
      }
      // The Home and End keys lead to the first and the last item.
      const isRendered = near.has(at) || at === 0 || at === length - 1
      return { at, first, items: isRendered ? own : [], standIn: { width: `${width}px`, height: `${height}px` } }
    })
  })

  /** The directive of each chunk's element. */
  const vChunk: ObjectDirective<HTMLElement, number> = {
    mounted(element, { value }) {
      element.dataset.chunk = String(value)
      elements.add(element)
      observer.observe(element)
    },
    unmounted(element) {
      elements.delete(element)
      observer.unobserve(element)
    },
  }
  return { chunks, vChunk }
}
