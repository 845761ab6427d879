/*
 * Opens event streams for single research runs by turning a collection, a kind and an id into a
 * URL, headers and a fetcher for the general stream. Factor analyses and tunings share one opener,
 * while strategies export theirs for callers to name the collection and kind.
 */
import type { PlainObject } from '../records/plain-object'
import { apiUrl } from '../requests/api-url'
import { authHeaders, safeFetch } from '../requests/core'
import { FACTOR_TEXTS, STRATEGY_TEXTS } from '../requests/request-variants'
import type { ResearchEventKind } from './research-event'
import { openResearchEventStream, type ResearchEventStream, type ResearchEventStreamOptions } from './stream'

const openerWith =
  (fallback: string) =>
  <Value extends object = PlainObject>(
    collection: string,
    kind: ResearchEventKind,
    id: string,
    options: ResearchEventStreamOptions<Value>,
  ): ResearchEventStream => {
    const headers = authHeaders(options.headers)
    // An Accept header that is already set is kept.
    if (!headers.has('Accept')) headers.set('Accept', 'text/event-stream')
    // The caller's options are spread first, so the id, kind, headers and fetcher set here win.
    // Encoding keeps an id such as "a/b" within one path segment.
    return openResearchEventStream(apiUrl(`${collection}/${encodeURIComponent(id)}/events`), {
      ...options,
      expectedId: id,
      expectedKind: kind,
      headers,
      fetcher: (url, init) => safeFetch(url, init, fallback),
    })
  }

const openFactorsEventStream = openerWith(FACTOR_TEXTS.fallback)
export const openStrategiesEventStream = openerWith(STRATEGY_TEXTS.fallback)

export const subscribeFactorAnalysisEvents = <Value extends object = PlainObject>(
  analysisId: string,
  options: ResearchEventStreamOptions<Value>,
) => openFactorsEventStream('factor-analyses', 'factor_analysis', analysisId, options)

export const subscribeFactorTuningEvents = <Value extends object = PlainObject>(
  tuningId: string,
  options: ResearchEventStreamOptions<Value>,
) => openFactorsEventStream('factor-tunings', 'factor_tuning', tuningId, options)
