/*
 * Produces the rows of the suggestion menu from local commands, a skill search, and a combined
 * search of files and assets. Each source is mapped to the same item shape, in which either a
 * command or a reference says what picking the row does. The searches pass on an abort signal and
 * resolve to one outcome shape. A failed skill search rejects, whereas a failed file or asset
 * search is reported as text inside the outcome.
 */
import {
  SKILL_CREATOR_NAME,
  SKILL_CREATOR_PATH,
  type InlineReference,
} from '@/renderer/research/conversation-engine/references/inline-reference'
import { workspaceApi } from '@/renderer/research/foundation/endpoints/workspace-api'
import { resolveErrorMessage } from '@/renderer/research/foundation/errors/resolve'
import type { Translate } from '@/renderer/research/foundation/i18n'
import { marketLabel } from '@/renderer/research/foundation/markets'
import type { TextTriple } from '@/renderer/research/foundation/messages/locale'
import type { AssetKind } from '@/renderer/research/foundation/records/sessions'
import type {
  AssetReferenceSearchResult,
  SkillSearchResult,
  WorkspaceSearchResult,
} from '@/renderer/research/foundation/records/workspace'
import { ownEntry } from '@/renderer/utils/values'
import { SLASH_COMMANDS, type MenuCommand } from '../slash-commands'

export interface SuggestionItem {
  label: string
  description: string
  typeLabel?: string
  command?: MenuCommand
  disabled?: boolean
  source?: 'official_skill' | 'personal_skill'
  /** Absent for commands. */
  reference?: InlineReference
}

/**
 * The error is "" when nothing failed, and may stand beside items when only one of two searches
 * did.
 */
export interface SearchOutcome {
  items: SuggestionItem[]
  truncated: boolean
  error: string
}

/** Shorter than the chips' labels: the asset's title stands beside them. */
const ASSET_KIND_LABELS: Record<AssetKind, TextTriple> = {
  factor: ['因子', '因子', 'Factor'],
  factor_analysis: ['因子分析', '因子分析', 'Factor analysis'],
  factor_tuning: ['调优批次', '調優批次', 'Tuning batch'],
  factor_version: ['因子版本', '因子版本', 'Factor version'],
  strategy: ['策略', '策略', 'Strategy'],
  strategy_backtest: ['策略回测', '策略回測', 'Backtest'],
  strategy_tuning: ['策略调优', '策略調優', 'Strategy tuning'],
}

/**
 * Keyed by plain strings, as a status may arrive that has no entry here; it is then shown
 * untranslated.
 */
const ASSET_STATUS_LABELS: Record<string, TextTriple> = {
  valid: ['校验通过', '驗證通過', 'Valid'],
  invalid: ['校验未通过', '驗證未通過', 'Invalid'],
  pending: ['待校验', '待驗證', 'Not validated'],
  queued: ['排队中', '排隊中', 'Queued'],
  running: ['运行中', '執行中', 'Running'],
  succeeded: ['成功', '成功', 'Succeeded'],
  failed: ['失败', '失敗', 'Failed'],
  cancelled: ['已取消', '已取消', 'Cancelled'],
}

const CREATE_SKILL: TextTriple = ['创建个人技能', '建立個人技能', 'Create a personal skill']

export function matchingCommands(query: string, isAvailable: (command: MenuCommand) => boolean): SuggestionItem[] {
  // The query comes without its slash. "co" finds "/compact" by prefix, and an empty query matches
  // every command. Labels and descriptions match anywhere in their text.
  const wanted = query.toLowerCase()
  return SLASH_COMMANDS.filter(
    ({ command, label, description }) =>
      command.startsWith(`/${wanted}`) || label.includes(wanted) || description.includes(wanted),
  ).map((entry) => ({ ...entry, disabled: !isAvailable(entry.command) }))
}

function skillItem({ source, path, name, description }: SkillSearchResult['items'][number], t: Translate) {
  const isCreator = source === 'official_skill' && path === SKILL_CREATOR_PATH
  // A personal skill is called after the folder that holds its file: "skills/report/SKILL.md"
  // gives "report". A path without a folder gives undefined, and the label falls back to the name.
  const folder = source === 'personal_skill' ? path.split('/').at(-2) : undefined
  // Empty strings fall through as well as missing values, so the path is the last resort for a
  // label.
  const label = isCreator ? t(...CREATE_SKILL) : folder || name || path
  return {
    source,
    label,
    description: isCreator
      ? t(
          '描述技能需求，或附上要导入的文件',
          '描述技能需求，或附上要匯入的檔案',
          'Describe the skill or attach files to import',
        )
      : description || path,
    reference: { kind: 'skill', path, label },
  } satisfies SuggestionItem
}

function fileItem({ name, path, type }: WorkspaceSearchResult['entries'][number], t: Translate): SuggestionItem {
  const label = name || path
  const typeLabel = type === 'directory' ? t('文件夹', '資料夾', 'Folder') : undefined
  // The entry's type doubles as the reference kind, so folders and files need no separate mapping.
  return { label, description: path, typeLabel, reference: { kind: type, path, label } }
}

function assetItem(hit: AssetReferenceSearchResult['items'][number], t: Translate): SuggestionItem {
  // Needs a kind that is in the label table; the reference search filters out others before
  // calling this.
  const typeLabel = t(...ASSET_KIND_LABELS[hit.kind])
  const status = ownEntry(ASSET_STATUS_LABELS, hit.status)
  // Parts that turn out empty are dropped before joining, so no stray separator appears. A valid
  // factor without a market text reads "Factor · Valid".
  const facts = [typeLabel, marketLabel(hit.market, t), status ? t(...status) : hit.status]
  const label = hit.title || typeLabel
  return {
    label,
    typeLabel,
    description: facts.filter(Boolean).join(' · '),
    reference: { kind: 'asset', assetKind: hit.kind, id: hit.id, label },
  }
}

/**
 * Applied before the mapping, because the path is split, used as a fallback label and stored in
 * the reference.
 */
const hasPath = ({ path }: { path: unknown }) => typeof path === 'string'

export const searchFailureText = (error: unknown, t: Translate): string =>
  resolveErrorMessage(error, t('搜索失败', '搜尋失敗', 'Search failed'))

export async function searchSkillItems(query: string, signal: AbortSignal, t: Translate): Promise<SearchOutcome> {
  // The creator can be asked for by its translated label or by its command name. Either must match
  // in full, and is replaced by the name under which the search is made.
  const wantsCreator = query === t(...CREATE_SKILL) || query.toLowerCase() === 'create_skill'
  const { items, truncated } = await workspaceApi.searchSkills(wantsCreator ? SKILL_CREATOR_NAME : query, signal)
  // Puts official skills before personal ones and keeps the search order within each group. A
  // skill from another source is left out.
  const skills = ['official_skill', 'personal_skill'].flatMap((wanted) =>
    items.filter(({ source }) => source === wanted),
  )
  return { items: skills.filter(hasPath).map((skill) => skillItem(skill, t)), truncated: truncated === true, error: '' }
}

/** Files and assets fail independently, so that one's results still show. */
export async function searchReferenceItems(query: string, signal: AbortSignal, t: Translate): Promise<SearchOutcome> {
  // Waits for both searches and does not reject when one of them does, so the rows appear
  // together.
  const results = await Promise.allSettled([
    workspaceApi.search(query, signal),
    workspaceApi.searchAssetReferences(query, signal),
  ])
  const files = results[0].status === 'fulfilled' ? results[0].value : { entries: [], truncated: false }
  // A failed search counts as an empty one here; its reason is picked up separately below.
  const assets = results[1].status === 'fulfilled' ? results[1].value.items : []
  // The results keep the order of the calls, so when both fail the message is that of the file
  // search.
  const failure = results.find((result) => result.status === 'rejected')
  return {
    items: [
      ...files.entries.filter(hasPath).map((entry) => fileItem(entry, t)),
      ...assets.filter(({ kind }) => ownEntry(ASSET_KIND_LABELS, kind)).map((hit) => assetItem(hit, t)),
    ],
    truncated: files.truncated === true,
    error: failure ? searchFailureText(failure.reason, t) : '',
  }
}
