import { isAbortError, UnauthorizedError } from '@/renderer/research/foundation/errors/api-error'
import { pickLocaleText, type TextTriple } from '@/renderer/research/foundation/messages/locale'
import { errorFromResponse } from '@/renderer/research/foundation/requests/core'
import { LONG_TIME_LIMIT_MS, withDeadline } from '@/renderer/research/foundation/requests/deadline'
import { fetchForLogin } from '@/renderer/research/foundation/requests/request-variants'
import { isRunActivity, isRunMetric, isUsageActivity, type Activity, type ActivityMetric } from './activity-records'

class ProfileActivityError extends Error {
  constructor(
    message: string,
    /** Absent when the service did not respond with an error status. */
    readonly status?: number,
  ) {
    super(message)
    this.name = 'ProfileActivityError'
  }
}

const NETWORK_FAILED: TextTriple = [
  '活动数据请求失败，请检查网络后重试。',
  '活動資料請求失敗，請檢查網路後重試。',
  'The activity request failed. Check your network and retry.',
]

const invalidActivity = () =>
  new ProfileActivityError(
    pickLocaleText(['活动数据格式无效。', '活動資料格式無效。', 'The activity data is invalid.']),
  )

async function fetchProfileActivity(metric?: ActivityMetric, signal?: AbortSignal): Promise<unknown> {
  const url = metric ? `/profile/activity/${metric}` : '/profile/activity'
  const options = { signal, headers: { Accept: 'application/json' } }
  const response = await fetchForLogin(url, options, NETWORK_FAILED[0]).catch((error: unknown) => {
    if (error instanceof UnauthorizedError) throw new ProfileActivityError('登录已失效，请重新登录。', 401)
    throw isAbortError(error) ? error : new ProfileActivityError(pickLocaleText(NETWORK_FAILED))
  })
  if (!response.ok) {
    const { message } = await errorFromResponse(response, { fallback: '活动数据暂时无法加载，请稍后重试。' })
    throw new ProfileActivityError(message, response.status)
  }
  return response.json().catch((error: unknown) => {
    throw isAbortError(error) ? error : invalidActivity()
  })
}

export async function loadProfileActivity(metric: ActivityMetric, signal?: AbortSignal): Promise<Activity> {
  const timedOut = () => new ProfileActivityError(pickLocaleText(NETWORK_FAILED))
  const body = await withDeadline((child) => fetchProfileActivity(metric, child), signal, timedOut, LONG_TIME_LIMIT_MS)
  if (isRunMetric(metric)) {
    if (isRunActivity(body)) return body
  } else if (isUsageActivity(body)) {
    if ((metric === 'token' ? 'web_search_count' : 'research_compute') in body.insights) return body
  }
  throw invalidActivity()
}
