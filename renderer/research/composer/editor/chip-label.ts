import {
  assetInlineReference,
  type InlineReference,
} from '@/renderer/research/conversation-engine/references/inline-reference'
import type { Translate } from '@/renderer/research/foundation/i18n'
import type { TextTriple } from '@/renderer/research/foundation/messages/locale'
import type { AssetKind } from '@/renderer/research/foundation/records/sessions'

/** A chip names what opens, such as a factor's code; the suggestion list has shorter labels of its own. */
const REFERENCE_KIND_LABELS: Record<AssetKind, TextTriple> = {
  factor: ['因子代码', '因子程式碼', 'Factor Code'],
  factor_analysis: ['因子分析', '因子分析', 'Factor Analysis'],
  factor_version: ['因子版本', '因子版本', 'Factor Version'],
  factor_tuning: ['因子调优', '因子調優', 'Factor Tuning'],
  strategy: ['策略代码', '策略程式碼', 'Strategy Code'],
  strategy_backtest: ['策略回测', '策略回測', 'Strategy Backtest'],
  strategy_tuning: ['策略调优', '策略調優', 'Strategy Tuning'],
}

/** An asset's kind stands before its name, so that the chip shortens only the name. */
export function chipLabel(reference: InlineReference, t: Translate): { prefix: string; name: string } {
  if (reference.kind !== 'asset') return { prefix: '', name: reference.label }
  const { assetKind: kind, id, label } = reference
  const words = REFERENCE_KIND_LABELS[kind]
  const isUnnamed = words.includes(label) || label === assetInlineReference({ kind, id }).label
  return isUnnamed ? { prefix: '', name: t(...words) } : { prefix: `${t(...words)} ·`, name: label }
}
