export interface SiteNotice {
  id: number
  type: number
  title: string
  content: string
  isRead: boolean
  publishTime: string
}
export const createNotices = (_now: Date): SiteNotice[] => []
