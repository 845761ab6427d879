import { useTimeoutFn } from '@vueuse/core'
import { onScopeDispose, ref, shallowRef, toValue, watch, type MaybeRefOrGetter } from 'vue'
import { applyResearchEvent, type ResearchEvent } from '@/renderer/research/foundation/events/research-event'
import { STREAM_SILENCE_MS } from '@/renderer/research/foundation/events/stream'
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

  const latestRead = useLatest()
  /** Of the large results of a factor analysis. */
  const latestReread = useLatest()
  /** Aborting it ends the stream. */
  let following: AbortController | undefined
  const silence = useTimeoutFn(() => void catchUp(), STREAM_SILENCE_MS, { immediate: false })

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

  async function read(id: string): Promise<ResearchRun | undefined> {
    const detail = await latestRead.refresh((signal) => api().detail(id, signal))
    if (detail && !hasRunId(detail, id)) throw new Error('返回的研究运行与当前选择不一致。')
    return detail
  }

  async function load(): Promise<void> {
    const id = toValue(selectedId) ?? ''
    following?.abort()
    latestRead.abort()
    dropReread()
    if (!hasRunId(run.value, id)) {
      run.value = undefined
      error.value = ''
    }
    loading.value = id !== '' && toValue(active)
    if (!loading.value) return

    error.value = ''
    try {
      const detail = await read(id)
      if (!detail) return
      store(detail)
      follow(id, detail)
    } catch (failure) {
      error.value = errorText(failure)
    }
    loading.value = false
  }

  /** Opens the run's stream in place of the one before. */
  function follow(id: string, initialValue: ResearchRun): void {
    following?.abort()
    following = new AbortController()
    silence.start()
    api().subscribe(id, {
      signal: following.signal,
      initialValue,
      onValue: (value, event) => takeEvent(id, value, event),
      onError: (failure) => (error.value = errorText(failure)),
    })
  }

  /** Reads a run that still seems active anew, unseen, and reopens its stream, which may be dead. */
  async function catchUp(): Promise<void> {
    const id = toValue(selectedId) ?? ''
    if (loading.value || !toValue(active) || !run.value || !isActiveRunStatus(run.value.status)) return
    silence.start()
    try {
      const detail = await read(id)
      if (!detail) return
      dropReread()
      merge(detail)
      follow(id, detail)
    } catch {
      // The new stream brings the record too, or says what is wrong.
      follow(id, run.value)
    }
  }

  /** The event goes onto the record on screen, which has re-read results that the stream's own value lacks. */
  function takeEvent(id: string, streamValue: ResearchRun, event: ResearchEvent): void {
    silence.start()
    latestRead.abort()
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
  onScopeDispose(() => following?.abort())

  return { run, loading, resultsLoading, error, load, catchUp, merge }
}
