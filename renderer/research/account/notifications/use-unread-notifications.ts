/*
 * Keeps an unread count for the signed-in user from a visibility-aware poller and lets other code
 * set it directly. A change of user or of the enabled flag resets the count to zero, disposes the
 * old poller and starts a new one if there is a user and a token.
 */
import { readonly, shallowRef, toValue, watch, type MaybeRefOrGetter } from 'vue'
import { readToken } from '@/renderer/research/foundation/requests/core'
import { createVisibilityPoller, type VisibilityPoller } from '@/renderer/utils/visibility-poller'
import { fetchUnreadNotificationCount } from './notifications-api'

const POLL_MS = 30_000

/** The signed-in user's unread count, polled while the page is visible. */
export function useUnreadNotifications(
  userId: () => string | undefined,
  isEnabled: () => boolean = () => true,
  refreshKey: MaybeRefOrGetter<number> = 0,
) {
  const unreadCount = shallowRef(0)
  let poller: VisibilityPoller | undefined
  // Goes up with each direct setting. A poll compares it before and after its request and drops
  // its result if it changed.
  let handSettings = 0

  function show(count: number): void {
    // Negative counts become zero; NaN and undefined leave the last value standing.
    if (Number.isFinite(count)) unreadCount.value = Math.max(0, count)
  }

  watch(
    [userId, isEnabled],
    ([id, enabled], _, onCleanup) => {
      unreadCount.value = 0
      const token = readToken()
      if (!id || !enabled || !token) return
      poller = createVisibilityPoller({
        delay: () => POLL_MS,
        async read(signal) {
          const settingsBefore = handSettings
          const { unread_count } = await fetchUnreadNotificationCount(signal)
          const isSameUser = userId() === id && readToken() === token
          if (!signal.aborted && isSameUser && handSettings === settingsBefore) show(unread_count)
        },
      })
      onCleanup(poller.dispose)
    },
    { immediate: true },
  )

  // Does nothing until a first poller exists.
  const refresh = () => poller?.invalidate()
  watch(() => toValue(refreshKey), refresh)

  /** Wins over any poll that is already under way. */
  function setUnreadCount(count: number): void {
    handSettings++
    show(count)
  }

  return { unreadCount: readonly(unreadCount), setUnreadCount, refresh }
}
