/*
 * Requests the activity of one metric and hands it on only after its shape has been checked. The
 * fetch step gives connection failures a localised message, and the load step picks the validator
 * that fits the metric, so a caller gets either a typed activity or a rejection.
 */
import { ApiError } from '@/renderer/research/foundation/errors/api-error'
import { errorCodeOf } from '@/renderer/research/foundation/errors/resolve'
import { pickLocaleText, type TextTriple } from '@/renderer/research/foundation/messages/locale'
import { loginRequest } from '@/renderer/research/foundation/requests/request-variants'
import { isRunActivity, isRunMetric, isUsageActivity, type Activity, type ActivityMetric } from './activity-records'

const NETWORK_FAILED: TextTriple = [
  '活动数据请求失败，请检查网络后重试。',
  '活動資料請求失敗，請檢查網路後重試。',
  'The activity request failed. Check your network and retry.',
]

const INVALID: TextTriple = ['活动数据格式无效。', '活動資料格式無效。', 'The activity data is invalid.']

async function fetchProfileActivity(metric: ActivityMetric, signal?: AbortSignal): Promise<unknown> {
  const options = { signal, headers: { Accept: 'application/json' } }
  try {
    return await loginRequest(`/profile/activity/${metric}`, options, {
      fallback: '活动数据暂时无法加载，请稍后重试。',
    })
  } catch (error) {
    // Only status 0 and 408 get a new text here; a 500, for instance, is thrown on unchanged. The
    // replaced error stays reachable as `cause`.
    if (!(error instanceof ApiError) || (error.status !== 0 && error.status !== 408)) throw error
    const isUnreadable = errorCodeOf(error.payload) === 'invalid_response'
    throw new Error(pickLocaleText(isUnreadable ? INVALID : NETWORK_FAILED), { cause: error })
  }
}

export async function loadProfileActivity(metric: ActivityMetric, signal?: AbortSignal): Promise<Activity> {
  const body = await fetchProfileActivity(metric, signal)
  if (isRunMetric(metric)) {
    if (isRunActivity(body)) return body
  } else if (isUsageActivity(body)) {
    // Both usage metrics share one validator that lets these fields be absent, so the one this
    // metric needs is demanded here. A token response without `web_search_count` falls through to
    // the error below.
    if ((metric === 'token' ? 'web_search_count' : 'research_compute') in body.insights) return body
  }
  throw new Error(pickLocaleText(INVALID))
}
