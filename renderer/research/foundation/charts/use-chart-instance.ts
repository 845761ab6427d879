import { useEventListener, useMutationObserver, useResizeObserver } from '@vueuse/core'
import type { EChartsType } from 'echarts/core'
import { nextTick, onBeforeUnmount, onMounted, ref, watch, type Ref } from 'vue'
import { loadECharts } from '@/renderer/utils/libraries/echarts-library'
import { resolveErrorMessage } from '../errors/resolve'
import { usePixelRatio } from '@/renderer/utils/use-pixel-ratio'
import { isRecord } from '@/renderer/utils/values'
import type { ChartOption } from './chart-style'
import { useStable } from './use-stable'

interface ChartSettings {
  option: ChartOption
  threeDimensional: boolean
  chartVisible: boolean
  tooltipScope: boolean
}

interface ChartCallbacks {
  onCreate(chart: EChartsType): void
  onApplied(): void
}

const LOAD_FAILED = '图表加载失败'

const researchRootOf = (element: HTMLElement) => element.closest<HTMLElement>('.yune-next-root')

function themedOption(host: HTMLElement, option: ChartOption, tooltipScope: boolean): ChartOption {
  const root = researchRootOf(host)
  const style = getComputedStyle(root ?? host)
  const textStyle = { color: style.getPropertyValue('--foreground').trim(), fontFamily: style.fontFamily }
  const themed: ChartOption = { backgroundColor: 'transparent', textStyle, ...option }
  if (tooltipScope && isRecord(option.tooltip)) {
    themed.tooltip = { ...option.tooltip, appendToBody: false, appendTo: () => root ?? host.parentElement ?? host }
  }
  return themed
}

/** Owns the ECharts instance on a host element: draws the option, and follows the host's size and the theme. */
export function useChartInstance(
  host: Readonly<Ref<HTMLElement | null>>,
  settings: ChartSettings,
  callbacks: ChartCallbacks,
) {
  const state = ref<'loading' | 'ready' | 'error'>('loading')
  const error = ref('')
  /** Unlike the state, this stays set during redraws. */
  const hasDrawn = ref(false)
  const option = useStable(() => settings.option)
  const pixelRatio = usePixelRatio()
  let chart: EChartsType | undefined
  let isAlive = true
  let newestRender = 0

  function dispose() {
    const canvases = settings.threeDimensional ? [...(host.value?.querySelectorAll('canvas') ?? [])] : []
    try {
      chart?.dispose()
    } catch {
      // A half-built chart may fail to clean up after itself.
      host.value?.replaceChildren()
    }
    // A page only gets a few WebGL contexts, and garbage collection frees them too late.
    for (const canvas of canvases) canvas.getContext('webgl')?.getExtension('WEBGL_lose_context')?.loseContext()
    chart = undefined
    hasDrawn.value = false
  }

  /** Resizing redraws everything, so it is skipped at the same size. */
  function fit({ clientWidth, clientHeight }: HTMLElement) {
    if (!chart || !clientWidth || !clientHeight) return
    if (chart.getWidth() !== clientWidth || chart.getHeight() !== clientHeight) chart.resize()
  }

  function onFinished() {
    if (!isAlive) return
    state.value = 'ready'
    hasDrawn.value = true
  }

  async function render() {
    const own = ++newestRender
    const shownHost = () => (isAlive && own === newestRender && settings.chartVisible ? host.value : null)
    await nextTick()
    if (!shownHost()) return
    state.value = 'loading'
    try {
      const { init } = await loadECharts({ threeDimensional: settings.threeDimensional })
      const element = shownHost()
      if (!element?.clientWidth || !element.clientHeight) return
      if (!chart) {
        // Reports and posters are captured at twice their size, whatever the screen.
        const isCaptured = !settings.threeDimensional && element.closest('[data-captured]')
        const devicePixelRatio = isCaptured ? Math.max(2, pixelRatio.value) : pixelRatio.value
        chart = init(element, undefined, { renderer: 'canvas', devicePixelRatio })
        chart.on('finished', onFinished)
        callbacks.onCreate(chart)
      }
      chart.setOption(themedOption(element, option.value, settings.tooltipScope), { notMerge: true })
      fit(element)
      callbacks.onApplied()
      element.dataset.chartReady = 'true'
      error.value = ''
    } catch (failure) {
      if (!isAlive) return
      error.value = resolveErrorMessage(failure, LOAD_FAILED)
      state.value = 'error'
      dispose()
    }
  }

  onMounted(render)
  watch([option, () => settings.threeDimensional, () => settings.chartVisible], render)
  // A chart keeps the pixel ratio that it was made with, also when the window moves to a sharper screen.
  watch(pixelRatio, () => {
    dispose()
    void render()
  })
  useMutationObserver(
    () => host.value && (researchRootOf(host.value) ?? document.documentElement),
    () => void render(),
    {
      attributeFilter: ['data-theme', 'style', 'class'],
    },
  )
  useResizeObserver(host, () => {
    if (!settings.chartVisible || !host.value) return
    // A render that found the host without a size is still owed.
    if (chart && state.value !== 'loading') fit(host.value)
    else void render()
  })
  // Canvases come back empty when the graphics process has restarted, as after an update of the driver.
  useEventListener(host, 'contextrestored', () => chart?.resize(), { capture: true })
  useEventListener(host, 'webglcontextlost', (event) => event.preventDefault(), { capture: true })
  useEventListener(
    host,
    'webglcontextrestored',
    () => {
      dispose()
      void render()
    },
    { capture: true },
  )
  onBeforeUnmount(() => {
    isAlive = false
    dispose()
  })

  return { state, error, hasDrawn, render, instance: () => chart }
}
