/*
 * Holds an asset's list of tuning batches and keeps the selected one up to date. loadList fetches
 * the list, selects the first entry if nothing is selected and calls follow, which reads the
 * detail and then opens the event stream. Details and events alike enter through takeIn, which
 * merges them into the snapshot and the matching list entry. When the stream falls silent, catchUp
 * reads the batch again and replaces the stream. A change of asset, kind or active flag restarts
 * or stops all of this.
 */
import { useTimeoutFn } from '@vueuse/core'
import { computed, onScopeDispose, ref, shallowRef, watch } from 'vue'
import type { ResearchEvent } from '@/renderer/research/foundation/events/research-event'
import { STREAM_SILENCE_MS } from '@/renderer/research/foundation/events/stream'
import type { ResearchAsset } from '@/renderer/research/foundation/records/assets'
import type { PlainObject } from '@/renderer/research/foundation/records/plain-object'
import type { TuningTask } from '@/renderer/research/foundation/records/tunings'
import { assetIdOf, errorText } from '@/renderer/research/results/records/readers'
import { useLatest } from '@/renderer/utils/use-latest'
import { scalarText } from '@/renderer/utils/values'
import type { RunKind } from '../run/run-api'
import { isActiveTuning, mergeTuningSnapshot, tuningIdOf, tuningOfStreamValue } from './records/snapshots'
import { tuningApiFor } from './tuning-api'

export interface TuningHost {
  kind: RunKind
  asset: ResearchAsset
  active: boolean
  preferredTaskId?: string
  /**
   * Called by follow once the detail is confirmed to belong to the asset, not at the moment of
   * selection.
   */
  onSelectedTaskChange?: (taskId: string) => void
}

/** The tuning batches of an asset, and the selected one followed live. */
export function useTuningBatches(host: TuningHost) {
  // Shallow, so only a new array triggers updates. Replace the list instead of changing its
  // entries in place.
  const tasks = shallowRef<TuningTask[]>([])
  const selectedTaskId = ref('')
  const snapshot = shallowRef<TuningTask>()
  const error = ref('')
  const isReadingList = ref(false)
  const isReadingBatch = ref(false)

  const api = () => tuningApiFor(host.kind)
  const assetId = computed(() => assetIdOf(host.asset))
  // The owner field depends on the kind: for "factor" the batch's factor_id must equal the asset
  // id. Both the batch and its owner have to match.
  const isSelected = (batch: TuningTask) =>
    tuningIdOf(batch) === selectedTaskId.value && scalarText(batch[`${host.kind}_id`]) === assetId.value
  /** The snapshot, unless it is of an earlier selection. */
  const task = computed(() => (snapshot.value && isSelected(snapshot.value) ? snapshot.value : undefined))
  // A reread of a batch that is already on screen does not count as loading.
  const loading = computed(() => (isReadingList.value || isReadingBatch.value) && !task.value)

  const latestList = useLatest()
  const latestReread = useLatest()
  /** Aborting it ends the detail read and the stream of the followed batch. */
  let following: AbortController | undefined
  // Each start sets the timer back to its full length. stopFollowing leaves it running, so catchUp
  // has to check for itself whether there is still something to do.
  const silence = useTimeoutFn(() => void catchUp(), STREAM_SILENCE_MS, { immediate: false })
  // The id last passed to onSelectedTaskChange, so that following the same batch again does not
  // report it twice.
  let reportedTaskId = ''

  function stopFollowing(): void {
    following?.abort()
    latestReread.abort()
    // Must be reset here, because an aborted follow leaves the flag alone in its finally block.
    isReadingBatch.value = false
  }
  onScopeDispose(stopFollowing)

  /** Keeps the picker's entry as fresh as the batch on screen. */
  function foldIntoList(): void {
    const shown = task.value
    if (!shown) return
    const isShown = (entry: TuningTask) => tuningIdOf(entry) === selectedTaskId.value
    // A selected batch that the list lacks, such as a preferred one, is appended at the end.
    tasks.value = tasks.value.some(isShown)
      ? tasks.value.map((entry) => (isShown(entry) ? mergeTuningSnapshot(entry, shown) : entry))
      : [...tasks.value, shown]
  }

  function takeIn(batch: TuningTask): void {
    // A late answer for a batch that is no longer selected must not overwrite the current
    // snapshot.
    if (tuningIdOf(batch) !== selectedTaskId.value) return
    snapshot.value = mergeTuningSnapshot(snapshot.value, batch)
    foldIntoList()
  }

  async function loadList(): Promise<void> {
    stopFollowing()
    isReadingList.value = true
    error.value = ''
    try {
      const list = await latestList((signal) => api().tunings(assetId.value, signal))
      // Leaves isReadingList untouched, since it now belongs to the newer read or was reset by
      // whoever aborted this one.
      if (!list) return
      tasks.value = list
      // The fetched list has just replaced the old one, so the batch on screen is merged back in.
      foldIntoList()
      // An existing selection wins over the first entry. If the id stays empty, follow returns
      // without reading anything.
      selectedTaskId.value ||= tuningIdOf(list[0] ?? {})
      void follow()
    } catch (failure) {
      error.value = errorText(failure)
    }
    isReadingList.value = false
  }

  /** Reads the selected batch afresh and opens its stream. */
  async function follow(): Promise<void> {
    stopFollowing()
    const id = selectedTaskId.value
    if (!id || !host.active) return
    following = new AbortController()
    const { signal } = following
    isReadingBatch.value = true
    error.value = ''
    try {
      const detail = await api().tuningDetail(id, signal)
      // A newer follow may have begun during the wait; its abort keeps this one from taking in the
      // detail or opening a second stream.
      if (signal.aborted) return
      if (!isSelected(detail)) throw new Error('无法确认此调优批次属于当前资产。')
      takeIn(detail)
      if (reportedTaskId !== id) host.onSelectedTaskChange?.(id)
      reportedTaskId = id

      openStream(id, detail, signal)
    } catch (failure) {
      if (!signal.aborted) error.value = errorText(failure)
    } finally {
      // An aborted read must not clear the flag, which its successor may have set again.
      if (!signal.aborted) isReadingBatch.value = false
    }
  }

  function openStream(id: string, detail: TuningTask | undefined, signal: AbortSignal): void {
    // Kept per stream: a reset event that comes again with the same cursor causes one reread only.
    const seenResets = new Set<string>()
    silence.start()
    api().subscribe<PlainObject>(id, {
      signal,
      initialValue: { ...detail },
      onValue: (value, event) => takeEvent(value, event, seenResets),
      onError: (failure) => (error.value = errorText(failure)),
    })
  }

  /** Reads a batch that still seems active anew, unseen, and reopens its stream, which may be dead. */
  async function catchUp(): Promise<void> {
    if (isReadingBatch.value || !host.active || !isActiveTuning(task.value)) return
    // Restarted before the reread, so another check follows even if that read fails.
    silence.start()
    const id = selectedTaskId.value
    // The new stream brings the record too, or says what is wrong.
    if (!(await reread().catch(() => true))) return
    // The old stream is ended before its replacement opens, so two streams never feed the same
    // batch.
    following?.abort()
    following = new AbortController()
    openStream(id, task.value, following.signal)
  }

  function takeEvent(value: PlainObject, event: ResearchEvent, seenResets: Set<string>): void {
    silence.start()
    const batch = tuningOfStreamValue(value)
    // The event's own sequence number, when it has one, replaces the batch's, so the merge sees
    // the event's position.
    takeIn(typeof event.source_seq === 'number' ? { ...batch, event_seq: event.source_seq } : batch)
    error.value = ''
    if (!event.reset || seenResets.has(event.cursor)) return
    seenResets.add(event.cursor)
    reread().catch((failure: unknown) => (error.value = errorText(failure)))
  }

  /** False when the batch has been left meanwhile. */
  async function reread(): Promise<boolean> {
    // Stamped with the moment of the request, the response loses against events that overtake it.
    const requestedAt = snapshot.value?.event_seq
    const detail = await latestReread.refresh((signal) => api().tuningDetail(selectedTaskId.value, signal))
    // If the request went out at event_seq 8 and event 9 arrives first, a response without a
    // number of its own is stamped 8, not 9.
    if (detail) takeIn({ ...detail, event_seq: detail.event_seq ?? requestedAt })
    return detail !== undefined
  }

  function select(id: string): void {
    // Selecting the same batch again does nothing once it is loaded, but without a task it tries
    // to follow it again.
    if (id === selectedTaskId.value && task.value) return
    reportedTaskId = ''
    selectedTaskId.value = id
    void follow()
  }

  /** Lists a rerun first, and selects it unless the user has moved on from the batch that it repeats. */
  function addRerun(rerun: TuningTask, ofTaskId: string): void {
    const id = tuningIdOf(rerun)
    tasks.value = [rerun, ...tasks.value.filter((entry) => tuningIdOf(entry) !== id)]
    // Only the selection changes here. Callers must call follow afterwards to read the rerun and
    // open its stream.
    if (host.active && selectedTaskId.value === ofTaskId) selectedTaskId.value = id
  }

  watch(
    [() => `${host.kind}:${assetId.value}`, () => host.active],
    ([owner, active], [previousOwner]) => {
      // Going inactive and back keeps the batch on screen; only another kind or asset clears it.
      // On the first run there is no previous owner, so the preferred batch is taken up here.
      if (owner !== previousOwner) {
        reportedTaskId = ''
        selectedTaskId.value = host.preferredTaskId ?? ''
        snapshot.value = undefined
        tasks.value = []
      }
      if (active) return void loadList()
      latestList.abort()
      isReadingList.value = false
      stopFollowing()
    },
    { immediate: true },
  )
  watch(
    () => host.preferredTaskId,
    (id) => {
      // When asset and preference change together, the watcher above has already selected the id,
      // and this one does nothing.
      if (id && id !== selectedTaskId.value) select(id)
    },
  )

  return { assetId, tasks, selectedTaskId, task, loading, error, loadList, follow, select, addRerun }
}

export type TuningBatches = ReturnType<typeof useTuningBatches>
