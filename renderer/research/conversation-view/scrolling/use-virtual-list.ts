import { computed, onMounted, onUnmounted, shallowRef, watch, type Ref } from 'vue'
import type { ConversationEntry } from '@/renderer/research/conversation-engine/runs/logical-turns'
import type { ConversationPlace } from './conversation-place'
import { isCloseTo, isRendered, layRows, UNMEASURED } from './virtual-rows'

export interface VirtualListOptions {
  entries: () => readonly ConversationEntry[]
  viewport: () => HTMLElement | null
  /** Another one means another conversation. */
  place: () => ConversationPlace
  /** Preserves the scroll position. */
  onRowsResized: () => void
  list: Readonly<Ref<HTMLElement | null>>
}

const idOf = ({ dataset }: HTMLElement) => dataset.virtualKey!

interface ListRow {
  id: string
  entry: ConversationEntry
  /** The height of the box that stands in for a row out of view; absent while the row is laid out. */
  standInHeight?: number
  hasContent: boolean
}

const isSameRow = (a: ListRow, b: ListRow) =>
  a.entry === b.entry && a.standInHeight === b.standInHeight && a.hasContent === b.hasContent

/**
 * Tracks measured row heights and which rows to render. The rows stay in normal flow: placing them from the size
 * observer would resize their ancestors after those were reported, which the browser raises as an error.
 */
export function useVirtualList({ entries, viewport, place, onRowsResized, list }: VirtualListOptions) {
  const elements = new Map<string, HTMLElement>()
  /** Incremented to re-render with newly measured heights. */
  const layout = shallowRef(0)
  let isStale = false
  /** During a scroll this is a frame behind: creating a row and laying it out are too much for one frame. */
  const laidOutView = shallowRef(place().window)
  let frame = 0

  const rows = computed(() => {
    void layout.value
    return layRows(entries(), place().heights)
  })
  // Most scrolled frames bring no new row, and then nothing renders.
  const shown = computed<ListRow[]>((before) => {
    const { window } = place()
    const next = rows.value.map((row) => {
      const hasContent = isRendered(row, window)
      const isLaidOut = hasContent && isRendered(row, laidOutView.value)
      return { id: row.id, entry: row.entry, hasContent, standInHeight: isLaidOut ? undefined : row.size }
    })
    return before?.length === next.length && next.every((row, at) => isSameRow(row, before[at])) ? before : next
  })

  function measureWindow(): void {
    // The size observer reports after this frame's callbacks what has already moved the rows.
    readHeights()
    frame = 0
    if (isStale) layout.value++
    isStale = false
    const container = viewport()
    if (!container || !list.value) return
    // How far the list's top is scrolled out of view.
    const start = container.getBoundingClientRect().top - list.value.getBoundingClientRect().top
    const height = container.clientHeight || UNMEASURED.height
    const before = place().window
    if (start !== before.start || height !== before.height) place().window = { start, height }
    const { window } = place()
    laidOutView.value = isCloseTo(before, window) ? before : window
    if (laidOutView.value !== window) requestWindow()
  }

  function requestWindow(): void {
    frame ||= requestAnimationFrame(measureWindow)
  }

  function take(measured: readonly { element: HTMLElement; height: number }[]): void {
    const { heights } = place()
    let hasChanged = false
    for (const { element, height } of measured) {
      const id = idOf(element)
      const isCurrent = elements.get(id) === element && element.dataset.virtualVisible === 'true'
      if (!isCurrent || !(height > 0 && height < Infinity)) continue
      if (Math.abs(height - (heights.get(id) ?? 0)) < 0.5) continue
      heights.set(id, height)
      hasChanged = true
    }
    if (!hasChanged) return
    isStale = true
    onRowsResized()
    requestWindow()
  }

  const sizes = new ResizeObserver((changes) =>
    take(
      changes.map(({ target, borderBoxSize }) => ({
        element: target as HTMLElement,
        height: borderBoxSize?.[0]?.blockSize ?? (target as HTMLElement).getBoundingClientRect().height,
      })),
    ),
  )

  function readHeights(): void {
    const visible = [...elements.values()].filter(({ dataset }) => dataset.virtualVisible === 'true')
    take(visible.map((element) => ({ element, height: element.getBoundingClientRect().height })))
  }

  function measureRows(): void {
    readHeights()
    requestWindow()
  }

  /** The directive of each row element. */
  const vRow = {
    mounted(element: HTMLElement) {
      elements.set(idOf(element), element)
      sizes.observe(element)
    },
    unmounted(element: HTMLElement) {
      sizes.unobserve(element)
      if (elements.get(idOf(element)) === element) elements.delete(idOf(element))
    },
  }

  watch(
    place,
    ({ window }) => {
      laidOutView.value = window
      requestWindow()
    },
    { flush: 'sync' },
  )
  watch(
    entries,
    () => {
      const { heights } = place()
      const held = new Set(rows.value.map(({ id }) => id))
      for (const id of heights.keys()) if (!held.has(id)) heights.delete(id)
      measureRows()
      // Rows that are not laid out are not measured, but move the others.
      onRowsResized()
    },
    { flush: 'post' },
  )
  watch(
    viewport,
    (container, _, onCleanup) => {
      container?.addEventListener('scroll', requestWindow, { passive: true })
      onCleanup(() => container?.removeEventListener('scroll', requestWindow))
      requestWindow()
    },
    { immediate: true },
  )
  onMounted(measureRows)
  onUnmounted(() => {
    cancelAnimationFrame(frame)
    sizes.disconnect()
  })

  return { rows: shown, vRow }
}
