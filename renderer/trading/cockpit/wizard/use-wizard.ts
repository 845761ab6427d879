import { computed, reactive, ref, shallowReactive } from 'vue'
import { getUserId } from '@/renderer/shell/auth/session'
import { accountOverviewApi } from '@/renderer/trading/api/account-overview-api'
import { assertEnvelopeOk, describeRequestError } from '@/renderer/trading/api/envelope'
import { numberOf, recordOf, type Fields } from '@/renderer/trading/api/fields'
import { liveTradingApi } from '@/renderer/trading/api/live-trading-api'
import { firmofferOptionsCache } from '@/renderer/trading/shared/options-cache'
import { toast } from '@/renderer/ui/overlays/toast'
import { loadResearchVersions, VERSIONS_FAILED } from '../strategies/research-versions'
import { offeredWorkflows, wizardOption, type OfferedKind } from '../strategies/strategy-options'
import { createRequest, formProblem, inPlainWords, type WizardForm } from './wizard-rules'

/** A list that loads one request at a time and keeps its failure for the form to show. */
function choiceList<Item>(read: (force: boolean) => Promise<Item[]>, fallback: string) {
  const list = shallowReactive({ items: [] as Item[], isLoading: false, isLoaded: false, failure: '', load })

  async function load(force = false): Promise<void> {
    if (list.isLoading) return
    Object.assign(list, { isLoading: true, failure: '' })
    try {
      Object.assign(list, { items: await read(force), isLoaded: true })
    } catch (error) {
      list.failure = describeRequestError(error, fallback)
    }
    list.isLoading = false
  }
  return list
}

function createdUnitId(data: unknown): number | undefined {
  const { assetUnit, asset_unit } = recordOf(data)
  const unit = recordOf(assetUnit ?? asset_unit)
  return numberOf(unit.assetUnitId ?? unit.asset_unit_id) || undefined
}

export function useWizard(preferredRealAccountId: number | null, onCreated: (assetUnitId?: number) => void) {
  const input = reactive({
    accountKey: String(preferredRealAccountId),
    name: '',
    capital: '',
    kind: 'workflow' as OfferedKind,
    optionKey: '',
    tradeMode: 'signal_only' as WizardForm['tradeMode'],
  })
  const problem = ref('')
  const isSubmitting = ref(false)

  const accounts = choiceList(
    async () => assertEnvelopeOk(await accountOverviewApi.getAllocationOptions(), '加载期货账号失败').data ?? [],
    '加载期货账号失败',
  )
  const lists = {
    workflow: choiceList<Fields>(
      async (force) => offeredWorkflows(await firmofferOptionsCache.loadWorkflowList(force)),
      '加载工作流策略失败',
    ),
    dialogue: choiceList<Fields>(() => loadResearchVersions(), VERSIONS_FAILED),
  }
  const strategies = computed(() => lists[input.kind])
  const options = computed(() => strategies.value.items.map(wizardOption))

  const form = computed<WizardForm>(() => ({
    ...input,
    account:
      accounts.items.find(({ realAccountId }) => String(realAccountId) === input.accountKey) ?? accounts.items[0],
    option: input.optionKey ? options.value.find(({ key }) => key === input.optionKey) : undefined,
    isLoading: accounts.isLoading || strategies.value.isLoading,
    loadFailure: accounts.failure || strategies.value.failure,
  }))

  function chooseAccount(key: string): void {
    input.accountKey = key
    problem.value = ''
  }

  function chooseKind(kind: OfferedKind): void {
    if (kind === input.kind) return
    Object.assign(input, { kind, optionKey: '' })
    problem.value = ''
    if (kind === 'dialogue' && !lists.dialogue.isLoaded) void lists.dialogue.load()
  }

  function chooseOption(key: string): void {
    input.optionKey = key
    if (!input.name.trim()) input.name = form.value.option?.name ?? ''
  }

  function retryStrategies(): void {
    problem.value = ''
    void strategies.value.load(true)
  }

  async function submit(): Promise<void> {
    if (isSubmitting.value) return
    problem.value = formProblem(form.value) ?? ''
    if (problem.value) return
    isSubmitting.value = true
    try {
      const response = await liveTradingApi.createAssetUnitWithStrategy(createRequest(form.value, getUserId()))
      const { message, data } = assertEnvelopeOk(response, '创建失败')
      toast.success(message || '资金单元已创建')
      onCreated(createdUnitId(data))
    } catch (error) {
      problem.value = inPlainWords(describeRequestError(error, '创建资金单元失败'))
    } finally {
      isSubmitting.value = false
    }
  }

  void accounts.load()
  void lists.workflow.load()

  return {
    input,
    form,
    accounts,
    strategies,
    options,
    problem,
    isSubmitting,
    chooseAccount,
    chooseKind,
    chooseOption,
    retryStrategies,
    submit,
  }
}
