/*
 * Builds the one hash-history router from the static and the research routes, sends users without
 * a stored token to the login page, and tracks the navigations that succeed.
 */
import { createRouter, createWebHashHistory, type NavigationGuardWithThis } from 'vue-router'
import { STORAGE_KEYS } from '@/common/storage-keys'
import { syncAnalyticsIdentity, trackPageView } from './analytics'
import { APP_ROUTES } from './routes/app-routes'
import { registerResearchRoutes } from './routes/research-routes'
import { getToken } from './auth/stored-login'

declare module 'vue-router' {
  interface RouteMeta {
    title?: string
    requiresAuth?: boolean
    /** Absent = live trading. */
    businessArea?: 'research'
    publicShare?: boolean
  }
}

/**
 * The `login` route has `requiresAuth: false`, so this redirect passes the guard the second time
 * and cannot loop.
 */
const authGuard: NavigationGuardWithThis<undefined> = (to) =>
  to.meta.requiresAuth && !getToken() ? { name: 'login' } : true

/** Pages use useRouter(); only the entry module imports this. */
export const router = createRouter({ history: createWebHashHistory(), routes: APP_ROUTES })
registerResearchRoutes(router)
router.beforeEach(authGuard)
router.afterEach((to, _from, failure) => {
  // Aborted and duplicate navigations get here too, with a failure, and must not count as page
  // views.
  if (failure) return
  syncAnalyticsIdentity(localStorage.getItem(STORAGE_KEYS.userId))
  trackPageView(to.fullPath, to.meta.title)
})
