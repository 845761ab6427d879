import { toEnvelope } from '../envelope'
import { httpGet, httpPost, type RequestOptions } from '../http'

export interface Notice {
  id: number | string
  title: string
  /** HTML text. */
  content: string
  /** 0 = unread. */
  isRead: number
  publishTime?: string | number
}

export interface NoticeList {
  page: { records: Notice[]; total: number }
  totalUnreadCount: number
}

/** Served by the product web site; success is code 200, as number or string. */
export const noticeApi = {
  getNoticeList: (query: { pageNo: number; pageSize: number; type?: number }, options?: RequestOptions) =>
    httpGet<NoticeList>('/velkoApi/user/notification/list', query, options).then(toEnvelope),
  /** An empty list marks every notice. */
  setNoticeRead: (ids: Notice['id'][]) => httpPost('/velkoApi/user/notification/markRead', { ids }).then(toEnvelope),
}
