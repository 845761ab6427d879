/*
 * Maps each research page to a component that is loaded when it is first rendered. Factors and
 * strategies share one component.
 */
import { defineAsyncComponent, type Component } from 'vue'
import type { ResearchPage } from '@/renderer/research/foundation/urls/research-url'
import PageLoadFailure from '@/renderer/research/foundation/kit/PageLoadFailure.vue'

/**
 * When the loader rejects, for example because a chunk cannot be fetched, Vue renders
 * `PageLoadFailure` in place of the page.
 */
export const lazyPage = (loader: () => Promise<Component>): Component =>
  defineAsyncComponent({ loader, errorComponent: PageLoadFailure })

/** Each page is its own chunk and takes `ResearchPageProps`. */
export const PAGE_TABLE: Record<ResearchPage, Component> = {
  chat: lazyPage(() => import('../ConversationPage.vue')),
  factors: lazyPage(() => import('./LibraryRoute.vue')),
  strategies: lazyPage(() => import('./LibraryRoute.vue')),
  schedules: lazyPage(() => import('./SchedulesRoute.vue')),
  market: lazyPage(() => import('./MarketRoute.vue')),
  profile: lazyPage(() => import('./ProfileRoute.vue')),
}
