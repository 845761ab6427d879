import { shallowRef, watch, type ShallowRef } from 'vue'
import type { RouteLocationNormalizedLoaded, Router } from 'vue-router'
import { embedModeState } from '@/renderer/shell/embed-mode'

export type ResearchRoute = Readonly<ShallowRef<RouteLocationNormalizedLoaded>>

/** The last research route. The app stays mounted briefly after the user has navigated elsewhere. */
export function followResearchRoute({ currentRoute }: Router): ResearchRoute {
  const route = shallowRef(currentRoute.value)
  watch(
    currentRoute,
    (next) => {
      if (!embedModeState.active || next.meta.businessArea === 'research') route.value = next
    },
    { flush: 'sync' },
  )
  return route
}
