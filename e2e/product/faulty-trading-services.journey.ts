/*
 * Sends a sweep through the trading pages and expects it to find nothing. The strategy page is
 * opened and the simulated world set before the sweep starts. Tours pair each route with its
 * clicks, and the CLI account follows as a tour of its own.
 */
import { expect, test } from 'vitest'
import { startJourney } from '../journey'
import { TRADING_ROUTES } from '../routes'
import { AGENT_STRATEGY, openStrategyPage } from '../steps/strategy-page'
import { button, Sweep, SWEEP_LIMIT_MS, tab, type Tour } from './sweep/sweep'

const tabs = (...names: string[]) => names.map(tab)

const CLICKS: Record<string, string[]> = {
  '/account-overview': [...tabs('防自成交', '账户绩效', '轧差汇总'), button('去处理'), tab('计算过程')],
  '/live-trading': [
    ...tabs('交易', '信号与柜台持仓对账', '委托明细', '成交记录'),
    '.kinds [data-label="信号"]',
    ...tabs('已暂停合约', '日志'),
    button('新建资金单元'),
  ],
  '/signal-monitor': tabs('跨策略对冲', '防自成交'),
  '/account-partition': tabs('按产品', '柜台对账'),
  '/performance-review': tabs('图表分析', '阶段总结', '交易复盘'),
  '/firmoffer-list': [button(AGENT_STRATEGY), ...tabs('下单记录', '成交记录', '日志')],
}

/** These read only what the frame of every page does. The sweep waits at the second between its visits. */
const FRAME_ROUTES = ['/notice', '/personal-center']

/**
 * `CLICKS` holds one list per route, so this second visit to `/account-overview` needs a separate
 * tour.
 */
const CLI_ACCOUNT: Tour = {
  route: '/account-overview',
  clicks: [button('下一页'), button('AI 交易账户'), ...tabs('成交', '订单'), button('查看未知订单')],
  bridgedPath: '/api/v1/cli/accounts/',
}

test(
  'every trading page survives its services',
  async () => {
    const { client } = await startJourney()
    await openStrategyPage(client)
    await client.control('backend', 'world', {
      marketOpen: false,
      units: [{ id: 3005, tradeMode: 'confirm_required' }],
    })
    // Both frame routes are taken out and the first is put back in front, so `/notice` leads and
    // `/personal-center` is left out.
    const pages = TRADING_ROUTES.filter((route) => !FRAME_ROUTES.includes(route))
    const tours = [FRAME_ROUTES[0], ...pages].map((route) => ({ route, clicks: CLICKS[route] }))
    const sweep = await Sweep.start(client)
    expect(await sweep.run([...tours, CLI_ACCOUNT])).toEqual([])
  },
  SWEEP_LIMIT_MS,
)
