/*
 * Holds the paged notification list of the current user, sends the requests that mark items as
 * read, and reports unread counts to its owner. A loaded page supplies rows, a count and, if it is
 * the first, the watermark that marking all needs. Both mark actions run through `mark`, which
 * updates the rows locally once the service has agreed. A change of user aborts what is under way
 * and loads afresh.
 */
import { computed, onScopeDispose, shallowReactive, shallowRef, watch } from 'vue'
import { isAbortError, UnauthorizedError } from '@/renderer/research/foundation/errors/api-error'
import { resolveErrorMessage } from '@/renderer/research/foundation/errors/resolve'
import { useI18n } from '@/renderer/research/foundation/i18n'
import type { FeedbackController } from '@/renderer/research/foundation/kit'
import { readToken } from '@/renderer/research/foundation/requests/core'
import { useCursorPages } from '../use-cursor-pages'
import {
  fetchNotifications,
  markAllNotificationsRead,
  markNotificationRead,
  type NotificationItem,
  type NotificationPage,
  type UnreadCount,
} from './notifications-api'

interface CentreOptions {
  userId(): string
  feedback: FeedbackController
  onUnreadCount(count: number): void
}

/** The shell signs the user out on a 401, so the centre says nothing. */
const isSilent = (error: unknown) => isAbortError(error) || error instanceof UnauthorizedError

/** The list of notifications and the requests that mark them read. */
export function useNotificationCentre({ userId, feedback, onUnreadCount }: CentreOptions) {
  const { t } = useI18n()
  const watermark = shallowRef<unknown>(null)
  // Ids whose mark request is under way; they block a second request for the same item.
  const marking = shallowReactive(new Set<string>())
  const isMarkingAll = shallowRef(false)
  const hasWatermark = computed(() => watermark.value !== null && watermark.value !== '')
  let marks = new AbortController()
  /** A page that was requested before a mark finished may still count that notification as unread. */
  let isPageCountStale = false

  function loadNotifications(before: string | undefined, signal: AbortSignal): Promise<NotificationPage> {
    // A request that starts now sees all finished marks, so its count can be believed until
    // another mark completes.
    isPageCountStale = false
    return fetchNotifications({ before, signal })
  }

  const pages = useCursorPages<NotificationItem, NotificationPage>({
    read: loadNotifications,
    itemsOf: (page) => page.notifications,
    fallback: () =>
      t(
        '通知暂时无法加载，请重试。',
        '通知暫時無法載入，請重試。',
        'Notifications are temporarily unavailable. Please retry.',
      ),
    isSilent,
    onPage(page, kind) {
      // Older pages must not replace the watermark, because it stands for the newest state the
      // user has been shown.
      if (kind === 'first') watermark.value = page.read_watermark ?? null
      if (!isPageCountStale) onUnreadCount(page.unread_count)
    },
  })

  // Resolves to the new unread count, or to undefined when the request failed or its answer no
  // longer applies. It does not reject on a failed request, so callers need no error handling.
  async function mark(
    eventName: string,
    send: (signal: AbortSignal) => Promise<UnreadCount>,
    covers: (item: NotificationItem) => boolean,
    onEnd: () => void,
  ): Promise<number | undefined> {
    // Taken before the wait because `reset` replaces `marks`: reading it afterwards would find the
    // fresh controller and accept an answer meant for the previous user.
    const { signal } = marks
    const token = readToken()
    const isStale = () => signal.aborted || readToken() !== token
    try {
      const { unread_count } = await send(signal)
      if (isStale()) return undefined
      const read_at = new Date().toISOString()
      // Rows get new objects in a new array, and those already read keep their own time.
      pages.state.items = pages.state.items.map((item) => (!item.read_at && covers(item) ? { ...item, read_at } : item))
      isPageCountStale = true
      onUnreadCount(unread_count)
      return unread_count
    } catch (error) {
      if (isStale() || isSilent(error)) return undefined
      feedback.notify({ tone: 'error', message: resolveErrorMessage(error), eventKey: `${eventName}:${Date.now()}` })
      return undefined
    } finally {
      // After an abort, `reset` has already cleared the busy flags, and a flag set since then
      // belongs to a newer mark.
      if (!signal.aborted) onEnd()
    }
  }

  async function markOneRead({ id, read_at }: NotificationItem): Promise<void> {
    if (read_at || marking.has(id)) return
    marking.add(id)
    const send = (signal: AbortSignal) => markNotificationRead(id, signal)
    await mark(
      `read:${id}`,
      send,
      (item) => item.id === id,
      () => marking.delete(id),
    )
  }

  async function markAllRead(): Promise<void> {
    if (!hasWatermark.value || isMarkingAll.value) return
    isMarkingAll.value = true
    const send = (signal: AbortSignal) => markAllNotificationsRead(watermark.value, signal)
    // Zero and undefined both skip the refresh: either nothing is left unread, or the mark did not
    // succeed.
    const unread = await mark(
      'read-all',
      send,
      () => true,
      () => (isMarkingAll.value = false),
    )
    // They came after the list was read, and so are not in it.
    if (unread) await pages.refresh()
  }

  function reset(): void {
    pages.abort()
    marks.abort()
    // An aborted controller stays aborted, so later marks need a new one.
    marks = new AbortController()
    marking.clear()
    isMarkingAll.value = false
    feedback.clear()
  }

  // Runs at once as well, which makes this the initial load.
  watch(
    userId,
    () => {
      reset()
      watermark.value = null
      pages.reload()
    },
    { immediate: true },
  )
  onScopeDispose(reset)

  return { pages, marking, isMarkingAll, hasWatermark, markOneRead, markAllRead, reset }
}
