/*
 * Merges three sources into one reactive object: the editor store in live mode, a loaded version
 * in version mode, a run's record in frozen mode. The props decide the mode, and watchers load
 * what it needs while the tab is active. Loads feed each other: a version or run can reveal the
 * asset id, which in turn triggers the read of the asset. The run is shared state, because
 * use-document-runs also assigns it through the returned proxy.
 */
import { computed, proxyRefs, shallowRef, watch } from 'vue'
import { useI18n } from '@/renderer/research/foundation/i18n'
import type { PlainObject } from '@/renderer/research/foundation/records/plain-object'
import type { StrategyBacktest } from '@/renderer/research/foundation/records/runs'
import { asRecord } from '@/renderer/research/results/records/readers'
import { runApiFor } from '@/renderer/research/runs/run/run-api'
import { assetApiFor } from '../shared/asset-api'
import { kindLabel, ownerIdOf } from '../shared/asset-kinds'
import { useRemoteValue } from '../shared/use-remote-value'
import { useAssetEditor } from '../store/use-asset-editor'
import { readVersion } from '../versions/read-version'
import { declaredAssetId, shownVersionId, type DocumentProps } from './document-resource'

export type DocumentContent = ReturnType<typeof useDocumentContent>

/** What the document shows: the editable working copy, a saved version, or the frozen source of a run. */
export function useDocumentContent(props: DocumentProps) {
  // Read once, so a later change of the kind prop is not followed here.
  const { kind } = props
  const { t } = useI18n()
  const versionId = computed(() => shownVersionId(props))
  // A version id wins over savedResultOnly.
  const mode = computed(() => {
    if (versionId.value) return 'version'
    return props.savedResultOnly ? 'frozen' : 'live'
  })

  const version = useRemoteValue(() => readVersion(kind, versionId.value, declaredAssetId(props)))
  /** The selected run as last reported. Factor analyses simply lack the backtest's fields. */
  const currentRun = shallowRef<StrategyBacktest>()
  // Can be empty at first and fill in once a version or run has arrived, so whatever depends on it
  // has to watch it.
  const assetId = computed(
    () => declaredAssetId(props) || ownerIdOf(version.value, kind) || ownerIdOf(currentRun.value, kind),
  )
  const store = useAssetEditor(
    kind,
    () => assetId.value,
    () => !!props.active && mode.value === 'live',
  )

  // Registered ahead of the loading watcher, so that on a change of version the reset does not
  // land on a load that has just begun.
  watch(versionId, version.reset)
  watch(
    [versionId, () => props.active],
    ([id, active]) => {
      if (id && active) void version.load()
    },
    { immediate: true },
  )

  /** The asset as it is now, for the tuning pane of a document that has no working copy. */
  const frozenSource = useRemoteValue(() => assetApiFor(kind).getSource(assetId.value))
  watch(
    [assetId, () => props.active, mode],
    ([id, active]) => {
      if (id && active && mode.value !== 'live') void frozenSource.load()
    },
    { immediate: true },
  )

  const frozenRun = useRemoteValue(() => runApiFor(kind).detail(props.resource.id))
  // The assignment fills only an empty slot: a run that was set while the request was under way
  // stays.
  async function loadFrozenRun(): Promise<void> {
    await frozenRun.load()
    currentRun.value ??= frozenRun.value
  }
  /** A run's tab may not name its asset; the run's record does. */
  const runWithoutAsset = () =>
    props.active && mode.value === 'frozen' && !assetId.value ? props.resource.id : undefined
  // Once the loaded run yields an asset id, the getter turns undefined and the callback does
  // nothing; the watcher above then loads the asset.
  watch(runWithoutAsset, (runId) => runId && loadFrozenRun(), { immediate: true })

  const record = computed(() => store.asset ?? version.value ?? currentRun.value)
  const frozenError = computed(() => frozenSource.error || frozenRun.error)
  // Frozen mode asks the run directly, because record would prefer the store's asset or a version.
  const market = computed((): string => {
    const shown = mode.value === 'frozen' ? currentRun.value : record.value
    return shown?.market ?? props.resource.market ?? 'stock'
  })

  /** Undefined until it is known. */
  const ownTitle = computed(() => {
    // A loaded asset decides alone, even with an empty title; the fallbacks apply only without
    // one.
    if (store.asset) return store.title
    const { factor_title, name, title } = version.value ?? {}
    return factor_title || name || title || currentRun.value?.title || props.resource.title || undefined
  })

  const description = computed(() => {
    const text = store.asset ? store.description : asRecord(record.value).description
    return typeof text === 'string' ? text : ''
  })

  const code = computed(() => {
    if (mode.value === 'live') return store.code
    const shown = mode.value === 'version' ? version.value : currentRun.value
    return shown?.code ?? ''
  })

  // An ETF strategy run with params { n: 5 } and no parameters gives { backtest: { n: 5 } }; with
  // another market it falls through to asRecord(undefined).
  const parameters = computed((): PlainObject => {
    if (mode.value === 'live') return store.parameters
    if (mode.value === 'version') return asRecord(version.value?.parameters ?? version.value?.params)
    const run = currentRun.value
    if (kind === 'factor') return asRecord(run?.params)
    if (run?.parameters || market.value !== 'etf') return asRecord(run?.parameters)
    return { backtest: run?.params }
  })

  // A live reload does not count while an asset is already there, and frozen mode stops waiting at
  // the first run or error.
  const isLoading = computed(() => {
    if (mode.value === 'live') return store.loading && !store.asset
    return mode.value === 'version' ? version.loading : !currentRun.value && !frozenError.value
  })

  return proxyRefs({
    kind,
    mode,
    assetId,
    versionId,
    store,
    version,
    currentRun,
    frozenError,
    // The failed run goes first, since the asset id may have to come from it.
    retryFrozen: () => (frozenRun.error ? loadFrozenRun() : frozenSource.load()),
    record,
    asset: computed(() => store.asset ?? frozenSource.value),
    market,
    ownTitle,
    title: computed(() => ownTitle.value ?? kindLabel(kind, t)),
    description,
    code,
    codeType: computed(() => record.value?.code_type ?? props.resource.code_type ?? 'python'),
    parameters,
    isLoading,
    /** False when the record that holds the shown code and parameters could not be read. */
    hasSource: computed(() => !!{ live: store.asset, version: version.value, frozen: currentRun.value }[mode.value]),
  })
}
