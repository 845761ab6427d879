import { computed, onMounted, onUnmounted, shallowRef, watch, type Ref } from 'vue'
import type { ConversationEntry } from '@/renderer/research/conversation-engine/runs/logical-turns'
import { isCloseTo, isRendered, layRows, type ListWindow } from './virtual-rows'

export interface VirtualListOptions {
  entries: () => readonly ConversationEntry[]
  viewport: () => HTMLElement | null
  /** Changes with the conversation. */
  scopeKey: () => unknown
  /** Preserves the scroll position; without it the list compensates for rows above the viewport itself. */
  onRowsResized?: () => void
  list: Readonly<Ref<HTMLElement | null>>
}

const UNMEASURED_VIEWPORT_PX = 900

const TOP: ListWindow = { start: 0, height: UNMEASURED_VIEWPORT_PX }

/** Row heights of the last conversation, kept across visits to other pages. */
const known = { scope: undefined as unknown, heights: new Map<string, number>(), view: TOP }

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
export function useVirtualList({ entries, viewport, scopeKey, onRowsResized, list }: VirtualListOptions) {
  const { heights } = known
  const elements = new Map<string, HTMLElement>()
  /** Incremented to re-render with newly measured heights. */
  const layout = shallowRef(0)
  let isStale = false
  const view = shallowRef(known.view)
  /** During a scroll this is a frame behind: creating a row and laying it out are too much for one frame. */
  const laidOutView = shallowRef(known.view)
  let frame = 0

  const rows = computed(() => {
    void layout.value
    return layRows(entries(), heights)
  })
  // Most scrolled frames bring no new row, and then nothing renders.
  const shown = computed<ListRow[]>((before) => {
    const next = rows.value.map((row) => {
      const hasContent = isRendered(row, view.value)
      const isLaidOut = hasContent && isRendered(row, laidOutView.value)
      return { id: row.id, entry: row.entry, hasContent, standInHeight: isLaidOut ? undefined : row.size }
    })
    return before?.length === next.length && next.every((row, at) => isSameRow(row, before[at])) ? before : next
  })

  function measureWindow(): void {
    frame = 0
    if (isStale) layout.value++
    isStale = false
    const container = viewport()
    if (!container || !list.value) return
    // How far the list's top is scrolled out of view.
    const start = container.getBoundingClientRect().top - list.value.getBoundingClientRect().top
    const height = container.clientHeight || UNMEASURED_VIEWPORT_PX
    const before = view.value
    if (start !== before.start || height !== before.height) view.value = known.view = { start, height }
    laidOutView.value = isCloseTo(before, view.value) ? before : view.value
    if (laidOutView.value !== view.value) requestWindow()
  }

  function requestWindow(): void {
    frame ||= requestAnimationFrame(measureWindow)
  }

  const isAboveView = (id: string) =>
    rows.value.some((row) => row.id === id && row.position + row.size < view.value.start)

  function take(measured: readonly { element: HTMLElement; height: number }[]): void {
    let correction = 0
    let hasChanged = false
    for (const { element, height } of measured) {
      const id = idOf(element)
      const isCurrent = elements.get(id) === element && element.dataset.virtualVisible === 'true'
      const known = heights.get(id)
      if (!isCurrent || !(height > 0 && height < Infinity) || Math.abs(height - (known ?? 0)) < 0.5) continue
      if (!onRowsResized && known !== undefined && isAboveView(id)) correction += height - known
      heights.set(id, height)
      hasChanged = true
    }
    if (!hasChanged) return
    isStale = true
    const container = viewport()
    if (correction !== 0 && container) container.scrollTop += correction
    onRowsResized?.()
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

  function measureRows(): void {
    const visible = [...elements.values()].filter(({ dataset }) => dataset.virtualVisible === 'true')
    take(visible.map((element) => ({ element, height: element.getBoundingClientRect().height })))
    requestWindow()
  }

  /** Ref callback for each row element. */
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
    scopeKey,
    (scope) => {
      if (scope === known.scope) return
      Object.assign(known, { scope, view: TOP })
      view.value = laidOutView.value = TOP
      heights.clear()
      layout.value++
      requestWindow()
    },
    { immediate: true },
  )
  watch(
    entries,
    () => {
      const held = new Set(rows.value.map(({ id }) => id))
      for (const id of heights.keys()) if (!held.has(id)) heights.delete(id)
      measureRows()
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
