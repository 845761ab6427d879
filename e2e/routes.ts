/** The routes of the main window, for the journeys and benchmarks that visit every page. */
export const TRADING_ROUTES = [
  '/account-overview',
  '/live-trading',
  '/risk-alerts',
  '/signal-monitor',
  '/account-partition',
  '/performance-review',
  '/future-account',
  '/firmoffer-list',
  '/notice',
  '/personal-center',
]

/** The research pages that need no id. */
export const RESEARCH_ROUTES = ['/chat', '/factors', '/strategies', '/market', '/schedules', '/profile']
