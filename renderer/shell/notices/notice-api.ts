import { toEnvelope } from '../envelope'
import { httpGet, httpPost } from '../http'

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

/** The web site's login may have expired. Signing out for that would stop the trading backend. */
const KEEP_LOGIN = { skipAuthLogout: true }

/** Served by the product web site; success is code 200, as number or string. */
export const noticeApi = {
  getNoticeList: (query: { pageNo: number; pageSize: number; type?: number }) =>
    httpGet<NoticeList>('/velkoApi/user/notification/list', query, KEEP_LOGIN).then(toEnvelope),
  /** An empty list marks every notice. */
  setNoticeRead: (ids: Notice['id'][]) =>
    httpPost('/velkoApi/user/notification/markRead', { ids }, KEEP_LOGIN).then(toEnvelope),
}
