import { inject, provide, shallowRef, type InjectionKey, type ShallowRef } from 'vue'

/** How the page inside the frame reloads its data; nothing while there is none. */
type Refresh = ShallowRef<(() => void) | undefined>

const REFRESH: InjectionKey<Refresh> = Symbol('refresh of the shown page')

export function provideRefresh(): Refresh {
  const refresh: Refresh = shallowRef()
  provide(REFRESH, refresh)
  return refresh
}

/** Nothing in a test that shows a page without its frame. */
export const injectRefresh = () => inject(REFRESH, undefined)
