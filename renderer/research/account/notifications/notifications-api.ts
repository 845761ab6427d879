/*
 * Wraps the notification endpoints: reading a page, reading the unread count, and marking one or
 * all as read. Each function builds a login request with its own fallback message and passes the
 * reply through a reader that picks out the expected fields. Failures reach the caller as rejected
 * promises.
 */
import { path, post, query } from '@/renderer/research/foundation/endpoints/endpoint-helpers'
import { reader } from '@/renderer/research/foundation/endpoints/readers/reader'
import { expectLists, expectRecord } from '@/renderer/research/foundation/endpoints/responses'
import { loginRequest, type RequestOptions } from '@/renderer/research/foundation/requests/request-variants'
import type { ChargeUsage } from '../charge-lines'

export interface NotificationItem extends ChargeUsage {
  title?: string
  read_at?: string | null
  amount_compute?: string | null
  billing_created_at?: string | null
}

/**
 * Pages and mark replies carry this count too, so a caller can update its display after any of
 * these requests without asking again.
 */
export interface UnreadCount {
  unread_count: number
}

export interface NotificationPage extends UnreadCount {
  notifications: NotificationItem[]
  next_cursor?: string | null
  /** Opaque: "mark all read" sends it back, so that later notifications stay unread. */
  read_watermark?: unknown
}

const readCount = reader<UnreadCount>({ scalars: 'unread_count' })
const readNotification = reader<NotificationItem>({ texts: 'title', scalars: 'id read_at billing_created_at' })

const LOAD_FAILED = '通知暂时无法加载，请重试。'

const notificationRequest = (url: string, options: RequestOptions, fallback = '通知请求暂时无法完成，请重试。') =>
  loginRequest(url, options, { fallback })

/**
 * Leaving out `before` asks for the newest page; passing the `next_cursor` of one page asks for
 * the page after it.
 */
export function fetchNotifications(options: { limit?: number; before?: string; signal?: AbortSignal } = {}) {
  const { limit = 10, before, signal } = options
  const request = notificationRequest(`/notifications${query({ limit, before })}`, { signal }, LOAD_FAILED)
  return expectLists<NotificationPage>(request, { notifications: readNotification }, readCount)
}

export const fetchUnreadNotificationCount = (signal?: AbortSignal) =>
  expectRecord(notificationRequest('/notifications/unread-count', { signal }, LOAD_FAILED), readCount)

/**
 * The `path` tag encodes the id, so `a/1` is sent as `a%2F1` and stays one path segment.
 */
export const markNotificationRead = (id: string, signal?: AbortSignal) =>
  expectRecord(
    notificationRequest(path`/notifications/${id}/read`, { ...post(), signal }, '无法标记为已读，请重试。'),
    readCount,
  )

/**
 * `through` is the watermark of a page, handed back unchanged in the request body.
 */
export const markAllNotificationsRead = (through: unknown, signal?: AbortSignal) =>
  expectRecord(
    notificationRequest('/notifications/read-all', { ...post({ through }), signal }, '全部已读操作失败，请重试。'),
    readCount,
  )
