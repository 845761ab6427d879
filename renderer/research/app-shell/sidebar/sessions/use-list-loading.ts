import { nextTick, onMounted, onUnmounted, reactive, watch, type Ref } from 'vue'
import type { SessionListProps } from '../contract'

const NEAR_END_PX = 24

/** Loads the next page near the end of the list or when it does not fill its box, once per list length. */
export function useListLoading(
  props: Readonly<SessionListProps>,
  viewport: Readonly<Ref<HTMLElement | null>>,
  height: Readonly<Ref<number>>,
) {
  const scroll = reactive({ up: false, down: false })
  let askedAt = -1
  let filledAt = -1

  function ask(): void {
    if (!props.hasMore || props.reads.loading || props.sessions.length === askedAt) return
    askedAt = props.sessions.length
    props.onMore()
  }

  function measure(): void {
    const box = viewport.value
    if (!box) return
    scroll.up = box.scrollTop > 1
    scroll.down = box.scrollHeight - box.clientHeight - box.scrollTop > 1
  }

  function onScroll(): void {
    measure()
    const box = viewport.value
    // The event of a last movement can come after the list has gone.
    if (!box || props.reads.failure) return
    if (box.scrollHeight - box.clientHeight - box.scrollTop <= NEAR_END_PX) ask()
  }

  function fill(): void {
    measure()
    const box = viewport.value
    const length = props.sessions.length
    // On a scaled screen the rounded sizes can differ by 1 although there is nothing to scroll.
    if (!box || box.clientHeight === 0 || box.scrollHeight - box.clientHeight > 1) return
    if (props.reads.loading || props.reads.failure || length === filledAt) return
    filledAt = length
    ask()
  }

  function retry(): void {
    askedAt = -1
    props.reads.retry()
  }

  watch([() => props.sessions.length, () => props.reads.loading, height], async () => {
    askedAt = -1
    await nextTick()
    fill()
  })
  watch(
    () => props.query,
    () => {
      askedAt = -1
      filledAt = -1
    },
  )

  const sizes = new ResizeObserver(measure)
  onMounted(() => {
    const box = viewport.value!
    sizes.observe(box)
    if (box.firstElementChild) sizes.observe(box.firstElementChild)
    fill()
  })
  onUnmounted(() => sizes.disconnect())

  return { scroll, onScroll, retry }
}
