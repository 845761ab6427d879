import { computed, onScopeDispose, reactive, ref } from 'vue'
import { getUserId } from '@/renderer/shell/auth/session'
import { accountOverviewApi } from '@/renderer/trading/api/account-overview-api'
import { assertEnvelopeOk, describeRequestError } from '@/renderer/trading/api/envelope'
import { numberOf, recordOf } from '@/renderer/trading/api/fields'
import { liveTradingApi } from '@/renderer/trading/api/live-trading-api'
import { POLL_LIMIT } from '@/renderer/trading/api/poll-limit'
import type { AllocationOption } from '@/renderer/trading/api/real-account'
import type { AssetUnit } from '@/renderer/trading/api/live-trading/records'
import { runCommand } from '@/renderer/trading/shared/commands/run-command'
import { useFormKey } from '@/renderer/trading/shared/commands/under-way'
import { useListState } from '@/renderer/utils/use-list-state'
import { wizardOption, type OfferedKind } from '../strategies/strategy-options'
import { useStrategyLists } from '../strategies/use-strategy-lists'
import { createRequest, formProblem, inPlainWords, type WizardForm } from './wizard-rules'

const ACCOUNTS_FAILED = '加载期货账号失败'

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
  /** Of all presses: the read that finds the unit may be that of an earlier one. */
  let createdId: number | undefined
  const { commandKey, takeKey } = useFormKey(
    () => `create unit ${form.value.account?.realAccountId} ${input.name.trim()}`,
  )

  const accounts = useListState<AllocationOption[]>([], (error) => describeRequestError(error, ACCOUNTS_FAILED))
  const { strategies, placeholder, load: loadStrategies } = useStrategyLists(() => input.kind)
  const options = computed(() => strategies.value.data.map(wizardOption))

  const loadAccounts = () =>
    accounts.load(
      () => accountOverviewApi.getAllocationOptions(),
      (response) => assertEnvelopeOk(response, ACCOUNTS_FAILED).data ?? [],
    )

  const form = computed<WizardForm>(() => ({
    ...input,
    account: accounts.data.find(({ realAccountId }) => String(realAccountId) === input.accountKey) ?? accounts.data[0],
    option: input.optionKey ? options.value.find(({ key }) => key === input.optionKey) : undefined,
    isLoading: accounts.loading || strategies.value.loading,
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
    if (!strategies.value.data.length) void loadStrategies()
  }

  function chooseOption(key: string): void {
    input.optionKey = key
    if (!input.name.trim()) input.name = form.value.option?.name ?? ''
  }

  function retryStrategies(): void {
    problem.value = ''
    void strategies.value.retry()
  }

  async function submit(): Promise<void> {
    problem.value = formProblem(form.value) ?? ''
    if (problem.value) return
    const request = createRequest(form.value, getUserId())
    const knownIds = needs.knownUnits.map(({ assetUnitId }) => assetUnitId)
    createdId = undefined
    const outcome = await runCommand({
      key: takeKey(),
      creates: request,
      subject: { name: request.assetUnitName, isShown: () => isOpen },
      async send() {
        const response = await liveTradingApi.createAssetUnitWithStrategy(request)
        createdId = createdUnitId(response.data)
        return response
      },
      done: (message) => message || '资金单元已创建',
      failed: '创建资金单元失败',
      describe: (error, fallback) => inPlainWords(describeRequestError(error, fallback)),
      async check() {
        const { data } = assertEnvelopeOk(await liveTradingApi.listAssetUnits(POLL_LIMIT), '')
        const isNew = ({ assetUnitId, assetUnitName, realAccountId }: AssetUnit) =>
          !knownIds.includes(assetUnitId) &&
          assetUnitName === request.assetUnitName &&
          realAccountId === request.realAccountId
        createdId = data!.find(isNew)?.assetUnitId
        return createdId !== undefined
      },
      report(reason) {
        problem.value = reason
        return isOpen
      },
    })
    if (outcome === 'done') needs.onCreated(isOpen ? createdId : undefined)
  }

  void loadAccounts()
  void loadStrategies()

  return {
    input,
    form,
    accounts,
    loadAccounts,
    strategies,
    strategyPlaceholder: placeholder,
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
