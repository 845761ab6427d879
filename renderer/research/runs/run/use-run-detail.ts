import { onScopeDispose, ref, shallowRef, toValue, watch, type MaybeRefOrGetter } from 'vue'
import { applyResearchEvent, type ResearchEvent } from '@/renderer/research/foundation/events/research-event'
import type { PlainObject } from '@/renderer/research/foundation/records/plain-object'
import type { ResearchRun } from '@/renderer/research/foundation/records/runs'
import { attemptKeyOf, errorText, isActiveRunStatus, jsonEqual } from '@/renderer/research/results/records/readers'
import { useLatest } from '@/renderer/utils/use-latest'
import { withKeptResults, withRereadResults } from './factor-results'
import { runApiFor, type RunKind } from './run-api'
import { hasRunId } from './run-facts'

const sameAttempt = (a?: ResearchRun, b?: ResearchRun) => attemptKeyOf(a) === attemptKeyOf(b)
const sameVersions = (a?: ResearchRun, b?: ResearchRun) => jsonEqual(a?.result_versions ?? {}, b?.result_versions ?? {})

/** Loads the selected run and follows its event stream. While inactive it keeps the record and follows nothing. */
export function useRunDetail(
  kind: MaybeRefOrGetter<RunKind>,
  selectedId: MaybeRefOrGetter<string | undefined>,
  active: MaybeRefOrGetter<boolean> = true,
  onUpdate?: (run: ResearchRun) => void,
) {
  const run = shallowRef<ResearchRun>()
  const loading = ref(false)
  const resultsLoading = ref(false)
  const error = ref('')
  const api = () => runApiFor(toValue(kind))
  const isFactor = () => toValue(kind) === 'factor'

  /** Aborting it ends the detail read and the stream of one load. */
  let currentLoad: AbortController | undefined
  const latestReread = useLatest()

  function store(incoming: ResearchRun): ResearchRun {
    const next = isFactor() ? withKeptResults(run.value, incoming) : incoming
    run.value = next
    onUpdate?.(next)
    return next
  }

  function dropReread(): void {
    latestReread.abort()
    resultsLoading.value = false
  }

  async function load(): Promise<void> {
    const id = toValue(selectedId) ?? ''
    currentLoad?.abort()
    currentLoad = new AbortController()
    const { signal } = currentLoad
    dropReread()
    if (!hasRunId(run.value, id)) {
      run.value = undefined
      error.value = ''
    }
    loading.value = id !== '' && toValue(active)
    if (!loading.value) return

    error.value = ''
    try {
      const detail = await api().detail(id, signal)
      if (signal.aborted) return
      if (!hasRunId(detail, id)) throw new Error('返回的研究运行与当前选择不一致。')
      store(detail)
      api().subscribe(id, {
        signal,
        initialValue: detail,
        onValue: (value, event) => takeEvent(id, value, event),
        onError: (failure) => (error.value = errorText(failure)),
      })
    } catch (failure) {
      if (!signal.aborted) error.value = errorText(failure)
    } finally {
      if (!signal.aborted) loading.value = false
    }
  }

  /** The event goes onto the record on screen, which has re-read results that the stream's own value lacks. */
  function takeEvent(id: string, streamValue: ResearchRun, event: ResearchEvent): void {
    const previous = run.value
    const change = event.reset ? { ...event, event: 'reset' } : event
    const applied = applyResearchEvent((previous ?? {}) as PlainObject, event.base_cursor, change, id, api().eventKind)
    const next = store(applied?.value ?? streamValue)
    error.value = ''
    if (!sameAttempt(previous, next)) dropReread()
    const hasJustSucceeded = next.status === 'succeeded' && previous?.status !== 'succeeded'
    if (isFactor() && (hasJustSucceeded || !sameVersions(previous, next))) void rereadResults(id, next)
  }

  async function rereadResults(id: string, requestedFor: ResearchRun): Promise<void> {
    resultsLoading.value = true
    try {
      const detail = await latestReread((signal) => api().detail(id, signal))
      if (!detail) return
      const shown = run.value
      const fits = sameAttempt(shown, requestedFor) && sameAttempt(detail, requestedFor)
      if (shown && fits && sameVersions(shown, requestedFor)) store(withRereadResults(shown, detail))
    } catch (failure) {
      error.value = errorText(failure)
    }
    resultsLoading.value = false
  }

  /** Stores the record that an action responded with. */
  function merge(response: ResearchRun | undefined): void {
    if (!response || !hasRunId(response, toValue(selectedId) ?? '')) return
    // The stream may end before the response arrives; nothing would correct an older "running" afterwards.
    const shown = run.value
    const hasEnded = shown && sameAttempt(shown, response) && !isActiveRunStatus(shown.status)
    if (!(hasEnded && isActiveRunStatus(response.status))) store(response)
  }

  watch([() => toValue(kind), () => toValue(selectedId), () => toValue(active)], load, { immediate: true })
  onScopeDispose(() => currentLoad?.abort())

  return { run, loading, resultsLoading, error, load, merge }
}
