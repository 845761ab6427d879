import { computed, onMounted, onUnmounted, shallowRef, watch, type Ref } from 'vue'
import type { ConversationEntry } from '@/renderer/research/conversation-engine/runs/logical-turns'
import { heightOf, isRendered, layRows, type ListWindow, type VirtualRow } from './virtual-rows'

export interface VirtualListOptions {
  entries: () => readonly ConversationEntry[]
  viewport: () => HTMLElement | null
  /** Changes with the conversation. */
  scopeKey: () => unknown
  /** Preserves the scroll position; without it the list compensates for rows above the viewport itself. */
  onRowsResized?: () => void
  /**
   * An empty element that gives the list its height. Restyling the list itself would make the scrollbar layer scan all
   * its content at every streamed line.
   */
  spacer: Readonly<Ref<HTMLElement | null>>
}

const UNMEASURED_VIEWPORT_PX = 900

const TOP: ListWindow = { start: 0, height: UNMEASURED_VIEWPORT_PX }

/** Row heights of the last conversation, kept across visits to other pages. */
const known = { scope: undefined as unknown, heights: new Map<string, number>(), view: TOP }

const idOf = ({ dataset }: HTMLElement) => dataset.virtualKey!

/** Tracks measured row heights and which rows to render. */
export function useVirtualList({ entries, viewport, scopeKey, onRowsResized, spacer }: VirtualListOptions) {
  const { heights } = known
  const elements = new Map<string, HTMLElement>()
  /** Incremented to re-render with newly measured heights. */
  const layout = shallowRef(0)
  let isStale = false
  const view = shallowRef(known.view)
  let frame = 0

  const rows = computed(() => {
    void layout.value
    return layRows(entries(), heights)
  })
  const shown = computed(() => rows.value.map((row) => ({ ...row, isShown: isRendered(row, view.value) })))

  function measureWindow(): void {
    frame = 0
    if (isStale) layout.value++
    isStale = false
    const container = viewport()
    if (!container || !spacer.value) return
    // How far the list's top is scrolled out of view.
    const start = container.getBoundingClientRect().top - spacer.value.getBoundingClientRect().top
    const height = container.clientHeight || UNMEASURED_VIEWPORT_PX
    if (start !== view.value.start || height !== view.value.height) view.value = known.view = { start, height }
  }

  function requestWindow(): void {
    frame ||= requestAnimationFrame(measureWindow)
  }

  function take(measured: readonly { element: HTMLElement; height: number }[]): void {
    const before = new Map(layRows(entries(), heights).map((row) => [row.id, row]))
    let correction = 0
    let hasChanged = false
    for (const { element, height } of measured) {
      const id = idOf(element)
      const isCurrent = elements.get(id) === element && element.dataset.virtualVisible === 'true'
      const known = heights.get(id)
      if (!isCurrent || !(height > 0 && height < Infinity) || Math.abs(height - (known ?? 0)) < 0.5) continue
      const isAbove = known !== undefined && (before.get(id)?.position ?? 0) + known < view.value.start
      if (isAbove && !onRowsResized) correction += height - known
      heights.set(id, height)
      hasChanged = true
    }
    if (!hasChanged) return
    isStale = true
    place(layRows(entries(), heights))
    const container = viewport()
    if (correction !== 0 && container) container.scrollTop += correction
    onRowsResized?.()
    requestWindow()
  }

  /** Before the next render, so that rows never overlap. */
  function place(current: readonly VirtualRow[]): void {
    if (spacer.value) spacer.value.style.height = `${heightOf(current)}px`
    for (const { id, position, size } of current) {
      const element = elements.get(id)
      if (!element) continue
      element.style.top = `${position}px`
      if (element.dataset.virtualVisible !== 'true') element.style.height = `${size}px`
    }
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
    place(rows.value)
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
      view.value = TOP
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
