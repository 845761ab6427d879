import { isHttpRequestError } from '@/renderer/shell/http'
import { assertEnvelopeOk } from '@/renderer/trading/api/envelope'
import type { CurvePeriod } from '@/renderer/trading/api/live-trading/records'
import { CURVE_LIMIT, performanceReviewApi } from '@/renderer/trading/api/performance/performance-review-api'
import type { ApiEnvelope } from '@/common/envelope'
import { parseJson } from '@/renderer/utils/values'

export const EXPORT_FAILED = '导出账户绩效报告失败'

const bodyText = async (body: unknown) => (body instanceof Blob ? (await body.text()).trim() : '')

/** The report as HTML, or "" when there is none. A refusal comes as an envelope in place of the report, and rejects. */
export async function downloadReportHtml(realAccountId: number, period: CurvePeriod, search: string): Promise<string> {
  const keyword = search.trim() || undefined
  const query = { period, curveLimit: CURVE_LIMIT, groupBy: 'CONTRACT', recentTradingDays: 20, keyword, status: 'ALL' }
  const response = await performanceReviewApi.downloadReport(realAccountId, query).catch(async (error: unknown) => {
    // The body of an HTTP error is binary too, and holds the message to show.
    if (isHttpRequestError(error) && error.response)
      error.response.data = parseJson(await bodyText(error.response.data))
    throw error
  })
  const text = await bodyText(response.data)
  const json = parseJson(text)
  if (json === undefined) return text
  assertEnvelopeOk(json as ApiEnvelope, EXPORT_FAILED)
  return ''
}
