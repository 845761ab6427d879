import { computed, onMounted, proxyRefs, ref, shallowRef, toRef, watch } from 'vue'
import { isSameValue } from '@/renderer/research/foundation/charts/use-stable'
import type { ResearchRun } from '@/renderer/research/foundation/records/runs'
import { useResearchList } from '@/renderer/research/foundation/requests/research-list'
import { errorText, isActiveRunStatus, runIdOf } from '@/renderer/research/results/records/readers'
import { runApiFor } from '@/renderer/research/runs/run/run-api'
import { initialRunId, type DocumentProps } from './document-resource'
import type { DocumentContent } from './use-document-content'

export type DocumentRuns = ReturnType<typeof useDocumentRuns>

/** The document's run history and which run is selected. */
export function useDocumentRuns(props: DocumentProps, content: DocumentContent) {
  const selectedId = ref(initialRunId(props.resource))
  const reads = useResearchList<ResearchRun[]>([], errorText)
  const list = toRef(reads, 'data')
  const isLoaded = ref(false)
  const readState = shallowRef<{ id?: string; loading: boolean; error?: string }>()

  async function load(): Promise<void> {
    const { assetId } = content
    if (!assetId) return
    // Every poll of the store asks again, which must not starve a slow read.
    await reads.refresh(
      () => runApiFor(props.kind).runs(assetId),
      (runs) => {
        isLoaded.value = true
        selectedId.value ||= runIdOf(runs[0]) ?? ''
        return isSameValue(runs, list.value) ? list.value : runs
      },
    )
  }

  function update(run: ResearchRun): void {
    content.currentRun = run
    const index = list.value.findIndex((listed) => runIdOf(listed) === runIdOf(run))
    list.value = index < 0 ? [run, ...list.value] : list.value.with(index, run)
  }

  /** Selects the run, unless the user has selected another one since it was requested. */
  function addStarted(run: ResearchRun, selectedBefore: string): void {
    const id = runIdOf(run) ?? ''
    // A list read before the start would not have the run.
    reads.abort()
    const started = { ...run, id, status: run.status || 'queued' }
    list.value = [started, ...list.value.filter((listed) => runIdOf(listed) !== id)]
    if (!selectedBefore || !selectedId.value || selectedId.value === selectedBefore) {
      selectedId.value = id
      content.currentRun = started
    }
    void load()
  }

  /** The full record of the selected run, once the run panel has read it. */
  const selected = computed(() => (runIdOf(content.currentRun) === selectedId.value ? content.currentRun : undefined))

  /** A factor runs one analysis at a time; a strategy waits only for the selected backtest. */
  const isRunActive = computed(() => {
    const isActive = (run?: ResearchRun) => isActiveRunStatus(run?.status)
    if (props.kind === 'factor' && list.value.some(isActive)) return true
    // The run panel hears of the end first, unless it is hidden: then only the history does.
    const listed = list.value.find((run) => runIdOf(run) === selectedId.value)
    return isActive(selected.value ?? listed) && isActive(listed ?? selected.value)
  })

  onMounted(load)
  watch([() => content.assetId, () => props.active, () => content.store.asset], () => props.active && load())
  watch(
    () => props.resource.run_id,
    (id) => {
      if (id) selectedId.value = id
    },
  )
  watch([() => props.resource.kind, () => props.resource.id], () => {
    selectedId.value = initialRunId(props.resource)
    content.currentRun = selected.value
    void load()
  })

  return proxyRefs({
    selectedId,
    selected,
    list,
    isLoaded,
    error: toRef(reads, 'failure'),
    retry: reads.retry,
    readState,
    isRunActive,
    load,
    update,
    addStarted,
  })
}
