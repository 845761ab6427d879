/*
 * Keeps reactive information about one user's sandbox by polling the service, and saves a new idle
 * delay. Each successful read updates the offset between the clocks and the information, and
 * delay() derives the next wait from them. A save lays its value over later responses until the
 * service agrees or has used up its allowance of reads. The watcher on user and visibility starts
 * and stops the polling, and clears everything when the user changes.
 */
import { computed, ref, shallowRef, watch } from 'vue'
import { resolveErrorMessage } from '@/renderer/research/foundation/errors/resolve'
import { useI18n } from '@/renderer/research/foundation/i18n'
import { isRecord } from '@/renderer/utils/values'
import { sandboxApi } from '@/renderer/research/foundation/sandbox/sandbox-api'
import type { SandboxInfo } from '@/renderer/research/foundation/sandbox/sandbox-info'
import { steadyNow } from '@/renderer/utils/steady-now'
import { createVisibilityPoller, type VisibilityPoller } from '@/renderer/utils/visibility-poller'
import { backoffDelay, backsOff, idleDeadlineOf, parseTime, pollDelay } from './sandbox-rules'

/** The service may take this many reads to apply a saved delay. */
const OVERRIDDEN_READS = 2

/** The user's sandbox, polled while the workbench is open, and the saving of its idle delay. */
export function useSandboxStatus(props: { userId: string; visible: boolean; activeRunId: string }) {
  const { t } = useI18n()
  const info = shallowRef<SandboxInfo>()
  const statusError = ref('')
  const saveError = ref('')
  const saving = ref(false)
  const outOfSync = ref(false)
  const clock = ref(Date.now())
  const serverOffset = ref(0)

  // Holds the deadlines by their time, so a deadline that the service moves to a new time counts
  // as ahead again.
  const reachedDeadlines = new Set<number>()
  // The end is measured on the steady clock, not on Date.now(). Zero means that no back-off is
  // running.
  let backoff = { failures: 0, until: 0 }
  let override: { seconds: number; readsLeft: number } | undefined
  // Rises with each successful save. A read that began before it may carry the old delay, and is
  // dropped.
  let saveGeneration = 0
  let save: AbortController | undefined
  let poller: VisibilityPoller | undefined

  // The offset is the service's clock minus the local one. With a service 120 s behind, a deadline
  // at -59 s on its clock is 61 s away at local time 0.
  const timeUntil = (serverTime: number) => serverTime - serverOffset.value - Date.now()

  function tick(): void {
    clock.value = Date.now()
  }

  function backOff(): void {
    const failures = backoff.failures + 1
    backoff = { failures, until: steadyNow() + backoffDelay(failures) }
  }

  function clearBackoff(): void {
    backoff = { failures: 0, until: 0 }
  }

  /** A deadline that has passed no longer brings reads forward, even if the service goes on reporting it. */
  function markReachedDeadline(): void {
    const deadline = idleDeadlineOf(info.value)
    if (deadline !== undefined && timeUntil(deadline) <= 0) reachedDeadlines.add(deadline)
  }

  // Applied once to each accepted response, since it counts down the reads left. While the service
  // still reports another delay, the saved one is shown and the deadline hidden, as that belongs
  // to the old delay. An agreeing response ends the override early; after two disagreeing ones the
  // third is shown as it is and sets outOfSync.
  function withSavedDelay(response: SandboxInfo): SandboxInfo {
    if (!override) return response
    const agrees = response.idle_seconds === override.seconds
    if (!agrees && override.readsLeft > 0) {
      override.readsLeft -= 1
      return { ...response, idle_seconds: override.seconds, idle_deadline_at: null }
    }
    override = undefined
    outOfSync.value = !agrees
    return response
  }

  async function read(signal: AbortSignal): Promise<void> {
    const generation = saveGeneration
    const isStale = () => signal.aborted || generation !== saveGeneration
    try {
      const response = await sandboxApi.get(signal)
      if (isStale()) return
      // Must come before the offset and the information change: a corrected offset could put the
      // deadline just passed ahead again and cause another early read.
      markReachedDeadline()
      const serverTime = parseTime(response.server_time)
      if (serverTime !== undefined) serverOffset.value = serverTime - Date.now()
      info.value = withSavedDelay(response)
      statusError.value = ''
      clearBackoff()
      tick()
    } catch (failure) {
      // A read that was aborted or overtaken by a save must not report its failure or alter the
      // back-off either.
      if (isStale()) return
      statusError.value = resolveErrorMessage(
        failure,
        t(
          '沙箱状态暂时无法更新，请稍后重试。',
          '沙箱狀態暫時無法更新，請稍後再試。',
          'Sandbox status is temporarily unavailable. Please try again later.',
        ),
      )
      if (isRecord(failure) && backsOff(failure.status)) backOff()
      else clearBackoff()
    }
    // Runs after a failure too, so a deadline that passed meanwhile does not keep asking for
    // immediate reads.
    markReachedDeadline()
  }

  function delay(): number {
    // The poller's `notBefore` does the waiting.
    if (backoff.until > 0) return 0
    const deadline = idleDeadlineOf(info.value)
    const isAhead = deadline !== undefined && !reachedDeadlines.has(deadline)
    return pollDelay(info.value, Boolean(props.activeRunId), isAhead ? timeUntil(deadline) : undefined)
  }

  // The aborted save returns without touching any state, so the saving flag has to be reset here.
  function forgetUser(): void {
    save?.abort()
    info.value = undefined
    override = undefined
    statusError.value = ''
    saveError.value = ''
    saving.value = false
    outOfSync.value = false
    serverOffset.value = 0
    reachedDeadlines.clear()
    clearBackoff()
  }

  /** Returns the function that stops it. */
  function startSandboxPolling(): () => void {
    tick()
    poller = createVisibilityPoller({ read, delay, notBefore: () => backoff.until, onWake: tick })
    // Moves the countdown on between reads, and rests while the page is hidden.
    const timer = setInterval(() => {
      if (!document.hidden) tick()
    }, 1000)
    return () => {
      poller?.dispose()
      poller = undefined
      clearInterval(timer)
    }
  }

  async function saveSandboxIdleSeconds(seconds: number): Promise<void> {
    // One save runs at a time, and a value equal to the shown one is not sent.
    if (!props.visible || !info.value || saving.value || seconds === info.value.idle_seconds) return
    save = new AbortController()
    const { signal } = save
    saving.value = true
    saveError.value = ''
    try {
      const { idle_seconds } = await sandboxApi.updateIdleSeconds(seconds, signal)
      if (signal.aborted) return
      // Has to precede the new read below, which would otherwise count as older than the save and
      // be dropped.
      saveGeneration++
      override = { seconds: idle_seconds, readsLeft: OVERRIDDEN_READS }
      outOfSync.value = false
      // Takes the delay that the service confirmed, which may differ from the one asked for. The
      // old deadline goes, so no countdown runs until a read brings a new one.
      info.value = { ...info.value, idle_seconds, idle_deadline_at: null }
      clearBackoff()
      poller?.invalidate()
    } catch (failure) {
      if (signal.aborted) return
      saveError.value = resolveErrorMessage(
        failure,
        t(
          '沙箱设置保存失败，请稍后重试。',
          '沙箱設定儲存失敗，請稍後再試。',
          'Could not save sandbox settings. Please try again.',
        ),
      )
    }
    // Reached after success and failure, but not after an abort, when the flag may already belong
    // to another user's save.
    saving.value = false
  }

  // Hiding the workbench stops the polling but keeps the information, while a new user clears it
  // first. The immediate run starts the polling at setup.
  watch(
    [() => props.userId, () => props.visible],
    ([userId, visible], [userBefore], onCleanup) => {
      if (userId !== userBefore) forgetUser()
      if (visible && userId) onCleanup(startSandboxPolling())
    },
    { immediate: true },
  )
  // The start or end of a run changes the pace, so the wait already under way is cut short. While
  // nothing is polled, there is no poller to notify.
  watch(
    () => props.activeRunId,
    () => poller?.invalidate(),
  )

  return {
    info,
    statusError,
    saveError,
    saving,
    outOfSync,
    serverNow: computed(() => clock.value + serverOffset.value),
    saveSandboxIdleSeconds,
  }
}
