/*
 * Holds the input of the live-strategy dialog from the stored record to the request body. `fill`
 * and the choose functions write the fields, validation derives one message per field into
 * `problems`, and toBody reads the fields without checking them, so validateForm has to come
 * first. The kind governs the rest: only an agent has a trade mode, and only its automatic mode
 * needs an acknowledged risk.
 */
import { reactive } from 'vue'
import { getUserId } from '@/renderer/shell/auth/session'
import type { FirmofferBody } from '@/renderer/trading/api/futures-api'
import {
  workflowTypeOf,
  type ProductStrategy,
  type TradeMode,
  type Workflow,
  type WorkflowType,
} from '@/renderer/trading/api/futures-records'

export const KINDS: { value: WorkflowType; label: string }[] = [
  { value: 'agent', label: 'Agent' },
  { value: 'workflow', label: '工作流' },
  { value: 'factor', label: '因子' },
]
/**
 * The spellings that go into the request differ from the internal kinds, and not in a uniform way.
 * fill goes the other way through workflowTypeOf.
 */
const WRITTEN_KINDS = { agent: 'Agent', workflow: '工作流', factor: 'factor' } as const

/**
 * A function, so that each form gets its own object. The casts widen the literals to all the
 * values a field may take.
 */
const emptyFields = () => ({
  accountId: '',
  workflow: '' as Workflow['id'],
  name: '',
  /** Undefined leaves a strategy in its present mode, which is not one of the two offered here. */
  tradeMode: 'confirm_required' as TradeMode | undefined,
  riskAcknowledged: false,
  kind: 'agent' as WorkflowType,
})
type Fields = ReturnType<typeof emptyFields>

const REQUIRED = { accountId: '请选择期货账号', workflow: '请选择工作流', name: '请输入实盘名称' }
export type FirmofferField = keyof typeof REQUIRED | 'riskAcknowledged'

function fieldProblem(fields: Fields, field: FirmofferField): string {
  // String() lets the check work whatever the type of the workflow id. Blanks alone count as
  // missing.
  if (field !== 'riskAcknowledged') return String(fields[field]).trim() ? '' : REQUIRED[field]
  const isOpen = fields.kind === 'agent' && fields.tradeMode === 'auto_approved' && !fields.riskAcknowledged
  return isOpen ? '请先确认风险提示' : ''
}

/** The fields of the live-strategy dialog and their validation. */
export function useFirmofferForm() {
  const fields = reactive(emptyFields())
  const problems = reactive({ accountId: '', workflow: '', name: '', riskAcknowledged: '' })

  function validateField(field: FirmofferField) {
    problems[field] = fieldProblem(fields, field)
  }

  function validateForm(): boolean {
    // The keys of `problems` decide what is validated, so a new field needs an entry there. All
    // are checked before the result is formed, so every message shows at once.
    for (const field of Object.keys(problems) as FirmofferField[]) validateField(field)
    return Object.values(problems).every((problem) => !problem)
  }

  function chooseTradeMode(tradeMode: TradeMode) {
    fields.tradeMode = tradeMode
    // An acknowledgement holds for one choice of the mode; choosing automatic trading again asks
    // anew.
    fields.riskAcknowledged = false
    problems.riskAcknowledged = ''
  }

  function chooseKind(kind: WorkflowType) {
    fields.kind = kind
    // A workflow picked for the former kind must not be saved with the new one. Its message is
    // cleared, not recomputed, so the user is not warned before having had a chance to choose.
    fields.workflow = ''
    problems.workflow = ''
    chooseTradeMode('confirm_required')
  }

  /** Automatic trading must be acknowledged again on every save. */
  function fill(detail: ProductStrategy) {
    // This must come first, since it empties the workflow and resets the trade mode and the
    // acknowledgement. A type that is not recognised is treated as a workflow.
    chooseKind(workflowTypeOf(detail.workflowType) ?? 'workflow')
    fields.accountId = String(detail.futureAccount ?? '')
    fields.workflow = detail.strategyId ?? ''
    // A name of blanks gives way to strategyName; any other name is kept as stored, including
    // blanks around it.
    fields.name = (detail.name?.trim() ? detail.name : detail.strategyName) ?? ''
    if (fields.kind !== 'agent') return
    // Any other stored mode keeps confirm_required, which chooseKind has set.
    if (detail.tradeMode === 'signal_only') fields.tradeMode = undefined
    else if (detail.tradeMode === 'auto_approved') fields.tradeMode = 'auto_approved'
  }

  function toBody(): FirmofferBody {
    const { accountId, workflow, name, kind, tradeMode, riskAcknowledged } = fields
    // Spreading false adds no key, so the other kinds send neither a mode nor an acknowledgement.
    // An undefined mode is dropped when the body becomes JSON.
    return {
      accountId,
      strategyId: workflow,
      name,
      modifyUser: getUserId(),
      workflowType: WRITTEN_KINDS[kind],
      ...(kind === 'agent' && { tradeMode }),
      ...(kind === 'agent' && tradeMode === 'auto_approved' && { riskAcknowledged }),
    }
  }

  return { fields, problems, validateField, validateForm, chooseTradeMode, chooseKind, fill, toBody }
}
