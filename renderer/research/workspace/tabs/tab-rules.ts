import type { ResourceReference, ResourceUpdate } from '@/renderer/research/foundation/records/resources'
import { t } from '@/renderer/research/foundation/i18n'
import { assetKey } from '@/renderer/research/foundation/resource-rules'
import { WORKBENCH_LAYOUT_LIMITS } from '../layout/layout-rules'
import { nameOf } from '../paths'
import { isSameOrInside, pathAfter } from '../tree/path-rules'

/** A reference, with the state of the agent's update that opened it. */
export type Tab = ResourceReference &
  Partial<Omit<ResourceUpdate, 'ref'>> & {
    /** The service is still asked what the tab shows, or whether that is there at all. */
    opening?: boolean
  }

export interface TabList {
  tabs: readonly Tab[]
  activeKey: string | null
}

export const filePathOf = (tab: Tab | undefined): string | undefined =>
  tab?.kind === 'file' ? (tab.path ?? tab.id) : undefined

export const tabTitle = (tab: Tab): string =>
  tab.title || (tab.opening ? t('正在读取…', '正在讀取…', 'Reading…') : nameOf(filePathOf(tab) ?? tab.id))

export const fileTab = (path: string): Tab => ({
  kind: 'file',
  id: path,
  path,
  title: nameOf(path),
  workspace_id: 'personal',
})

export const draftIdsOf = ({ draft_id, saved_draft_ids }: Tab): string[] =>
  [draft_id, ...(Array.isArray(saved_draft_ids) ? saved_draft_ids : [])].filter((id): id is string => !!id)

/** Fields that are not given keep their value. The title is fitted, because a tab with a bad one is not stored. */
export function overlayTab(tab: Tab, { title, ...fields }: Partial<Tab>): Tab {
  const given = Object.fromEntries(Object.entries(fields).filter(([, value]) => value != null))
  const fitted = String(title || tab.title || '')
    .replace(/\p{Cc}/gu, ' ')
    .slice(0, WORKBENCH_LAYOUT_LIMITS.title)
  // An error belongs to the phase that it came with.
  const error = fields.phase ? fields.error : tab.error
  return { ...tab, ...given, error, title: fitted || undefined }
}

/** A run or version belongs in the tab of its factor or strategy, on the view that shows it. */
export function canonicalTabTarget(tab: Tab): { key: string; view: Partial<Tab> } | undefined {
  const { kind, id, workspace_id } = tab
  const owner = kind === 'strategy_backtest' ? 'strategy' : 'factor'
  const ownerId = tab[`${owner}_id`]
  if (!ownerId) return undefined
  const key = assetKey({ workspace_id, kind: owner, id: ownerId })
  if (kind === 'factor_version')
    return { key, view: { view_tab: 'versions', factor_version_id: tab.factor_version_id || id } }
  if (kind !== 'factor_analysis' && kind !== 'strategy_backtest') return undefined
  return { key, view: { view_tab: 'analyses', run_id: tab.run_id || id } }
}

/** Folds every run or version into its owner's tab, where that is open. */
export function canonicalizeTabs(tabs: readonly Tab[], activeKey: string | null): TabList & { removedKeys: string[] } {
  const byKey = new Map(tabs.map((tab) => [assetKey(tab), tab]))
  const removedKeys: string[] = []
  for (const [key, tab] of byKey) {
    const target = canonicalTabTarget(tab)
    const owner = target && byKey.get(target.key)
    if (!target || !owner) continue
    byKey.delete(key)
    removedKeys.push(key)
    if (key !== activeKey) continue
    const { run_id, tuning_id, view_tab } = tab
    byKey.set(target.key, overlayTab({ ...owner, ...target.view }, { run_id, tuning_id, view_tab }))
    activeKey = target.key
  }
  return { tabs: byKey.size === tabs.length ? tabs : [...byKey.values()], activeKey, removedKeys }
}

/** The drafts of a saved factor or strategy give way to one tab, where the first of them stood. */
export function replaceDraftTabs(tabs: readonly Tab[], activeKey: string | null, saved: Tab): TabList {
  const savedKey = assetKey(saved)
  const draftIds = draftIdsOf(saved)
  const isDraft = ({ kind, id, draft_id }: Tab) =>
    kind.endsWith('_draft') && (draftIds.includes(id) || draftIds.includes(draft_id ?? ''))
  const isReplaced = (tab: Tab) => isDraft(tab) || assetKey(tab) === savedKey
  const chosen = tabs.find(isDraft) ?? tabs.find(isReplaced)
  if (!chosen) return { tabs: [...tabs, overlayTab(saved, { preview: false })], activeKey }

  const { read_only, phase = 'saved', diff, error } = saved
  const merged = {
    ...overlayTab(chosen, saved),
    preview: false,
    read_only: !!read_only,
    live: false,
    phase,
    diff,
    error,
  }
  return {
    tabs: tabs.filter((tab) => tab === chosen || !isReplaced(tab)).map((tab) => (tab === chosen ? merged : tab)),
    activeKey: tabs.some((tab) => isReplaced(tab) && assetKey(tab) === activeKey) ? savedKey : activeKey,
  }
}

/** A tab that waited becomes what the service has found, or joins the open tab of its factor or strategy. */
export function settleTab(tabs: readonly Tab[], activeKey: string | null, waitingKey: string, found: Tab): TabList {
  const isWaiting = (tab: Tab) => assetKey(tab) === waitingKey
  const target = canonicalTabTarget(found)
  const key = target?.key ?? assetKey(found)
  const owner = tabs.find((tab) => !isWaiting(tab) && assetKey(tab) === key)
  if (!owner) {
    const settled = tabs.map((tab) => (isWaiting(tab) ? overlayTab(tab, { ...found, opening: false }) : tab))
    return { tabs: settled, activeKey: activeKey === waitingKey ? assetKey(found) : activeKey }
  }
  // Whoever has gone to the owner's tab meanwhile keeps the view.
  const joined = activeKey === key ? owner : overlayTab(owner, target?.view ?? found)
  return {
    tabs: tabs.filter((tab) => !isWaiting(tab)).map((tab) => (tab === owner ? joined : tab)),
    activeKey: activeKey === waitingKey ? key : activeKey,
  }
}

export const tabsInside = (tabs: readonly Tab[], path: string): Tab[] =>
  tabs.filter((tab) => tab.kind === 'file' && isSameOrInside(tab.id, path))

/**
 * The tabs at or inside a deleted path close; those of a relocated one follow it. The tab in front stays there, unless it
 * has closed: then the last one takes its place.
 */
export function tabsAfterPathGone(
  tabs: readonly Tab[],
  activeKey: string | null,
  path: string,
  target?: string,
): TabList {
  const follow = (tab: Tab): Tab | undefined => {
    const followed = tab.kind === 'file' ? pathAfter(tab.id, path, target) : tab.id
    if (followed === tab.id) return tab
    return followed === undefined ? undefined : { ...tab, ...fileTab(followed), opening: false }
  }
  // A tab of a file that had vanished may still stand at the target.
  const byKey = new Map(tabs.flatMap((tab) => follow(tab) ?? []).map((tab) => [assetKey(tab), tab]))
  const front = tabs.find((tab) => assetKey(tab) === activeKey)
  const followed = front && follow(front)
  return { tabs: [...byKey.values()], activeKey: followed ? assetKey(followed) : ([...byKey.keys()].at(-1) ?? null) }
}
