/*
 * Reads, writes and names links to research assets. Looser spellings are first rewritten to the
 * strict form and then accepted or refused by the strict parser, so both routes share one check of
 * kind and id. The label shown for a link is built from its kind, a known title and the link's own
 * text, with patterns for Chinese and English wording.
 */
import { ASSET_LINK_KINDS } from '@/renderer/research/conversation-engine/references/inline-reference'
import type { Translate } from '@/renderer/research/foundation/i18n'
import { ASSET_KINDS, type AssetKind, type AssetReference } from '@/renderer/research/foundation/records/sessions'

export const assetLinkOf = ({ kind, id }: AssetReference): string => `yune://${ASSET_LINK_KINDS[kind]}/${id}`

/** Parses the service's link format for research assets. */
export function parseAssetLink(text: string): AssetReference | null {
  const [, word, id] = /^yune:\/\/([a-z-]+)\/([0-9a-f]{24})$/.exec(text) ?? []
  const kind = ASSET_KINDS.find((candidate) => ASSET_LINK_KINDS[candidate] === word)
  return kind ? { kind, id } : null
}

/**
 * The second group is the separator before the id, which decides below how much the kind can be
 * relied on.
 */
const LOOSE_LINK = /^yune:\/\/([a-z]+(?:[-_][a-z]+)*)([/-])([0-9a-f]{24})$/i
const NAMES_BACKTEST = /(?:回[测測](?:[结結]果)?|\bbacktest(?:\s+results?)?)$/i

/** The canonical form of the looser links that agents also write. */
export function normalizeAssetLink(href: string, text = ''): string | null {
  const match = LOOSE_LINK.exec(href)
  if (!match) return null
  let kind = match[1].toLowerCase().replaceAll('_', '-')
  // A hyphen before the id is accepted after a kind of several words. After a single word it is
  // refused, except for a strategy whose link text ends by naming a backtest: with "Backtest
  // results" the kind becomes strategy-backtest.
  if (match[2] === '-' && !kind.includes('-')) {
    if (kind !== 'strategy' || !NAMES_BACKTEST.test(text.trim())) return null
    kind = 'strategy-backtest'
  }
  const link = `yune://${kind}/${match[3].toLowerCase()}`
  // An unknown kind such as account fits the loose pattern, but the strict parser turns it into
  // null.
  return parseAssetLink(link) && link
}

interface LinkLabel {
  prefix: [zhCN: string, zhTW: string, en: string]
  /** Link texts that only name the kind. */
  generic: RegExp
}

const ASSET_LINK_LABELS: Record<AssetKind, LinkLabel> = {
  factor: { prefix: ['因子', '因子', 'Factor'], generic: /^(?:因子|factor)$/i },
  factor_analysis: {
    prefix: ['分析', '分析', 'Analysis'],
    generic: /^(?:(?:因子)?分析(?:[结結]果)?|(?:factor )?analysis(?: results?)?)$/i,
  },
  factor_tuning: {
    prefix: ['调优', '調優', 'Tuning'],
    generic: /^(?:(?:因子)?[调調][优優](?:[结結]果)?|(?:factor )?tuning(?: results?)?)$/i,
  },
  factor_version: { prefix: ['版本', '版本', 'Version'], generic: /^(?:(?:因子)?版本|(?:factor )?version)$/i },
  strategy: { prefix: ['策略', '策略', 'Strategy'], generic: /^(?:策略|strategy)$/i },
  strategy_backtest: {
    prefix: ['回测', '回測', 'Backtest'],
    generic: /^(?:(?:策略)?回[测測](?:[结結]果)?|(?:strategy )?backtest(?: results?)?)$/i,
  },
  strategy_tuning: {
    prefix: ['调优', '調優', 'Tuning'],
    generic: /^(?:(?:策略)?(?:[参參][数數])?[调調][优優](?:[结結]果)?|(?:strategy )?tuning(?: results?)?)$/i,
  },
}

const STATUS_WORDS = [
  '已完成|已取消|失[败敗]|[进進]行中|準備中|准备中|已排[队隊]|仍在(?:运行|運行|執行)|正在停止',
  '[无無]有效候[选選]|状态无法确认|狀態無法確認',
  'completed|cancelled|failed|in progress|is (?:preparing|queued|still running|stopping)',
  '(?:found )?no valid candidates|status could not be verified',
]
/**
 * The dot with space around it is required, so a title that merely ends in "failed" stays whole.
 */
const STATUS_SUFFIX = new RegExp(`\\s·\\s+(?:${STATUS_WORDS.join('|')})$`, 'i')
const GROUP_COUNT_SUFFIX = /(?:（\d+\s*[组組]）|\s\(\d+ groups\))$/
const VERSION_TEXT = / · V\d+ · (.+)$/

/** The kind's prefix and the asset's title, or the end of its id when the link gives no real title. */
export function assetLinkLabel(
  { kind, id }: AssetReference,
  linkText: string,
  knownTitle: string | undefined,
  translate: Translate,
): string {
  const text = linkText.trim()
  // "双均线 · V3 · 加入止损" on a strategy link is labelled as a version named 加入止损, even when the
  // strategy's title is known.
  const versionTitle = kind === 'strategy' ? VERSION_TEXT.exec(text)?.[1] : undefined
  const { prefix, generic } = ASSET_LINK_LABELS[versionTitle ? 'factor_version' : kind]
  const title = versionTitle ?? knownTitle?.trim()
  const candidate = (title || text.replace(STATUS_SUFFIX, '')).trim()
  // A prefix already written in any of the three languages comes off before the translated one
  // goes on, so 因子-动量 reads Factor-动量 in English.
  const written = prefix.find((word) => candidate.toLowerCase().startsWith(`${word.toLowerCase()}-`))
  const name = written ? candidate.slice(written.length + 1).trim() : candidate
  // Only link text is tested for being generic, never a known title. "策略参数调优（12 组） · 进行中" has lost
  // its status by now, loses its group count here, and falls back to the last eight digits of the
  // id.
  const isGeneric = !title && !written && generic.test(name.replace(GROUP_COUNT_SUFFIX, '').trimEnd())
  return `${translate(...prefix)}-${name && name !== id && !isGeneric ? name : id.slice(-8)}`
}
