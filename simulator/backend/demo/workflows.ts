/*
 * Supplies the workflows that demo units refer to by id, as new objects on each call.
 */
import type { Workflow } from '../world/state'

/**
 * Symbols are split at single spaces, so 'CU2603 AL2603' gives two entries and a doubled space
 * would add an empty one. Every workflow starts at revision 1.
 */
const workflow = (
  id: string,
  name: string,
  type: Workflow['type'],
  symbols: string,
  description: string,
): Workflow => ({ id, name, type, description, symbols: symbols.split(' '), revision: 1 })

export const demoWorkflows = (): Workflow[] => [
  workflow('wf-2101', '沪铜双均线趋势', '工作流', 'CU2603 AL2603', '沪铜主力合约日内双均线，顺势持仓。'),
  workflow('wf-2102', '螺纹热卷价差', '工作流', 'HC2605 RB2605', '热卷与螺纹价差回归。'),
  workflow('wf-2103', '股指日内突破', '工作流', 'IF2603 IM2603', '股指期货开盘区间突破，收盘前平仓。'),
  workflow('wf-2104', '能化近远月价差', 'factor', 'TA605 TA609', '能化品种近远月期限结构因子。'),
  workflow('wf-2105', '金银比智能对冲', 'Agent', 'AU2604 AG2604', '由智能体跟踪金银比并提出对冲交易。'),
  workflow('wf-2106', '豆菜粕价差', '工作流', 'M2605 RM605', '豆粕与菜粕价差回归。'),
  workflow('wf-2107', '油脂跨品种轮动', 'factor', 'Y2605 P2605', '豆油与棕榈油强弱因子。'),
  workflow('wf-2108', '产业链调研助手', 'Agent', 'RB2605', '阅读产业链消息并提出交易建议。'),
]
