import { useResizeObserver } from '@vueuse/core'
import { computed, ref, shallowRef, watch, type Ref } from 'vue'

const LEAST_PANEL_WIDTH = 240
const FIRST_CHART_HEIGHT = 280
export const LEAST_CHART_HEIGHT = 80
export const LEAST_DETAIL_HEIGHT = 120

type Box = Readonly<Ref<HTMLElement | null>>

/** Kept apart from what fits at the moment. */
interface ChosenWidth {
  width: number
  /** The container's width when it was chosen. */
  within: number
}

const clampWidth = (width: number, container: number) => Math.min(container, Math.max(LEAST_PANEL_WIDTH, width))

/**
 * The panel's width in a container of this size. One that filled the container where it was chosen always does; any
 * other gives way in a smaller container, down to half, and comes back in a larger one.
 */
function widthIn(container: number, { width, within }: ChosenWidth): number {
  if (width >= within - 1) return container
  const lost = within - container
  return clampWidth(Math.min(width, Math.max(container / 2, width - lost)), container)
}

/** The width of the agent panel, which may take anything from its least width to the whole container. */
export function usePanelWidth(container: Box, isShown: () => boolean) {
  /** 0 until it has been measured. */
  const containerWidth = ref(0)
  const chosen = shallowRef<ChosenWidth>({ width: 0, within: 0 })
  const width = computed(() => widthIn(containerWidth.value, chosen.value))
  const isFullWidth = computed(() => isShown() && width.value > 0 && width.value >= containerWidth.value - 1)
  let widthAtPress = 0

  function choose(wanted: number) {
    const within = containerWidth.value
    chosen.value = { width: clampWidth(wanted, within), within }
  }
  const halve = () => choose(containerWidth.value / 2)

  useResizeObserver(container, ([{ contentRect }]) => {
    if (contentRect.width === 0) return
    const isFirst = containerWidth.value === 0
    containerWidth.value = contentRect.width
    if (isFirst) halve()
  })
  watch(isShown, halve)

  return {
    width,
    isFullWidth,
    halve,
    startDrag: () => (widthAtPress = width.value),
    drag(distance: number) {
      const wanted = widthAtPress - distance
      // A mere click in a small window must not replace the chosen width by what fits there.
      if (wanted !== width.value) choose(wanted)
    },
  }
}

/** The height of the chart, which it trades with the detail area below it. */
export function useChartHeight(chart: Box, detailArea: Box) {
  const height = ref(FIRST_CHART_HEIGHT)
  const wasDragged = ref(false)
  let heightAtPress = 0
  let highest = 0

  return {
    height,
    wasDragged,
    startDrag() {
      heightAtPress = chart.value?.offsetHeight ?? 0
      highest = heightAtPress + (detailArea.value?.offsetHeight ?? 0) - LEAST_DETAIL_HEIGHT
    },
    drag(distance: number) {
      wasDragged.value = true
      height.value = Math.max(LEAST_CHART_HEIGHT, Math.min(highest, heightAtPress + distance))
    },
  }
}
