/*
 * Turns calls about factors, their analyses, versions and tunings into HTTP requests and checks
 * the answers. A call builds its URL with `path` and `query`, sends it through `factorsRequest`,
 * and hands the promise to a checker together with a reader that removes mistyped fields.
 * `expectRecord` and `expectLists` reject when the outline is wrong, whereas `optionalRecord`
 * gives undefined for an answer that is no record. Nothing is kept between calls. The three groups
 * are merged into one exported object at the end.
 */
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
import type { ShareToken } from '../records/shares'
import type { SessionJobs } from '../records/tunings'
import type { CodeType } from '../records/values'
import { factorsRequest, publicFactorAnalysisRequest } from '../requests/request-variants'
import { DELETE, patch, path, post, put, query } from './endpoint-helpers'
import { readAsset, readDiagnostic, readRestored, readVersion } from './readers/assets'
import { readAnalysisShare, readRun, readSharedAnalysis, readTuning } from './readers/runs'
import { expectLists, expectRecord, expectTunings, optionalRecord } from './responses'

/**
 * A null cursor and an absent one are the same: both leave the parameter out.
 */
interface FactorPageQuery {
  limit?: number
  cursor?: string | null
  market?: string
  query?: string
  bindableOnly?: boolean
  includeCounts?: boolean
}

/**
 * Gives `?include_deleted=true` or an empty string, so it can be appended to a path as it is. It
 * must stay outside the `path` template, which would percent-encode the question mark.
 */
const deletedToo = (includeDeleted: boolean) => query({ include_deleted: includeDeleted ? 'true' : undefined })

const factors = {
  // Defaults other than the limit are not sent, so `listPage()` requests `factors?limit=24`, and
  // `include_counts` appears only when it is false. The `query` member is renamed to `search`
  // because it would otherwise hide the imported `query` function that builds the URL. An absent
  // `factors` list reads as empty.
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
      { factors: readAsset },
    ),
  get: (factorId: string, includeDeleted = false) =>
    expectRecord(factorsRequest(path`factors/${factorId}` + deletedToo(includeDeleted)), readAsset),
  // `readAsset` removes a `code` that is not text instead of converting it, so callers must expect
  // a record without it.
  getSource: (factorId: string, includeDeleted = false) =>
    expectRecord(factorsRequest(path`factors/${factorId}/source` + deletedToo(includeDeleted)), readAsset),
  create: (factor: NewAsset & { code_type: CodeType }) =>
    expectRecord(factorsRequest('factors', post(factor)), readAsset),
  saveSource: (factorId: string, change: SourceChange) =>
    expectRecord(factorsRequest(path`factors/${factorId}/source`, put(change)), readAsset),
  // Inside the method, `patch` is the imported helper; the property of the same name does not hide
  // it.
  patch: (factorId: string, changes: ConfigChange) =>
    expectRecord(factorsRequest(path`factors/${factorId}`, patch(changes)), readAsset),
  // The response is passed on unchecked, as with `revokeShare` and `applyTuning`.
  delete: (factorId: string) => factorsRequest<unknown>(path`factors/${factorId}`, DELETE),
  // An answer without `diagnostics` gives an empty list, but one with a value that is not a list
  // is rejected.
  validate: (source: { factor_id: string; expected_source_revision: number }) =>
    expectLists<ValidationResult>(factorsRequest('factors/validate', post(source)), { diagnostics: readDiagnostic }),
}

const analyses = {
  analyses: (factorId: string, includeDeleted = false) =>
    expectLists<{ runs: FactorAnalysis[] }>(
      factorsRequest(path`factors/${factorId}/analyses` + deletedToo(includeDeleted)),
      { runs: readRun },
    ),
  /** The parameters are those saved with the factor. */
  run: (factorId: string, revisions: ExpectedRevisions) =>
    expectRecord(factorsRequest(path`factors/${factorId}/analyses`, post(revisions)), readRun),
  // The signal lets the caller abort the request; without one, `signal` is simply undefined.
  runDetail: (analysisId: string, signal?: AbortSignal) =>
    expectRecord(factorsRequest(path`factor-analyses/${analysisId}`, { signal }), readRun),
  // `post()` without an argument sends no body. The answer may be the changed run or nothing, so
  // callers must handle undefined.
  cancel: (analysisId: string) =>
    optionalRecord(factorsRequest(path`factor-analyses/${analysisId}/cancel`, post()), readRun),
  // The answer holds the factor under a key of its own, hence `readRestored` and not `readAsset`.
  restoreAnalysis: (factorId: string, analysisId: string, revisions: ExpectedRevisions) =>
    expectRecord(
      factorsRequest(path`factors/${factorId}/analyses/${analysisId}/restore`, post(revisions)),
      readRestored,
    ),
  // Without `chatRunId` the parameter is left out. Runs and tunings come from one answer, and each
  // list is checked separately.
  sessionAnalyses: (sessionId: string, chatRunId?: string) =>
    expectLists<SessionJobs<FactorAnalysis>>(
      factorsRequest(path`sessions/${sessionId}/factor-analyses` + query({ chat_run_id: chatRunId })),
      { runs: readRun, tunings: readTuning },
    ),
  // `post({})` sends the body `{}`, unlike `post()`, because an empty object is truthy. The signal
  // is added beside the method and body.
  createShare: (analysisId: string, signal?: AbortSignal) =>
    expectRecord(factorsRequest(path`factor-analyses/${analysisId}/share`, { ...post({}), signal }), readAnalysisShare),
  revokeShare: (analysisId: string) => factorsRequest<unknown>(path`factor-analyses/${analysisId}/share`, DELETE),
  // Uses a request function of its own that takes the share token instead of a path.
  publicShare: (shareToken: ShareToken, signal?: AbortSignal) =>
    expectRecord(publicFactorAnalysisRequest(shareToken, signal), readSharedAnalysis),
}

const versionsAndTunings = {
  versions: (factorId: string) =>
    expectLists<{ versions: AssetVersion[] }>(factorsRequest(path`factors/${factorId}/versions`), {
      versions: readVersion,
    }),
  version: (versionId: string) => expectRecord(factorsRequest(path`factor-versions/${versionId}`), readVersion),
  createVersion: (factorId: string, version: NewVersion) =>
    optionalRecord(factorsRequest(path`factors/${factorId}/versions`, post(version)), readVersion),
  // Reads the answer as a factor and not as a version, and gives undefined when no record is
  // returned.
  restoreVersion: (factorId: string, versionId: string, revisions: ExpectedRevisions) =>
    optionalRecord(factorsRequest(path`factors/${factorId}/versions/${versionId}/restore`, post(revisions)), readAsset),
  // The list may come bare or wrapped, which `expectTunings` sorts out.
  tunings: (factorId: string, signal?: AbortSignal) =>
    expectTunings(factorsRequest(path`factors/${factorId}/tunings`, { signal })),
  tuningDetail: (tuningId: string, signal?: AbortSignal) =>
    expectRecord(factorsRequest(path`factor-tunings/${tuningId}`, { signal }), readTuning),
  cancelTuning: (tuningId: string) =>
    optionalRecord(factorsRequest(path`factor-tunings/${tuningId}/cancel`, post()), readTuning),
  // The caller chooses the request id, so it can send the same one when it repeats a call.
  rerunTuning: (tuningId: string, requestId: string) =>
    expectRecord(factorsRequest(path`factor-tunings/${tuningId}/rerun`, post({ request_id: requestId })), readTuning),
  applyTuning: (tuningId: string, choice: ExpectedRevisions & { trial_id: string }) =>
    factorsRequest<unknown>(path`factor-tunings/${tuningId}/apply`, post(choice)),
}

/**
 * A later group would silently replace a method of the same name in an earlier one, so names must
 * stay distinct across the three.
 */
export const factorsApi = { ...factors, ...analyses, ...versionsAndTunings }
