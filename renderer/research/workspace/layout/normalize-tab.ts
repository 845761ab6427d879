/*
 * Turns a stored value of unknown shape into a ResourceReference for a tab, or refuses it. The
 * kind picks the rule that the id must pass, then the optional fields are checked against a table
 * of predicates and copied into a fresh object. A last step decides whether the task folder may
 * stay. One bad field costs the whole tab, whereas a folder that does not match costs only the
 * folder.
 */
import { MARKET_ORDER } from '@/renderer/research/foundation/markets'
import type { PlainObject } from '@/renderer/research/foundation/records/plain-object'
import { isRecord } from '@/renderer/utils/values'
import type { ResourceReference } from '@/renderer/research/foundation/records/resources'
import { isInArtifactTaskDir } from '@/renderer/research/foundation/resource-rules'
import { oneOf, type Rule } from '@/renderer/research/foundation/rules'
import { boundedText, safeRelativePath, WORKBENCH_LAYOUT_LIMITS as LIMITS } from './layout-rules'

const text =
  (max?: number): Rule =>
  (value) =>
    boundedText(value, max) !== undefined
/**
 * The length must be exact and the letters lower case: hex(24) refuses 23 digits, and also 24 with
 * a capital A.
 */
const hex =
  (digits: number): Rule =>
  (value) =>
    typeof value === 'string' && value.length === digits && /^[\da-f]+$/.test(value)
const isPath: Rule = (value) => safeRelativePath(value) !== undefined
const isRevision: Rule = (value) => Number.isSafeInteger(value) && (value as number) >= 1

/**
 * Entries of diagnostics are not looked into, and the record is later kept as one object, together
 * with whatever else it holds.
 */
const isValidation: Rule = (value) =>
  isRecord(value) &&
  ['valid', 'invalid', 'pending'].includes(String(value.status)) &&
  isRevision(value.source_revision) &&
  hex(64)(value.code_sha256) &&
  Array.isArray(value.diagnostics)

/** The kinds that can be stored, each with the form of its id. */
const WORKBENCH_TAB_KINDS = new Map<unknown, Rule>([
  ['file', isPath],
  ['factor', text()],
  ['factor_analysis', text()],
  ['factor_draft', hex(32)],
  ['factor_version', hex(24)],
  ['strategy', hex(24)],
  ['strategy_backtest', hex(24)],
  ['strategy_draft', hex(32)],
])

/**
 * The keys are also the list of what gets copied. A field added to ResourceReference is dropped
 * without a type error until it has a rule here.
 */
const OPTIONAL_FIELDS: Partial<Record<keyof ResourceReference, Rule>> = {
  workspace_id: oneOf('personal'),
  draft_id: text(),
  title: text(LIMITS.title),
  language: text(LIMITS.language),
  mime: text(LIMITS.mime),
  source_session_id: text(),
  source_run_id: text(),
  task_run_id: text(),
  factor_id: text(),
  factor_version_id: text(),
  strategy_id: text(),
  run_id: text(),
  tuning_id: text(),
  task_dir: isPath,
  source_revision: isRevision,
  config_revision: isRevision,
  code_sha256: hex(64),
  market: oneOf(...MARKET_ORDER),
  code_type: oneOf('python', 'formula'),
  validation: isValidation,
  view_tab: oneOf('code', 'analyses', 'history', 'versions', 'tuning'),
  preview: oneOf(true, false),
}

/** Undefined when a field breaks its rule. Unknown fields are not kept. */
export function normalizeWorkbenchTab(stored: unknown): ResourceReference | undefined {
  // An unknown kind finds no rule, so the optional call gives undefined and the tab is refused.
  if (!isRecord(stored) || !WORKBENCH_TAB_KINDS.get(stored.kind)?.(stored.id)) return undefined
  // What a link will open is not known yet.
  if (stored.opening === true && stored.kind !== 'file') return undefined
  const { kind, id } = stored
  const fields: PlainObject = { kind, id, workspace_id: 'personal' }
  if (kind === 'factor_draft') fields.draft_id = id
  if (kind === 'file') {
    // The id of a file is its path. A missing path is taken from the id, and a different one makes
    // the tab ambiguous.
    if ((stored.path ?? id) !== id) return undefined
    fields.path = id
  }
  for (const [name, isValid] of Object.entries(OPTIONAL_FIELDS)) {
    const value = stored[name]
    // For a strategy an empty run_id or tuning_id means unset. For other kinds the empty string
    // has to pass the field's rule.
    const isClearedRun = kind === 'strategy' && value === '' && (name === 'run_id' || name === 'tuning_id')
    if (value == null || isClearedRun) continue
    if (!isValid(value)) return undefined
    fields[name] = value
  }
  return withTaskFolder(fields as unknown as ResourceReference, stored.artifact_reuse_version === 1)
}

/** A task folder is kept only when it provably belongs to the tab. */
function withTaskFolder(tab: ResourceReference, isReusable: boolean): ResourceReference {
  const { task_dir, ...withoutFolder } = tab
  if (!tab.source_run_id || !tab.source_session_id) return withoutFolder
  if (isReusable) {
    const isInside = task_dir === undefined || isInArtifactTaskDir(task_dir, tab.path)
    return isInside ? { ...tab, artifact_reuse_version: 1 } : withoutFolder
  }
  // The folder's last part must name the run. One ending in run_7 stays if task_run_id is run_7,
  // or if that is absent and source_run_id is run_7.
  const taskName = /^artifacts\/\d{4}-\d{2}-\d{2}\/([\w-]{1,128})$/.exec(task_dir ?? '')?.[1]
  return taskName === (tab.task_run_id ?? tab.source_run_id) ? tab : withoutFolder
}
