import { useResizeObserver } from '@vueuse/core'
import { computed, proxyRefs, ref, watch, type Ref } from 'vue'
import { usePointerDrag } from '@/renderer/research/foundation/kit/dividers/use-pointer-drag'

const STORAGE_KEY = 'yune-next.factor-detail.left-width'
const COMPACT_BELOW = 960
const MIN_RESULTS_WIDTH = 508
const KEY_STEP = 20
export const MIN_SETTINGS_WIDTH = 360

function readStoredWidth(): number | undefined {
  try {
    const width = Number(localStorage.getItem(STORAGE_KEY))
    return Number.isFinite(width) && width >= MIN_SETTINGS_WIDTH ? width : undefined
  } catch {
    // Without storage the two sides start out equal.
    return undefined
  }
}

/** The width of the settings side, and whether there is room for two sides at all. */
export function usePaneSplit(root: Readonly<Ref<HTMLElement | null>>) {
  const rootWidth = ref(COMPACT_BELOW)
  const maxWidth = computed(() => Math.max(MIN_SETTINGS_WIDTH, rootWidth.value - MIN_RESULTS_WIDTH))
  const width = ref(MIN_SETTINGS_WIDTH)
  let storedWidth = readStoredWidth()

  function resize(wanted: number): void {
    width.value = Math.round(Math.min(Math.max(wanted, MIN_SETTINGS_WIDTH), maxWidth.value))
  }

  function persist(): void {
    storedWidth = width.value
    try {
      localStorage.setItem(STORAGE_KEY, String(storedWidth))
    } catch {
      // The width still holds for this document.
    }
  }

  useResizeObserver(root, ([{ contentRect }]) => {
    // A hidden tab has no width; it keeps its layout.
    if (contentRect.width === 0) return
    rootWidth.value = contentRect.width
    resize(storedWidth ?? contentRect.width / 2)
  })

  let startWidth = 0
  const drag = usePointerDrag('col-resize', (press) => {
    startWidth = width.value
    return (move) => resize(startWidth + move.clientX - press.clientX)
  })
  watch(drag.isDragging, (isDragging) => {
    // A mere click in a small window must not replace the stored width by what fits there.
    if (!isDragging && width.value !== startWidth) persist()
  })

  function onKeydown(event: KeyboardEvent): void {
    const targets: Record<string, number | undefined> = {
      ArrowLeft: width.value - KEY_STEP,
      ArrowRight: width.value + KEY_STEP,
      Home: MIN_SETTINGS_WIDTH,
      End: maxWidth.value,
    }
    const target = targets[event.key]
    if (target === undefined) return
    event.preventDefault()
    resize(target)
    persist()
  }

  return proxyRefs({ isCompact: computed(() => rootWidth.value < COMPACT_BELOW), width, maxWidth, onKeydown, ...drag })
}
