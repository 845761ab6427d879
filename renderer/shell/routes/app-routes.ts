/*
 * Holds the static route table: trading pages that need a login, and the host and login pages that
 * do not. Small factories derive the path, the route name and the meta from one name, which other
 * code uses to navigate. The pages are dynamic imports, loaded on the first visit.
 */
import type { Component } from 'vue'
import type { RouteRecordRaw } from 'vue-router'

type LazyPage = () => Promise<{ default: Component }>

/** One component serves both routes. */
const futuresPage: LazyPage = () => import('@/renderer/trading/futures/FutureAccountOrFirmofferListLayout.vue')

/**
 * The name is also the address: `page('login', …)` gives `/login`, so renaming a page breaks both
 * links by name and links by path.
 */
const page = (name: string, title: string, component: LazyPage, requiresAuth = false): RouteRecordRaw => ({
  path: `/${name}`,
  name,
  component,
  meta: { title, requiresAuth },
})
const signedIn = (name: string, title: string, component: LazyPage) => page(name, title, component, true)

/**
 * Each path starts with a slash, so a child of `/trading` keeps its own address: `/notice`, not
 * `/trading/notice`.
 */
const TRADING_PAGES: RouteRecordRaw[] = [
  signedIn('future-account', '期货账号', futuresPage),
  signedIn('account-overview', '账户管理', () => import('@/renderer/trading/accounts/AccountOverviewPage.vue')),
  signedIn(
    'account-partition',
    '账户分仓（新版）',
    () => import('@/renderer/trading/partition/AccountPartitionPage.vue'),
  ),
  signedIn('live-trading', '策略运行', () => import('@/renderer/trading/cockpit/LiveTradingPage.vue')),
  signedIn('signal-monitor', '信号监控（新版）', () => import('@/renderer/trading/signals/SignalMonitorPage.vue')),
  signedIn(
    'performance-review',
    '绩效复盘（新版）',
    () => import('@/renderer/trading/review/PerformanceReviewPage.vue'),
  ),
  signedIn('risk-alerts', '风控告警', () => import('@/renderer/trading/risk/RiskAlertsPage.vue')),
  signedIn('firmoffer-list', '实盘列表', futuresPage),
  signedIn('notice', '通知', () => import('../notices/NoticePage.vue')),
  signedIn('personal-center', '个人中心', () => import('../PersonalCenterPage.vue')),
]

/**
 * The guard runs for the target of a redirect and not for the redirecting route, so for `/` it is
 * the meta of `account-overview` that asks for the login.
 */
export const APP_ROUTES: RouteRecordRaw[] = [
  page('check-update', '检查更新', () => import('@/renderer/host-pages/CheckUpdatePage.vue')),
  { path: '/', name: 'homepage', redirect: { name: 'account-overview' }, meta: { title: '首页', requiresAuth: true } },
  page('download', '初始化', () => import('@/renderer/host-pages/DownloadPage.vue')),
  page('uninstall-progress', '正在卸载', () => import('@/renderer/host-pages/uninstall/UninstallProgressPage.vue')),
  page('uninstall-confirm', '确认卸载', () => import('@/renderer/host-pages/uninstall/UninstallConfirmPage.vue')),
  page('setup', '安装引导', () => import('@/renderer/host-pages/setup/SetupPage.vue')),
  page('setup-progress', '正在安装', () => import('@/renderer/host-pages/setup/SetupProgressPage.vue')),
  // The children keep absolute paths: one frame stays mounted for all of them.
  {
    path: '/trading',
    // The frame sets no meta; vue-router merges meta from parent to child, so each child's
    // `requiresAuth` decides.
    component: () => import('../frame/TradingFrame.vue'),
    redirect: { name: 'account-overview' },
    children: TRADING_PAGES,
  },
  page('login', '登录', () => import('../login/LoginPage.vue')),
]
