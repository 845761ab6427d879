import { isRecord, scalarText } from '@/renderer/utils/values'
import type { Notice, NoticeList } from './notice-api'

const toCount = (value: unknown) => Math.max(0, Math.trunc(Number(value)) || 0)

/** Whatever the response holds becomes a list that can be rendered. */
export function normalizeNoticeList(data: unknown): NoticeList {
  const { page, totalUnreadCount } = isRecord(data) ? data : ({} as Record<string, unknown>)
  const { records, total } = isRecord(page) ? page : ({} as Record<string, unknown>)
  const items = isRecord(records) ? records.items : records
  const notices = (Array.isArray(items) ? items : [])
    .filter(isRecord)
    .map((item) => ({ ...item, title: scalarText(item.title), content: scalarText(item.content) }) as Notice)
  return {
    page: { records: notices, total: toCount(total) || notices.length },
    totalUnreadCount: toCount(totalUnreadCount),
  }
}
