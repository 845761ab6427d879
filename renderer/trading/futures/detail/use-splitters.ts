import { useResizeObserver } from '@vueuse/core'
import { computed, ref, watch, type Ref } from 'vue'

const LEAST_PANEL_WIDTH = 240
const FIRST_CHART_HEIGHT = 280
export const LEAST_CHART_HEIGHT = 80
export const LEAST_DETAIL_HEIGHT = 120

type Box = Readonly<Ref<HTMLElement | null>>

/** The width of the agent panel, which may take anything from its least width to the whole container. */
export function usePanelWidth(container: Box, isShown: () => boolean) {
  const containerWidth = ref(0)
  /** 0 until the container has been measured. */
  const width = ref(0)
  const isFullWidth = computed(() => isShown() && width.value > 0 && width.value >= containerWidth.value - 1)
  let widthAtPress = 0

  function setWidth(wanted: number) {
    width.value = Math.min(containerWidth.value, Math.max(LEAST_PANEL_WIDTH, wanted))
  }
  /** Half at first. In a window that gets smaller the panel gives way, down to half. */
  function widthIn(container: number) {
    if (width.value === 0) return container / 2
    return Math.min(width.value, Math.max(container / 2, width.value - (containerWidth.value - container)))
  }
  const halve = () => setWidth(containerWidth.value / 2)

  useResizeObserver(container, ([{ contentRect }]) => {
    if (contentRect.width === 0) return
    const wanted = isFullWidth.value ? contentRect.width : widthIn(contentRect.width)
    containerWidth.value = contentRect.width
    setWidth(wanted)
  })
  watch(isShown, halve)

  return {
    width,
    isFullWidth,
    halve,
    startDrag: () => (widthAtPress = width.value),
    drag: (distance: number) => setWidth(widthAtPress - distance),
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
