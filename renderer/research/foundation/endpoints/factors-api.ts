import { factorsRequest, publicFactorAnalysisRequest } from '../requests/request-variants'
import {
  DELETE,
  patch,
  path,
  post,
  put,
  query,
  type ExpectedRevisions,
  type NewVersion,
  type ShareRecord,
  type SourceChange,
  type TuningList,
} from './endpoint-helpers'

export interface FactorPageQuery {
  limit?: number
  cursor?: string | null
  market?: string
  query?: string
  bindableOnly?: boolean
  includeCounts?: boolean
}

const deletedToo = (includeDeleted: boolean) => query({ include_deleted: includeDeleted ? 'true' : undefined })

const factors = {
  listPage: <Factor = unknown>({
    limit = 24,
    cursor,
    market = 'all',
    query: search = '',
    bindableOnly = false,
    includeCounts = true,
  }: FactorPageQuery = {}) =>
    factorsRequest<{ factors: Factor[]; next_cursor?: string | null; counts?: unknown }>(
      `factors${query({
        limit,
        cursor,
        market: market === 'all' ? undefined : market,
        q: search.trim(),
        bindable_only: bindableOnly ? 'true' : undefined,
        include_counts: includeCounts ? undefined : 'false',
      })}`,
    ),
  get: <Factor = unknown>(factorId: string, includeDeleted = false) =>
    factorsRequest<Factor>(path`factors/${factorId}` + deletedToo(includeDeleted)),
  getSource: <Factor = unknown>(factorId: string, includeDeleted = false) =>
    factorsRequest<Factor>(path`factors/${factorId}/source` + deletedToo(includeDeleted)),
  create: <Factor = unknown>(factor: {
    title: string
    description: string
    market: string
    code: string
    request_id: string
    code_type: string
  }) => factorsRequest<Factor>('factors', post(factor)),
  saveSource: <Factor = unknown>(factorId: string, change: SourceChange) =>
    factorsRequest<Factor>(path`factors/${factorId}/source`, put(change)),
  patch: <Factor = unknown>(
    factorId: string,
    changes: { base_config_revision: number; title?: string; description?: string; parameters_draft?: unknown },
  ) => factorsRequest<Factor>(path`factors/${factorId}`, patch(changes)),
  delete: (factorId: string) => factorsRequest<unknown>(path`factors/${factorId}`, DELETE),
  validate: <Validation = unknown>(source: { factor_id: string; expected_source_revision: number }) =>
    factorsRequest<Validation>('factors/validate', post(source)),
}

const analyses = {
  analyses: <Run = unknown>(factorId: string, includeDeleted = false) =>
    factorsRequest<{ runs: Run[] }>(path`factors/${factorId}/analyses` + deletedToo(includeDeleted)),
  /** The parameters are those saved with the factor. */
  run: <Run = unknown>(factorId: string, revisions: ExpectedRevisions) =>
    factorsRequest<Run>(path`factors/${factorId}/analyses`, post(revisions)),
  runDetail: <Run = unknown>(analysisId: string, signal?: AbortSignal) =>
    factorsRequest<Run>(path`factor-analyses/${analysisId}`, { signal }),
  cancel: <Run = unknown>(analysisId: string) =>
    factorsRequest<Run>(path`factor-analyses/${analysisId}/cancel`, post()),
  restoreAnalysis: <Factor = unknown>(factorId: string, analysisId: string, revisions: ExpectedRevisions) =>
    factorsRequest<{ factor: Factor }>(path`factors/${factorId}/analyses/${analysisId}/restore`, post(revisions)),
  sessionAnalyses: <Jobs = unknown>(sessionId: string, chatRunId?: string) =>
    factorsRequest<Jobs>(path`sessions/${sessionId}/factor-analyses` + query({ chat_run_id: chatRunId })),
  createShare: <Share = ShareRecord>(analysisId: string, signal?: AbortSignal) =>
    factorsRequest<Share>(path`factor-analyses/${analysisId}/share`, { ...post({}), signal }),
  revokeShare: (analysisId: string) => factorsRequest<unknown>(path`factor-analyses/${analysisId}/share`, DELETE),
  publicShare: <Shared = unknown>(shareToken: string, signal?: AbortSignal) =>
    publicFactorAnalysisRequest<Shared>(shareToken, signal),
}

const versionsAndTunings = {
  versions: <Version = unknown>(factorId: string) =>
    factorsRequest<{ versions: Version[] }>(path`factors/${factorId}/versions`),
  version: <Version = unknown>(versionId: string) => factorsRequest<Version>(path`factor-versions/${versionId}`),
  createVersion: <Version = unknown>(factorId: string, version: NewVersion) =>
    factorsRequest<Version>(path`factors/${factorId}/versions`, post(version)),
  restoreVersion: <Factor = unknown>(factorId: string, versionId: string, revisions: ExpectedRevisions) =>
    factorsRequest<Factor>(path`factors/${factorId}/versions/${versionId}/restore`, post(revisions)),
  tunings: <Tuning = unknown>(factorId: string, signal?: AbortSignal) =>
    factorsRequest<TuningList<Tuning>>(path`factors/${factorId}/tunings`, { signal }),
  tuningDetail: <Tuning = unknown>(tuningId: string, signal?: AbortSignal) =>
    factorsRequest<Tuning>(path`factor-tunings/${tuningId}`, { signal }),
  cancelTuning: <Tuning = unknown>(tuningId: string) =>
    factorsRequest<Tuning>(path`factor-tunings/${tuningId}/cancel`, post()),
  rerunTuning: <Tuning = unknown>(tuningId: string, requestId: string) =>
    factorsRequest<Tuning>(path`factor-tunings/${tuningId}/rerun`, post({ request_id: requestId })),
  applyTuning: (tuningId: string, choice: ExpectedRevisions & { trial_id: string }) =>
    factorsRequest<unknown>(path`factor-tunings/${tuningId}/apply`, post(choice)),
}

export const factorsApi = { ...factors, ...analyses, ...versionsAndTunings }
