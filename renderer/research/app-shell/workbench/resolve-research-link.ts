/*
 * Turns a reference to a factor, a strategy or one of their runs, versions or tunings into the
 * descriptor of a workbench tab, and into a library address. `describe` picks the loader by kind,
 * the loaders fetch the records, some of them refusing a deleted asset or an owner that does not
 * fit, and resolveResearchLink adds the workspace. waitingTabOf makes no request, so it can serve
 * before the look-up ends; libraryPathOf needs the finished descriptor, from which it takes the
 * owner's id.
 */
import { factorsApi } from '@/renderer/research/foundation/endpoints/factors-api'
import { strategiesApi } from '@/renderer/research/foundation/endpoints/strategies-api'
import { t } from '@/renderer/research/foundation/i18n'
import type { ResearchAssetKind } from '@/renderer/research/foundation/records/assets'
import type { ResourceReference } from '@/renderer/research/foundation/records/resources'
import type { AssetReference } from '@/renderer/research/foundation/records/sessions'
import { libraryUrl, relativeHref, toResearchUrl } from '@/renderer/research/foundation/urls/research-url'

type Descriptor = ResourceReference & { read_only?: boolean }

/**
 * Has to hold every key that `show` in libraryPathOf can set, or a selection left from an earlier
 * link could stay beside the new one.
 */
const LIBRARY_QUERY_KEYS = [
  'factor',
  'strategy',
  'run',
  'factor_view',
  'factor_version',
  'tuning_id',
  'strategy_run',
  'strategy_view',
  'strategy_tuning_id',
]

const ownerKindOf = ({ kind }: AssetReference): ResearchAssetKind =>
  kind.startsWith('strategy') ? 'strategy' : 'factor'

async function describeBacktest(id: string): Promise<Descriptor> {
  const { strategy_id, source_revision, config_revision, market } = await strategiesApi.backtest(id)
  // A backtest without a `strategy_id` skips the second request and fails the check below, since
  // there is no owner to compare.
  const strategy = strategy_id ? await strategiesApi.get(strategy_id) : undefined
  if (!strategy || (strategy.strategy_id ?? strategy.id) !== strategy_id) throw new Error('策略回测与策略所有者不一致')
  return {
    id,
    strategy_id,
    source_revision,
    config_revision,
    kind: 'strategy_backtest',
    title: `${strategy.title || t('策略', '策略', 'Strategy')} · ${t('回测', '回測', 'Backtest')}`,
    run_id: id,
    market: market ?? strategy.market,
    code_type: 'python',
    read_only: true,
    view_tab: 'analyses',
  }
}

async function describeAnalysis(linkedId: string): Promise<Descriptor> {
  // The linked id fills in when the response carries none.
  const { id = linkedId, factor_id, title, source_revision, code_sha256 } = await factorsApi.runDetail(linkedId)
  return {
    id,
    factor_id,
    source_revision,
    code_sha256,
    kind: 'factor_analysis',
    title: (title || t('因子', '因子', 'Factor')) + t('分析结果', '分析結果', ' analysis'),
    run_id: id,
    view_tab: 'analyses',
  }
}

async function describeVersion(id: string): Promise<Descriptor> {
  const version = await factorsApi.version(id)
  // One matching id is enough; the descriptor then keeps the linked id for both fields.
  if (version.id !== id && version.factor_version_id !== id) throw new Error('因子版本链接与返回快照不一致')
  return {
    kind: 'factor_version',
    id,
    factor_id: version.factor_id,
    factor_version_id: id,
    title: version.title || version.name,
    market: version.market,
    code_type: version.code_type === 'formula' ? 'formula' : 'python',
    read_only: true,
    view_tab: 'versions',
  }
}

async function describeAsset(reference: AssetReference): Promise<Descriptor> {
  const kind = ownerKindOf(reference)
  const api = kind === 'strategy' ? strategiesApi : factorsApi
  const isTuning = reference.kind.endsWith('_tuning')
  // A tuning takes two requests: its detail names the owner, and the owner is then loaded like a
  // plain asset. An owner id absent from the detail becomes the string 'undefined', which fails
  // the test for 24 lowercase hex digits and so is refused before `api.get`.
  const id = isTuning ? String((await api.tuningDetail(reference.id))[`${kind}_id`]) : reference.id
  if (isTuning && !/^[\da-f]{24}$/.test(id)) {
    throw new Error(kind === 'strategy' ? '无法确认此调优任务所属的策略' : '无法确认此调优任务所属的因子')
  }
  const { title, source_revision, config_revision, code_sha256, market, code_type, validation, deleted_at } =
    await api.get(id)
  if (deleted_at) throw new Error(kind === 'strategy' ? '该策略不存在或已清理' : '该因子不存在或已清理')
  return {
    kind,
    id,
    title,
    source_revision,
    config_revision,
    code_sha256,
    market,
    code_type,
    [`${kind}_id`]: id,
    validation: validation ?? undefined,
    ...(isTuning ? { tuning_id: reference.id, view_tab: 'tuning' } : { view_tab: 'code' }),
  }
}

function describe(reference: AssetReference): Promise<Descriptor> {
  if (reference.kind === 'strategy_backtest') return describeBacktest(reference.id)
  if (reference.kind === 'factor_analysis') return describeAnalysis(reference.id)
  return reference.kind === 'factor_version' ? describeVersion(reference.id) : describeAsset(reference)
}

/** Loads what a link names, checks that it belongs where the link says, and describes the tab that shows it. */
export const resolveResearchLink = async (reference: AssetReference): Promise<Descriptor> => ({
  ...(await describe(reference)),
  workspace_id: 'personal',
})

/** The tab that stands for a link until it is known what it leads to: a tuning names neither its factor nor strategy. */
export const waitingTabOf = ({ kind, id }: AssetReference): ResourceReference => {
  if (kind === 'factor' || kind === 'strategy') return { kind, id, view_tab: 'code' }
  // The id is the tuning's own under its owner's kind; the look-up later gives the owner's id and
  // moves this one to `tuning_id`.
  if (kind === 'factor_tuning') return { kind: 'factor', id }
  return kind === 'strategy_tuning' ? { kind: 'strategy', id } : { kind, id }
}

/** Where the library shows the same thing, for a link followed outside a conversation. */
export function libraryPathOf(currentPath: string, reference: AssetReference, descriptor: ResourceReference): string {
  const owner = ownerKindOf(reference)
  const isFactor = owner === 'factor'
  // The owner's id comes first because a run's or version's `id` is its own: an analysis 'x' of
  // factor 'f' needs 'f' in the path and 'x' in the query.
  const assetId = descriptor.strategy_id ?? descriptor.factor_id ?? descriptor.id
  const url = toResearchUrl(libraryUrl(currentPath, isFactor ? 'factors' : 'strategies', assetId, '/'))
  for (const key of LIBRARY_QUERY_KEYS) url.searchParams.delete(key)

  function show(idKey: string, view: string): void {
    url.searchParams.set(idKey, reference.id)
    url.searchParams.set(`${owner}_view`, view)
  }
  // A plain factor or strategy matches no branch, as its kind equals `owner`, and gets a path
  // without a selection.
  if (reference.kind === 'factor_version') show('factor_version', 'versions')
  else if (reference.kind.endsWith('_tuning')) show(isFactor ? 'tuning_id' : 'strategy_tuning_id', 'tuning')
  else if (reference.kind !== owner) show(isFactor ? 'run' : 'strategy_run', 'analyses')
  return relativeHref(url)
}
