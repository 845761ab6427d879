import type {
  AssetListPage,
  AssetVersion,
  ConfigChange,
  ExpectedRevisions,
  NewAsset,
  NewVersion,
  ResearchAsset,
  SourceChange,
  ValidationResult,
} from '../records/assets'
import type { FactorAnalysis } from '../records/runs'
import type { SharedFactorAnalysis, ShareRecord, ShareToken } from '../records/shares'
import type { SessionJobs, TuningTask } from '../records/tunings'
import type { CodeType } from '../records/values'
import { factorsRequest, publicFactorAnalysisRequest } from '../requests/request-variants'
import { DELETE, patch, path, post, put, query } from './endpoint-helpers'
import { expectLists, expectRecord, expectTunings, optionalRecord } from './responses'

interface FactorPageQuery {
  limit?: number
  cursor?: string | null
  market?: string
  query?: string
  bindableOnly?: boolean
  includeCounts?: boolean
}

const deletedToo = (includeDeleted: boolean) => query({ include_deleted: includeDeleted ? 'true' : undefined })

const factors = {
  listPage: ({
    limit = 24,
    cursor,
    market = 'all',
    query: search = '',
    bindableOnly = false,
    includeCounts = true,
  }: FactorPageQuery = {}) =>
    expectLists<AssetListPage & { factors: ResearchAsset[] }>(
      factorsRequest(
        `factors${query({
          limit,
          cursor,
          market: market === 'all' ? undefined : market,
          q: search.trim(),
          bindable_only: bindableOnly ? 'true' : undefined,
          include_counts: includeCounts ? undefined : 'false',
        })}`,
      ),
      'factors',
    ),
  get: (factorId: string, includeDeleted = false) =>
    expectRecord<ResearchAsset>(factorsRequest(path`factors/${factorId}` + deletedToo(includeDeleted))),
  getSource: (factorId: string, includeDeleted = false) =>
    expectRecord<ResearchAsset>(factorsRequest(path`factors/${factorId}/source` + deletedToo(includeDeleted))),
  create: (factor: NewAsset & { code_type: CodeType }) =>
    expectRecord<ResearchAsset>(factorsRequest('factors', post(factor))),
  saveSource: (factorId: string, change: SourceChange) =>
    expectRecord<ResearchAsset>(factorsRequest(path`factors/${factorId}/source`, put(change))),
  patch: (factorId: string, changes: ConfigChange) =>
    expectRecord<ResearchAsset>(factorsRequest(path`factors/${factorId}`, patch(changes))),
  delete: (factorId: string) => factorsRequest<unknown>(path`factors/${factorId}`, DELETE),
  validate: (source: { factor_id: string; expected_source_revision: number }) =>
    expectLists<ValidationResult>(factorsRequest('factors/validate', post(source)), 'diagnostics'),
}

const analyses = {
  analyses: (factorId: string, includeDeleted = false) =>
    expectLists<{ runs: FactorAnalysis[] }>(
      factorsRequest(path`factors/${factorId}/analyses` + deletedToo(includeDeleted)),
      'runs',
    ),
  /** The parameters are those saved with the factor. */
  run: (factorId: string, revisions: ExpectedRevisions) =>
    expectRecord<FactorAnalysis>(factorsRequest(path`factors/${factorId}/analyses`, post(revisions))),
  runDetail: (analysisId: string, signal?: AbortSignal) =>
    expectRecord<FactorAnalysis>(factorsRequest(path`factor-analyses/${analysisId}`, { signal })),
  cancel: (analysisId: string) =>
    optionalRecord<FactorAnalysis>(factorsRequest(path`factor-analyses/${analysisId}/cancel`, post())),
  restoreAnalysis: (factorId: string, analysisId: string, revisions: ExpectedRevisions) =>
    expectRecord<{ factor?: ResearchAsset }>(
      factorsRequest(path`factors/${factorId}/analyses/${analysisId}/restore`, post(revisions)),
    ),
  sessionAnalyses: (sessionId: string, chatRunId?: string) =>
    expectLists<SessionJobs<FactorAnalysis>>(
      factorsRequest(path`sessions/${sessionId}/factor-analyses` + query({ chat_run_id: chatRunId })),
      'runs',
      'tunings',
    ),
  createShare: (analysisId: string, signal?: AbortSignal) =>
    expectRecord<ShareRecord<SharedFactorAnalysis>>(
      factorsRequest(path`factor-analyses/${analysisId}/share`, { ...post({}), signal }),
    ),
  revokeShare: (analysisId: string) => factorsRequest<unknown>(path`factor-analyses/${analysisId}/share`, DELETE),
  publicShare: (shareToken: ShareToken, signal?: AbortSignal) =>
    expectRecord<SharedFactorAnalysis>(publicFactorAnalysisRequest(shareToken, signal)),
}

const versionsAndTunings = {
  versions: (factorId: string) =>
    expectLists<{ versions: AssetVersion[] }>(factorsRequest(path`factors/${factorId}/versions`), 'versions'),
  version: (versionId: string) => expectRecord<AssetVersion>(factorsRequest(path`factor-versions/${versionId}`)),
  createVersion: (factorId: string, version: NewVersion) =>
    optionalRecord<AssetVersion>(factorsRequest(path`factors/${factorId}/versions`, post(version))),
  restoreVersion: (factorId: string, versionId: string, revisions: ExpectedRevisions) =>
    optionalRecord<ResearchAsset>(
      factorsRequest(path`factors/${factorId}/versions/${versionId}/restore`, post(revisions)),
    ),
  tunings: (factorId: string, signal?: AbortSignal) =>
    expectTunings(factorsRequest(path`factors/${factorId}/tunings`, { signal })),
  tuningDetail: (tuningId: string, signal?: AbortSignal) =>
    expectRecord<TuningTask>(factorsRequest(path`factor-tunings/${tuningId}`, { signal })),
  cancelTuning: (tuningId: string) =>
    optionalRecord<TuningTask>(factorsRequest(path`factor-tunings/${tuningId}/cancel`, post())),
  rerunTuning: (tuningId: string, requestId: string) =>
    expectRecord<TuningTask>(factorsRequest(path`factor-tunings/${tuningId}/rerun`, post({ request_id: requestId }))),
  applyTuning: (tuningId: string, choice: ExpectedRevisions & { trial_id: string }) =>
    factorsRequest<unknown>(path`factor-tunings/${tuningId}/apply`, post(choice)),
}

export const factorsApi = { ...factors, ...analyses, ...versionsAndTunings }
