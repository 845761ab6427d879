import { computed, onScopeDispose, reactive, ref, shallowReactive } from 'vue'
import { getUserId } from '@/renderer/shell/auth/session'
import { accountOverviewApi } from '@/renderer/trading/api/account-overview-api'
import { assertEnvelopeOk, describeRequestError } from '@/renderer/trading/api/envelope'
import { numberOf, recordOf, type Fields } from '@/renderer/trading/api/fields'
import { liveTradingApi } from '@/renderer/trading/api/live-trading-api'
import { firmofferOptionsCache } from '@/renderer/trading/shared/options-cache'
import { POLL_LIMIT } from '@/renderer/trading/api/poll-limit'
import type { AssetUnit } from '@/renderer/trading/api/live-trading/records'
import { runCommand, useFormKey, withSubject } from '@/renderer/trading/shared/commands/run-command'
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

interface WizardNeeds {
  preferredRealAccountId: number | null
  knownUnits: readonly AssetUnit[]
  /** With the new unit's id, unless the user has closed the dialog and turned to something else. */
  onCreated: (assetUnitId?: number) => void
}

export function useWizard(needs: WizardNeeds) {
  let isOpen = true
  onScopeDispose(() => (isOpen = false))
  const input = reactive({
    accountKey: String(needs.preferredRealAccountId),
    name: '',
    capital: '',
    kind: 'workflow' as OfferedKind,
    optionKey: '',
    tradeMode: 'signal_only' as WizardForm['tradeMode'],
  })
  const problem = ref('')
  const { commandKey, takeKey } = useFormKey(() => `create unit ${input.name.trim()}`)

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
    problem.value = formProblem(form.value) ?? ''
    if (problem.value) return
    const request = createRequest(form.value, getUserId())
    const knownIds = needs.knownUnits.map(({ assetUnitId }) => assetUnitId)
    let foundId: number | undefined
    const subject = () => (isOpen ? undefined : request.assetUnitName)
    const response = await runCommand({
      subject,
      key: takeKey(),
      failed: '创建资金单元失败',
      refused: '创建失败',
      send: () => liveTradingApi.createAssetUnitWithStrategy(request),
      async check() {
        const { data } = assertEnvelopeOk(await liveTradingApi.listAssetUnits(POLL_LIMIT), '')
        const isNew = ({ assetUnitId, assetUnitName, realAccountId }: AssetUnit) =>
          !knownIds.includes(assetUnitId) &&
          assetUnitName === request.assetUnitName &&
          realAccountId === request.realAccountId
        foundId = data!.find(isNew)?.assetUnitId
        return foundId !== undefined
      },
      report(text) {
        if (isOpen) problem.value = inPlainWords(text)
        else toast.error(inPlainWords(text))
      },
    })
    if (!response) return
    toast.success(withSubject({ subject }, response.message || '资金单元已创建'))
    needs.onCreated(isOpen ? (createdUnitId(response.data) ?? foundId) : undefined)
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
    commandKey,
    chooseAccount,
    chooseKind,
    chooseOption,
    retryStrategies,
    submit,
  }
}
