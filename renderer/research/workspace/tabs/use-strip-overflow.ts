import { useEventListener, useResizeObserver } from '@vueuse/core'
import { onMounted, onScopeDispose, ref, shallowRef, watch, type Ref } from 'vue'

const TOLERANCE_PX = 0.5

/** Which tabs of a scrolling strip are cut off. The strip's children carry their key in `data-key`. */
export function useStripOverflow(
  strip: Readonly<Ref<HTMLElement | null>>,
  keys: () => readonly string[],
  activeKey: () => string | null | undefined,
) {
  const overflowing = ref(false)
  const hiddenRight = ref(false)
  const hiddenKeys = shallowRef<readonly string[]>([])
  const observed = shallowRef<HTMLElement[]>([])
  let frame = 0

  const tabElements = () => [...(strip.value?.children ?? [])] as HTMLElement[]

  /** By how much the tab reaches past each end of the visible band. */
  function overhang(element: HTMLElement, tab: HTMLElement) {
    const start = element.getBoundingClientRect().left + element.clientLeft
    const { left, right } = tab.getBoundingClientRect()
    return { key: tab.dataset.key ?? '', left: start - left, right: right - start - element.clientWidth }
  }

  function measure(): void {
    frame = 0
    const element = strip.value
    if (!element) return
    const tabs = tabElements().map((tab) => overhang(element, tab))
    overflowing.value = element.scrollWidth > (element.parentElement ?? element).clientWidth + 1
    hiddenRight.value = tabs.some(({ right }) => right > TOLERANCE_PX)
    hiddenKeys.value = tabs.filter(({ left, right }) => Math.max(left, right) > TOLERANCE_PX).map(({ key }) => key)
  }

  function requestMeasure(): void {
    frame ||= requestAnimationFrame(measure)
  }

  function scrollToTab(key: string | null | undefined): void {
    const element = strip.value
    const tab = tabElements().find(({ dataset }) => dataset.key === key)
    if (element && tab) {
      const { left, right } = overhang(element, tab)
      if (left > 0) element.scrollLeft -= Math.ceil(left)
      else if (right > 0) element.scrollLeft += Math.ceil(right)
    }
    requestMeasure()
  }

  function followTabs(): void {
    observed.value = strip.value ? [strip.value.parentElement!, strip.value, ...tabElements()] : []
    scrollToTab(activeKey())
  }

  onMounted(followTabs)
  // The menu button takes its room from the strip, which can cut off the active tab again.
  watch([() => keys().join('\n'), activeKey, overflowing], followTabs, { flush: 'post' })
  // A tab grows with its marks, such as "read-only".
  useResizeObserver(observed, () => scrollToTab(activeKey()))
  useEventListener(strip, 'scroll', requestMeasure, { passive: true })
  onScopeDispose(() => cancelAnimationFrame(frame))

  return { overflowing, hiddenRight, hiddenKeys, scrollToTab }
}
