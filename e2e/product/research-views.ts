/*
 * Describes the states of the research pages as plain data: where each begins, what is clicked or
 * focused, and which selector shows that it is ready. One list suits an account full of data and
 * needs three ids made beforehand; the others suit an account that has nothing yet. The order
 * within a list matters, because an entry without a route continues from where the entry before it
 * left the page, so moving or removing one can strand those behind it.
 */
import { demoAssetId } from '@/simulator/research/assets/ids'

/** A state of a research page. Selectors hold in every language. */
export interface View {
  name: string
  /** Without a route, the view is reached from the one before it. */
  route?: string
  /**
   * The order counts: the workbench view opens the panel, then the `uploads` folder, and only then
   * the file inside it.
   */
  clicks?: string[]
  focus?: string
  /** Shows that the view's data has arrived. */
  ready: string
  /** Escape closes it. */
  isPopup?: boolean
  /** Also read on a phone. */
  isPublic?: boolean
}

/**
 * These ids go into the routes unescaped, so each has to be a single path segment that is valid in
 * a URL, and its record has to exist before the views are visited.
 */
export interface Prepared {
  conversationId: string
  factorShare: string
  backtestShare: string
}

/**
 * A RegExp in a template string keeps its slashes and flags, which is the form a role selector
 * takes: `named('tab', /版本历史/)` gives `role=tab[name=/版本历史/]`. Without `^` the pattern matches
 * anywhere in the name.
 */
const named = (role: string, name: RegExp) => `role=${role}[name=${name}]`
/**
 * Matches the whole title, so `uploads` does not also find `uploads/daily-bars.csv`.
 */
const treeRow = (path: string) => `.tree-row[title="${path}"]`

const CHART = '[data-pdf-chart-state="ready"]'
const DIALOG = 'role=dialog'
const NOTIFICATIONS = named('button', /^(通知中心|Notifications)/)
const OPEN_WORKBENCH = '.open-workbench'
const TUNINGS = named('tab', /调优历史/)
const VERSIONS = named('tab', /版本历史/)
const RECORDS = named('tab', /执行记录|執行記錄|Execution history/)
/**
 * Looks for the button only inside the usage region, and ignores case so that "Charge" matches
 * too.
 */
const CHARGE = 'role=region[name=/算力消耗|Credits usage/] >> role=button[name=/扣费|扣費|charge/i]'

/**
 * A route starts a run that lasts until the next route: `factor` loads a page, and `calendar`,
 * `share`, `factor tuning` and `version` then act on it. Popups have to be closed before the
 * following entry.
 */
export const demoViews = ({ conversationId, factorShare, backtestShare }: Prepared): View[] => [
  { name: 'landing', route: '/chat', ready: '[data-prompt-id]' },
  { name: 'models', clicks: ['.composer-model-button'], ready: 'text=Yune Vision', isPopup: true },
  { name: 'notifications', clicks: [NOTIFICATIONS], ready: `${DIALOG} >> role=group`, isPopup: true },
  { name: 'conversation', route: `/chat/${conversationId}`, ready: '.markdown-content table' },
  { name: 'steps', clicks: ['.process-head >> nth=-1'], ready: '.process-head[aria-expanded=true]' },
  { name: 'costs', focus: '.run-metrics-trigger >> nth=-1', ready: '.run-cost', isPopup: true },
  {
    name: 'workbench',
    clicks: [OPEN_WORKBENCH, treeRow('uploads'), treeRow('uploads/daily-bars.csv')],
    ready: '.file-preview td',
  },
  {
    name: 'sandbox',
    clicks: [named('button', /沙箱设置|沙箱設定|Sandbox settings/)],
    ready: 'role=button[pressed]',
    isPopup: true,
  },
  { name: 'workbench strategy', clicks: ['.navigator-row >> nth=-2'], ready: '.workspace-panel .cm-content' },
  { name: 'factors', route: '/factors', ready: '.library-card' },
  { name: 'new factor', clicks: [named('button', /新建因子|新增因子|New factor/)], ready: DIALOG, isPopup: true },
  { name: 'factor', route: `/factors/${demoAssetId('factor', 1)}?factor_view=analyses`, ready: CHART },
  { name: 'calendar', clicks: ['[data-ui="date-trigger"]'], ready: '.calendar-days', isPopup: true },
  { name: 'share', clicks: [named('button', /^(分享|Share)/)], ready: `${DIALOG} >> role=textbox`, isPopup: true },
  { name: 'factor tuning', clicks: [VERSIONS, TUNINGS], ready: '[data-state="succeeded"]' },
  { name: 'version', clicks: ['.version-history .open'], ready: `${DIALOG} >> text=FACTOR_PARAMS`, isPopup: true },
  { name: 'strategies', route: '/strategies', ready: '.library-card' },
  { name: 'strategy', route: `/strategies/${demoAssetId('strategy', 1)}?strategy_view=analyses`, ready: CHART },
  { name: 'symbol', clicks: ['role=row[name=/^(查看|View) /]'], ready: `${DIALOG} >> canvas`, isPopup: true },
  { name: 'strategy tuning', clicks: [VERSIONS, TUNINGS], ready: '[data-state="succeeded"]' },
  { name: 'candidate', clicks: ['.parameters button'], ready: `${DIALOG} >> ${CHART}`, isPopup: true },
  { name: 'market', route: '/market', ready: '.market-chart-canvas canvas' },
  { name: 'schedules', route: '/schedules', ready: 'role=article' },
  { name: 'new schedule', clicks: [named('button', /新建任务|新增任務|New task/)], ready: 'role=form', isPopup: true },
  { name: 'schedule records', clicks: [RECORDS], ready: 'role=article' },
  { name: 'profile', route: '/profile', ready: '[data-view="day"] button' },
  { name: 'bill', clicks: [CHARGE], ready: `${DIALOG} >> dl`, isPopup: true },
  { name: 'shared factor', route: `/share/factor/${factorShare}`, ready: CHART, isPublic: true },
  { name: 'shared backtest', route: `/share/backtest/${backtestShare}`, ready: CHART, isPublic: true },
]

/**
 * The wording for an empty list is itself the sign of readiness, so these views need an account
 * without records and a page in Simplified Chinese.
 */
export const NEW_USER_VIEWS: View[] = [
  { name: 'empty landing', route: '/chat', ready: 'text=暂无会话' },
  { name: 'empty notifications', clicks: [NOTIFICATIONS], ready: 'text=暂无通知', isPopup: true },
  { name: 'empty factors', route: '/factors', ready: 'text=暂时还没有因子' },
  { name: 'empty strategies', route: '/strategies', ready: 'text=暂时还没有策略' },
  { name: 'empty schedules', route: '/schedules', ready: 'text=还没有定时任务' },
  { name: 'empty schedule records', clicks: [RECORDS], ready: 'text=暂无执行记录' },
  { name: 'empty profile', route: '/profile', ready: 'text=暂无算力消耗记录' },
]

/**
 * The conversation has to exist already but hold no strategy, or the ready text never shows.
 */
export const firstConversation = (id: string): View => ({
  name: 'empty workbench',
  route: `/chat/${id}`,
  clicks: [OPEN_WORKBENCH],
  ready: 'text=还没有策略',
})
