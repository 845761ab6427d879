/*
 * Gives a thinking level its label in the reader's language and settles which level applies to a
 * model.
 */
import type { Translate } from '@/renderer/research/foundation/i18n'
import type { ModelInfo } from '@/renderer/research/foundation/records/user'

const LABELS: Record<string, readonly [zhCN: string, zhTW: string, en: string]> = {
  off: ['关闭', '關閉', 'Off'],
  minimal: ['最少', '最少', 'Minimal'],
  low: ['低', '低', 'Low'],
  medium: ['中', '中', 'Medium'],
  high: ['高', '高', 'High'],
  xhigh: ['极高', '極高', 'Extra high'],
  max: ['最高', '最高', 'Max'],
}

/**
 * A level without a label is shown as it is; `hasOwn` keeps inherited names such as "constructor"
 * from matching.
 */
export const thinkingLevelLabel = (level: string, t: Translate): string =>
  Object.hasOwn(LABELS, level) ? t(...LABELS[level]) : level

/** The chosen level if the model supports it; undefined for models without thinking. */
export function effectiveThinkingLevel(model: ModelInfo | undefined, chosen: string | null | undefined) {
  // The model's default replaces a missing or unsupported choice.
  const { levels = [], default: usual } = model?.thinking ?? {}
  return chosen && levels.includes(chosen) ? chosen : usual
}
