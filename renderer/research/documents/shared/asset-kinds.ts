import type { Translate } from '@/renderer/research/foundation/i18n'
import type { ResearchAssetKind } from '@/renderer/research/foundation/records/assets'
import { asRecord } from '@/renderer/research/results/records/readers'
import { validateFactorName, validateStrategyName } from '../source/asset-names'

export const MAX_DESCRIPTION_LENGTH = 2000

export const kindLabel = (kind: ResearchAssetKind, t: Translate): string =>
  kind === 'factor' ? t('因子', '因子', 'Factor') : t('策略', '策略', 'Strategy')

/** The factor or strategy that a resource, version or run belongs to; empty when it names none. */
export function ownerIdOf(record: unknown, kind: ResearchAssetKind): string {
  const id = asRecord(record)[`${kind}_id`]
  return typeof id === 'string' ? id : ''
}

/** Machine-learning factors can only be viewed. */
export const isMlFactor = (record: unknown): boolean => asRecord(record).factor_kind === 'ml'

export const hasText = (value: unknown): value is string => typeof value === 'string' && /\S/.test(value)

/** For places that hold one line: a text field would run the lines together. */
export const onOneLine = (text: unknown): string => (typeof text === 'string' ? text.replace(/[\r\n]+/g, ' ') : '')

/** Blanks around a name are no fault: they are dropped when it is saved. */
export const nameProblem = (kind: ResearchAssetKind, name: string, t?: Translate): string | null =>
  (kind === 'factor' ? validateFactorName : validateStrategyName)(name.trim(), t)

const hasValidLength = (description: string): boolean => [...description].length <= MAX_DESCRIPTION_LENGTH

export const hasValidTexts = (kind: ResearchAssetKind, texts: { title: string; description: string }): boolean =>
  nameProblem(kind, texts.title) === null && hasValidLength(texts.description)

export function descriptionProblem(kind: ResearchAssetKind, description: string, t: Translate): string | null {
  if (hasValidLength(description)) return null
  return kind === 'factor'
    ? t(
        '因子描述不能超过 2000 个字符',
        '因子描述不得超過 2000 個字元',
        'Factor descriptions must be 2,000 characters or fewer',
      )
    : t(
        '策略描述不能超过 2000 个字符',
        '策略描述不得超過 2000 個字元',
        'Strategy descriptions must be 2,000 characters or fewer',
      )
}
