/*
 * Derives what the form displays from the document's content and hands edits to `write` without
 * changing that content itself. The stored parameters are completed with defaults and validated
 * locally, and the service's diagnostics are merged in only while they still describe the same
 * parameters. The resulting issues are split by field: `errorOf` answers for single inputs,
 * `otherIssues` gathers those without one. `proxyRefs` unwraps the computed values, so callers
 * read them as plain properties, and destructuring them would lose their updates.
 */
import { computed, proxyRefs } from 'vue'
import { useI18n } from '@/renderer/research/foundation/i18n'
import { useBeijingDay } from '@/renderer/research/foundation/today'
import type { PlainObject } from '@/renderer/research/foundation/records/plain-object'
import { mergeParameterIssues, type ParameterIssue } from '@/renderer/research/results/parameters/parameter-issues'
import {
  validateBacktestParameters,
  validateFactorAnalysisParameters,
} from '@/renderer/research/results/parameters/validation'
import { asRecord, asRecordList, jsonEqual } from '@/renderer/research/results/records/readers'
import { translateServerDiagnostic } from '../diagnostics/translate-diagnostic'
import type { DocumentContent } from '../document/use-document-content'
import { dateBoundsOf, formFieldsOf, issueFieldOf, withField, withShownDefaults } from './parameter-fields'

const MAX_SUMMARY_LENGTH = 120

export type ParameterForm = ReturnType<typeof useParameterForm>

/** The run parameters as the form shows them, with their issues. */
export function useParameterForm(content: DocumentContent, write: (parameters: PlainObject) => void) {
  const { kind, store } = content
  const { t, locale } = useI18n()
  const day = useBeijingDay()
  // Noon in Beijing is 04:00 UTC on the same date, so validation sees one fixed moment per day and
  // reruns only when the day changes.
  const now = computed(() => new Date(`${day.value}T12:00+08:00`))

  /** A shown default is checked like a real value, and written with the next edit or run, never on opening. */
  const parameters = computed(() => withShownDefaults(kind, content.market, content.parameters))
  // Compares identity, not content: it is false only when `withShownDefaults` hands back the very
  // object it was given.
  const hasUnwrittenDefault = () => parameters.value !== content.parameters
  const values = computed(() => (kind === 'factor' ? parameters.value : asRecord(parameters.value.backtest)))

  const serviceVerdict = computed(() => {
    const validation = store.asset?.parameter_validation
    // Without a verdict from the service the parameters count as confirmed.
    if (!validation) return { isConfirmed: true, diagnostics: [] }
    const isCurrent = validation.config_revision === store.configRevision
    const reported = isCurrent && validation.status === 'invalid' ? asRecordList(validation.diagnostics) : []
    // The service judged the saved parameters, which lack a default that is only shown so far. Its
    // complaint about the standard symbol is therefore dropped until that default is written.
    const diagnostics = reported.filter(({ field }) => !hasUnwrittenDefault() || field !== 'backtest.standard_symbol')
    // If the standard symbol was the only complaint, one reported entry becomes none and the
    // parameters count as confirmed; with a second complaint, that one remains and they do not.
    const lacksOnlyDefault = reported.length > 0 && diagnostics.length === 0
    return { isConfirmed: isCurrent && (validation.status === 'valid' || lacksOnlyDefault), diagnostics }
  })

  const issues = computed((): ParameterIssue[] => {
    if (content.mode === 'frozen' && content.market === 'etf') return []
    const validate = kind === 'factor' ? validateFactorAnalysisParameters : validateBacktestParameters
    // An unsaved edit makes this false at once, so diagnostics of the saved parameters do not
    // linger beside values they were not made for.
    const isAsChecked =
      content.mode === 'live' &&
      store.asset?.config_revision === store.configRevision &&
      jsonEqual(content.parameters, store.baselineConfig?.parameters)
    return mergeParameterIssues(
      validate(parameters.value, content.market, now.value),
      isAsChecked && serviceVerdict.value.diagnostics,
    )
  })

  const translate = (issue: ParameterIssue) => translateServerDiagnostic(issue, locale.value)

  function errorOf(name: string): string | undefined {
    // Only the first issue of a field is shown under its input.
    const issue = issues.value.find(({ field }) => field === issueFieldOf(kind, name))
    return issue && translate(issue)
  }

  /** The issues that have no input to stand under, as one line. */
  const otherIssues = computed(() => {
    const fields = formFieldsOf(kind, content.market)
    // Issues without a field, or with one the form does not show, would otherwise stay invisible.
    const messages = issues.value.filter(({ field }) => !field || !fields.includes(field)).map(translate)
    if (messages.length === 0) return ''
    if (kind === 'factor') return t('其他参数：', '其他參數：', 'Other parameters: ') + messages.join('；')
    const more = messages.length - 1
    const rest = t(
      `；另有 ${more} 项参数需修正`,
      `；另有 ${more} 個參數需要修正`,
      more === 1 ? '; 1 more parameter needs fixing' : `; ${more} more parameters need fixing`,
    )
    // The limit cuts only the first message, not the count after it: three messages give up to 120
    // characters of the first, then a note of 2 more.
    return messages[0].slice(0, MAX_SUMMARY_LENGTH) + (more > 0 ? rest : '')
  })

  function setSymbols(symbols: string[]): void {
    // Picking symbols removes the stock pool and the market type from the parameters; the other
    // entries are carried over.
    const { stock_pool: _pool, market_type: _contractType, ...rest } = parameters.value
    write({ ...rest, symbols })
  }

  return proxyRefs({
    values,
    issues,
    /** What the service has found in the saved parameters. */
    diagnostics: computed(() => serviceVerdict.value.diagnostics),
    otherIssues,
    isConfirmed: computed(() => serviceVerdict.value.isConfirmed),
    dateBounds: computed(() => dateBoundsOf(kind, values.value, now.value)),
    errorOf,
    textOf: (name: string) => String(values.value[name] ?? ''),
    setField: (name: string, value: unknown) => write(withField(kind, parameters.value, name, value)),
    setSymbols,
    // Writes the parameters with their defaults filled in, after which the stored ones can match
    // the shown ones.
    writeShownDefaults: () => write(parameters.value),
  })
}
