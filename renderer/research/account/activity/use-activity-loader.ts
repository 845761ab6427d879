/*
 * Loads activity for the selected metric and keeps the results in a reactive map, from which the
 * exposed activity is read. Changing the metric triggers a load at once, and a cached metric needs
 * no request.
 */
import { computed, shallowReactive, shallowRef, watch } from 'vue'
import { isAbortError } from '@/renderer/research/foundation/errors/api-error'
import { resolveErrorMessage } from '@/renderer/research/foundation/errors/resolve'
import { readToken } from '@/renderer/research/foundation/requests/core'
import { useLatest } from '@/renderer/utils/use-latest'
import { loadProfileActivity } from './activity-api'
import type { Activity, ActivityMetric } from './activity-records'

/** The selected metric and its activity. Each metric is read once; only a retry reads it again. */
export function useActivityLoader() {
  const latest = useLatest()
  const metric = shallowRef<ActivityMetric>('compute')
  const cache = shallowReactive(new Map<ActivityMetric, Activity>())
  const loading = shallowRef(false)
  const error = shallowRef('')

  async function loadActivity(force = false): Promise<void> {
    // Aborting comes before the cache check, so switching to a cached metric also stops a request
    // still running for another one.
    latest.abort()
    // Both are fixed before the wait: the metric may change meanwhile, and a result fetched under
    // another sign-in token must not enter the cache.
    const wanted = metric.value
    const token = readToken()
    error.value = ''
    loading.value = force || !cache.has(wanted)
    if (!loading.value) return
    try {
      const activity = await latest((signal) => loadProfileActivity(wanted, signal))
      if (!activity) return
      if (readToken() === token) cache.set(wanted, activity)
    } catch (failure) {
      if (!isAbortError(failure)) error.value = resolveErrorMessage(failure)
    }
    loading.value = false
  }
  watch(metric, () => loadActivity(), { immediate: true })

  return { metric, activity: computed(() => cache.get(metric.value) ?? null), loading, error, loadActivity }
}
