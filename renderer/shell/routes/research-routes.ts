/*
 * Adds the research area to an existing router: the signed-in screens under one layout, and the
 * public share pages under another. The screens are children of a single route, and the share
 * pages are separate top-level routes with one child each. All of them carry the business area in
 * their meta, by which other code can tell them from trading pages.
 */
import type { RouteRecordRaw, Router } from 'vue-router'

const LAYOUT_NAME = 'research-yune'

/**
 * All screens share this one function, so vue-router sees the same component in each route and
 * keeps its instance when the user moves between them.
 */
const NextApp = () => import('@/renderer/research/app-shell/NextApp.vue')
const PublicSharePage = () => import('@/renderer/research/results/share/PublicSharePage.vue')

const screen = (path: string, name: string): RouteRecordRaw => ({ path, name, component: NextApp })
const redirect = (path: string, name: string, to: string): RouteRecordRaw => ({ path, name, redirect: to })

/**
 * These entries carry no meta; registration gives each one the research meta.
 */
const RESEARCH_ROUTES: RouteRecordRaw[] = [
  screen('/chat', 'chat'),
  screen('/chat/:conversationId', 'chat-conversation'),
  screen('/factors', 'factor-library'),
  screen('/factors/:factorId', 'factor-detail'),
  screen('/strategies', 'strategy-library'),
  screen('/strategies/:strategyId', 'strategy-detail'),
  screen('/market', 'market'),
  screen('/schedules', 'scheduled-tasks'),
  screen('/profile', 'research-profile'),
  redirect('/settings', 'settings', '/profile'),
  redirect('/backtests', 'backtests', '/strategies'),
  redirect('/optimizations', 'optimizations', '/strategies'),
  redirect('/skills', 'skills', '/chat'),
]

const SHARE_PAGES = [
  { path: '/share/factor/:token', name: 'public-factor-share' },
  { path: '/share/backtest/:token', name: 'public-backtest-share' },
]

export function registerResearchRoutes(router: Router): void {
  // The layout's name stands for the whole set, so a second call changes nothing.
  if (router.hasRoute(LAYOUT_NAME)) return
  const research = { requiresAuth: true, businessArea: 'research' } as const
  // The children keep absolute paths: one layout, and one research app in it, stays mounted for all of them.
  router.addRoute({
    path: '/research-yune-root',
    name: LAYOUT_NAME,
    component: () => import('./YuneResearchLayout.vue'),
    meta: { title: '投资研究', ...research },
    children: RESEARCH_ROUTES.map((page) => ({ ...page, meta: research }) as RouteRecordRaw),
  })
  // A share opens without a token, since the guard only looks at `requiresAuth`.
  const shared = { requiresAuth: false, businessArea: 'research', publicShare: true } as const
  for (const { path, name } of SHARE_PAGES) {
    router.addRoute({
      path,
      name: `research-public-${name}`,
      // The child's empty path matches at the parent's own address. Route names must be unique, so
      // the parent is `research-public-public-factor-share` and the child keeps
      // `public-factor-share`.
      component: () => import('./YunePublicShareLayout.vue'),
      meta: shared,
      children: [{ path: '', name, component: PublicSharePage, meta: shared }],
    })
  }
}
