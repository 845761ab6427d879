/*
 * Holds the sidebar's width and collapsed state and changes them by drag, keys or double click. A
 * drag moves only `dragged`; `stored` is written when it ends, so a cancelled drag falls back to
 * the earlier width. Collapsing is saved at once, even during a drag. `measure` refreshes the font
 * size and the maximum width, on which the conversions between pixels and rem and the clamping
 * rely.
 */
import { useMutationObserver, useResizeObserver } from '@vueuse/core'
import { computed, onMounted, onUnmounted, reactive, ref, type Ref } from 'vue'
import { rootFontSize } from './sidebar-storage'
import {
  measureSidebarMaxWidth,
  readCollapsed,
  readWidth,
  SIDEBAR_WIDTH as WIDTH,
  writeCollapsed,
  writeWidth,
} from './sidebar-width'

const KEY_STEP_PX = 20

interface Drag {
  pointerId: number
  x: number
  left: number
  from: number
  last: number
  cursor: string
  userSelect: string
}

/** Width and collapsed state of the sidebar, and the handle on its edge. Widths are in rem. */
export function useSidebarResize(sidebar: Readonly<Ref<HTMLElement | null>>, onFold: () => void) {
  const isCollapsed = ref(readCollapsed())
  const stored = ref(readWidth())
  const dragged = ref<number | null>(null)
  const limits = reactive({ max: WIDTH.max, fontSize: 16 })
  // The limit is applied on reading, so a narrow window does not overwrite the saved width: 24
  // with a maximum of 18 shows 18, and 24 returns with the room.
  const width = computed(() => Math.min(dragged.value ?? stored.value, limits.max))
  let drag: Drag | null = null

  function measure(): void {
    if (!sidebar.value) return
    limits.fontSize = rootFontSize(sidebar.value)
    limits.max = measureSidebarMaxWidth(sidebar.value)
  }

  function setWidth(next: number): void {
    stored.value = Math.max(WIDTH.min, Math.min(limits.max, next))
    writeWidth(stored.value)
  }

  function setCollapsed(next: boolean): void {
    // `onPointermove` calls this on each move, so `onFold` must run only on a real change.
    if (next === isCollapsed.value) return
    isCollapsed.value = next
    writeCollapsed(next)
    onFold()
  }

  function onPointerdown(event: PointerEvent): void {
    const element = sidebar.value
    if (event.button !== 0 || drag || !element) return
    event.preventDefault()
    ;(event.currentTarget as HTMLElement).setPointerCapture(event.pointerId)
    // Has to come before the width is converted, which divides by `limits.fontSize`.
    measure()
    const box = element.getBoundingClientRect()
    const from = isCollapsed.value ? WIDTH.collapsed : box.width / limits.fontSize || width.value
    const { cursor, userSelect } = document.body.style
    drag = { pointerId: event.pointerId, x: event.clientX, left: box.left, from, last: from, cursor, userSelect }
    dragged.value = from
    Object.assign(document.body.style, { cursor: 'col-resize', userSelect: 'none' })
  }

  function onPointermove({ pointerId, clientX }: PointerEvent): void {
    if (drag?.pointerId !== pointerId) return
    // Makes up for a sidebar whose left edge has moved since the drag began.
    const shift = drag.left - sidebar.value!.getBoundingClientRect().left
    const next = drag.from + (clientX - drag.x + shift) / limits.fontSize
    // The two thresholds keep the sidebar from flickering between its states. At 11 rem an open
    // sidebar stays open, shown at 12, while a collapsed one stays collapsed until 12.
    if (isCollapsed.value ? next < WIDTH.min : next <= WIDTH.collapseAt) {
      setCollapsed(true)
      drag.last = WIDTH.collapsed
      dragged.value = drag.last
      return
    }
    setCollapsed(false)
    drag.last = Math.max(WIDTH.min, Math.min(limits.max, next))
    dragged.value = drag.last
  }

  function endDrag(shouldStore: boolean): void {
    if (!drag) return
    const { from, last, cursor, userSelect } = drag
    drag = null
    dragged.value = null
    Object.assign(document.body.style, { cursor, userSelect })
    // A press without movement saves nothing; otherwise a width cut by a narrow window would
    // replace the wider saved one.
    if (shouldStore && !isCollapsed.value && Math.abs(last - from) >= 0.01) setWidth(last)
  }

  function onKeydown(event: KeyboardEvent): void {
    const step = KEY_STEP_PX / limits.fontSize
    const actions: Record<string, () => void> = {
      Home: () => setCollapsed(true),
      End: () => {
        setCollapsed(false)
        setWidth(limits.max)
      },
      ArrowLeft() {
        if (isCollapsed.value) return
        // At a font size of 16 a step is 1.25 rem: from 13 the width goes to 11.75, raised to 12,
        // and the next press collapses the sidebar.
        if (width.value <= WIDTH.min) setCollapsed(true)
        else setWidth(width.value - step)
      },
      ArrowRight() {
        if (isCollapsed.value) setCollapsed(false)
        else setWidth(width.value + step)
      },
    }
    if (!Object.hasOwn(actions, event.key)) return
    event.preventDefault()
    // The actions read `limits` only when they run, so `End` gets the maximum for the present
    // layout.
    measure()
    actions[event.key]()
  }

  function onDblclick(): void {
    setCollapsed(false)
    setWidth(WIDTH.usual)
  }

  const frame = computed(() => sidebar.value?.parentElement)
  const researchRoot = computed(() => sidebar.value?.closest<HTMLElement>('.yune-next-root'))
  useResizeObserver(frame, measure)
  // Neither a panel opening beside the sidebar nor a new font size resizes the frame.
  useMutationObserver(frame, measure, { childList: true })
  useMutationObserver(researchRoot, measure, { attributeFilter: ['class', 'style', 'data-font-size'] })
  onMounted(measure)
  // An unfinished drag is dropped unsaved, but the cursor and text selection styles of the body
  // must be restored.
  onUnmounted(() => endDrag(false))

  const pixels = (rem: number) => Math.round(rem * limits.fontSize)
  const endOn = (shouldStore: boolean) => (event: PointerEvent) => {
    if (drag?.pointerId === event.pointerId) endDrag(shouldStore)
  }

  return {
    isCollapsed,
    setCollapsed,
    widthPx: computed(() => width.value * limits.fontSize),
    isDragging: computed(() => dragged.value !== null),
    range: computed(() => ({
      min: pixels(WIDTH.collapsed),
      max: pixels(limits.max),
      now: pixels(isCollapsed.value ? WIDTH.collapsed : width.value),
    })),
    handle: {
      onPointerdown,
      onPointermove,
      onPointerup: endOn(true),
      onPointercancel: endOn(false),
      onDblclick,
      onKeydown,
    },
  }
}
