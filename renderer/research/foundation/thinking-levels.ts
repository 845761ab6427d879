/*
 * Turns the id of a thinking level into a label or description in the user's language, and picks
 * the level that applies to a model. Each table entry holds simplified Chinese, traditional
 * Chinese and English, in the order in which they are passed to the translate function. An id
 * without an entry is shown as it is.
 */
import type { Translate } from '@/renderer/research/foundation/i18n'
import type { TextTriple } from '@/renderer/research/foundation/messages/locale'
import type { ModelInfo } from '@/renderer/research/foundation/records/user'

const THINKING_LEVEL_LABELS: Record<string, TextTriple> = {
  off: ['关闭', '關閉', 'Off'],
  minimal: ['最少', '最少', 'Minimal'],
  low: ['低', '低', 'Low'],
  medium: ['中', '中', 'Medium'],
  high: ['高', '高', 'High'],
  xhigh: ['极高', '極高', 'Extra high'],
  max: ['最高', '最高', 'Max'],
}

const THINKING_LEVEL_DESCRIPTIONS: Record<string, TextTriple> = {
  off: ['不启用额外思考', '不啟用額外思考', 'No extra reasoning'],
  minimal: ['尽量快速完成', '盡量快速完成', 'Complete as quickly as possible'],
  low: ['较少思考，响应更快', '較少思考，回應更快', 'Less reasoning, faster response'],
  medium: ['平衡速度与思考', '平衡速度與思考', 'Balance speed and reasoning'],
  high: ['更充分地思考', '更充分地思考', 'More thorough reasoning'],
  xhigh: ['极充分地思考', '極充分地思考', 'Extensive reasoning'],
  max: ['使用最高思考强度', '使用最高思考強度', 'Use the highest reasoning effort'],
}

/**
 * A plain lookup would find inherited members for an id such as "constructor", which cannot be
 * spread into t.
 */
export const thinkingLevelDescription = (level: string, t: Translate): string =>
  Object.hasOwn(THINKING_LEVEL_DESCRIPTIONS, level) ? t(...THINKING_LEVEL_DESCRIPTIONS[level]) : level

export const thinkingLevelLabel = (level: string, t: Translate): string =>
  Object.hasOwn(THINKING_LEVEL_LABELS, level) ? t(...THINKING_LEVEL_LABELS[level]) : level

/** The chosen level if the model supports it; undefined for models without thinking. */
export function effectiveThinkingLevel(model: ModelInfo | undefined, chosen: string | null | undefined) {
  // With the levels low and high and the default low, a chosen "max" gives "low".
  const { levels = [], default: usual } = model?.thinking ?? {}
  return chosen && levels.includes(chosen) ? chosen : usual
}
