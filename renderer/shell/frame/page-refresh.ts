import { computed, inject, provide, shallowRef, type InjectionKey, type ShallowRef } from 'vue'

/** How the page inside the frame reloads its data; nothing while there is none. */
type Refresh = ShallowRef<(() => unknown) | undefined>

const REFRESH: InjectionKey<Refresh> = Symbol('refresh of the shown page')
/** A read that hangs holds off the next press no longer. */
const LONGEST_MS = 15_000

export function provideRefresh() {
  const shown: Refresh = shallowRef()
  const running: Refresh = shallowRef()
  provide(REFRESH, shown)

  /** Another press while the page reads is no reason to begin again. */
  async function refresh(): Promise<void> {
    const reload = shown.value
    if (!reload || running.value === reload) return
    running.value = reload
    try {
      await Promise.race([reload(), new Promise((resolve) => setTimeout(resolve, LONGEST_MS))])
    } finally {
      if (running.value === reload) running.value = undefined
    }
  }

  return { shown, refresh, isRefreshing: computed(() => !!shown.value && running.value === shown.value) }
}

/** Nothing in a test that shows a page without its frame. */
export const injectRefresh = () => inject(REFRESH, undefined)
