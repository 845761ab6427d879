import type { Router } from 'vue-router'

/** Starts loading a route's page before the user navigates to it. */
export async function prefetchPage(router: Router, name: string): Promise<void> {
  const page = router.getRoutes().find((route) => route.name === name)?.components?.default
  // Until its first visit a lazy page is still the function that loads it.
  if (typeof page === 'function') await (page as () => Promise<unknown>)()
}

export function prefetchResearchLayout(router: Router): void {
  // The navigation retries the load and reports a failure.
  prefetchPage(router, 'research-yune').catch(() => undefined)
}
