import { shallowRef, watch, type ShallowRef } from 'vue'
import type { RouteLocationNormalizedLoaded, Router } from 'vue-router'
import { embedModeState } from '@/renderer/shell/embed-mode'

export type ResearchRoute = Readonly<ShallowRef<RouteLocationNormalizedLoaded>>

/** The router's route while it is one of ours: the app still lives for a moment when the user has gone elsewhere. */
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
