import { computed, onScopeDispose, readonly, ref, shallowReadonly, shallowRef } from 'vue'
import { getUserId } from '@/renderer/shell/auth/session'
import type { RequestOptions } from '@/renderer/shell/http'
import { accountOverviewApi } from '@/renderer/trading/api/account-overview-api'
import { assertEnvelopeOk, describeRequestError } from '@/renderer/trading/api/envelope'
import type { StrategyId } from '@/renderer/trading/api/futures-records'
import { liveTradingApi } from '@/renderer/trading/api/live-trading-api'
import type { AssetUnit, UnitTradeMode } from '@/renderer/trading/api/live-trading/records'
import { POLL_LIMIT } from '@/renderer/trading/api/poll-limit'
import { useSubject } from '@/renderer/trading/shared/commands/subject'
import { useFreshness } from '@/renderer/trading/shared/use-freshness'
import { toast } from '@/renderer/ui/overlays/toast'
import { useLatest } from '@/renderer/utils/use-latest'
import { REFRESH_MS, RELOAD_MS } from '../poll-times'
import {
  accountKey,
  belongsTo,
  joinUnit,
  toAccountOptions,
  type BoundStrategy,
  type CockpitAccountOption,
  type CockpitUnit,
} from './unit-join'

const LOAD_FAILED = '加载期货账号或资金单元失败'

/** They outlast the page, so that what runs can be stopped while they cannot be read again. */
const strategies = shallowRef<BoundStrategy[]>([])

/** The futures accounts, their capital units, and which of each is selected. */
export function useUnits() {
  const accounts = shallowRef<CockpitAccountOption[]>([])
  const records = shallowRef<AssetUnit[]>([])
  const areStrategiesRead = ref(false)
  const selectedAccountKey = ref('')
  const selectedUnitId = ref<number | null>(null)
  const isLoading = ref(false)
  const isLoaded = ref(false)
  const failure = ref('')

  // Derived, so that a refreshed unit's own mode never hides that of its strategy.
  const units = computed(() =>
    records.value.map((unit) => joinUnit(unit, strategies.value, areStrategiesRead.value, accountOf(unit))),
  )
  const selectedAccount = computed(() => accounts.value.find(({ value }) => value === selectedAccountKey.value))
  const accountUnits = computed(() => {
    const account = selectedAccount.value
    return account ? units.value.filter((unit) => belongsTo(unit, account)) : []
  })
  const findUnit = (id: number | null) => units.value.find(({ assetUnitId }) => assetUnitId === id)
  /** The unit as it is listed now; the given record when it is no longer listed. */
  const current = (unit: CockpitUnit) => findUnit(unit.assetUnitId) ?? unit
  const selectedUnit = computed(() => findUnit(selectedUnitId.value))

  const unitFreshness = useFreshness('资金单元', REFRESH_MS)
  const accountFreshness = useFreshness('期货账号', RELOAD_MS)
  const strategyFreshness = useFreshness('下单方式', RELOAD_MS)
  const unitReads = useLatest()
  const accountReads = useLatest()
  const strategyReads = useLatest()

  function accountOf(unit: AssetUnit): CockpitAccountOption | undefined {
    const own = accounts.value.find(({ realAccountId }) => realAccountId === unit.realAccountId)
    return own ?? accounts.value.find((account) => belongsTo(unit, account))
  }

  const nameUnit = useSubject(selectedUnitId)
  /** A unit, or one of its contracts: two units may hold it. */
  const subjectOf = (id: number, symbol?: string) =>
    nameUnit(id, [findUnit(id)?.assetUnitName, symbol].filter(Boolean).join(' '))

  /** Null selects none. */
  function selectUnit(id: number | null): void {
    selectedUnitId.value = id
  }

  /** Selects a unit together with its account. False when it is not listed. */
  function revealUnit(id: number): boolean {
    const unit = findUnit(id)
    if (!unit) return false
    selectedUnitId.value = id
    selectedAccountKey.value = accountOf(unit)?.value ?? accountKey(unit.realAccountId ?? 0)
    return true
  }

  /** Selects an account with its first unit, unless the selected one is its own. */
  function selectAccount(key: string): void {
    selectedAccountKey.value = key
    repairSelection()
  }

  /** Commands outlive the page. With no unit selected, they name theirs, and their follow-ups request nothing. */
  let isLeft = false
  onScopeDispose(() => {
    isLeft = true
    selectUnit(null)
  })

  /** Falls back to the first account, and to the account's first unit. */
  function repairSelection(): void {
    if (isLeft) return
    if (!selectedAccount.value) selectedAccountKey.value = accounts.value[0]?.value ?? ''
    if (accountUnits.value.some(({ assetUnitId }) => assetUnitId === selectedUnitId.value)) return
    selectedUnitId.value = accountUnits.value[0]?.assetUnitId ?? null
  }

  /** False when it failed or was given up. The last known strategies stay then. */
  async function loadStrategies(run = strategyReads.refresh): Promise<boolean> {
    const read = async (signal: AbortSignal) =>
      assertEnvelopeOk(await liveTradingApi.listStrategies(getUserId(), { signal, ...POLL_LIMIT }), LOAD_FAILED)
    try {
      const response = await strategyFreshness.track(run(read))
      if (!response) return false
      strategies.value = response.data ?? []
      areStrategiesRead.value = true
      return true
    } catch {
      return false
    }
  }

  let search: Promise<boolean> | undefined
  /** For a press: gives up an earlier read that hangs, as the browser would hold this one back. Later presses share it. */
  function searchStrategies(): Promise<boolean> {
    if (!search) {
      search = loadStrategies(strategyReads)
      void search.then(() => (search = undefined))
    }
    return search
  }

  async function loadUnits(limit?: RequestOptions): Promise<void> {
    const read = async (signal: AbortSignal) =>
      assertEnvelopeOk(await liveTradingApi.listAssetUnits({ signal, ...limit }), LOAD_FAILED)
    const response = await unitFreshness.track(unitReads.refresh(read))
    if (response) records.value = response.data ?? []
  }

  async function loadAccounts(limit?: RequestOptions): Promise<void> {
    const read = async (signal: AbortSignal) =>
      assertEnvelopeOk(await accountOverviewApi.getOverview({ signal, ...limit }), '加载期货账号失败')
    const response = await accountFreshness.track(accountReads.refresh(read))
    if (response) accounts.value = toAccountOptions(response.data ?? [])
  }

  /**
   * Each list shows by itself, but the first units need their accounts. Resolves to false when one of these failed or was given
   * up: what is listed may be older than the call.
   */
  async function loadCockpit(silent = false): Promise<boolean> {
    if (!silent) isLoading.value = true
    const limit = silent ? POLL_LIMIT : undefined
    const wasLeft = isLeft
    // The units don't wait for their strategies.
    void loadStrategies()
    try {
      await Promise.all([loadUnits(limit), loadAccounts(limit)])
      // Leaving the page has given the reads up.
      if (isLeft !== wasLeft) return false
      repairSelection()
      isLoaded.value = true
      failure.value = ''
      return true
    } catch (error) {
      if (silent) return false
      failure.value = describeRequestError(error, LOAD_FAILED)
      toast.error(failure.value)
      return false
    } finally {
      isLoading.value = false
    }
  }

  /** Resolves to false when the listed units may be older than the call. The next tick tries again. */
  async function refreshUnitList(): Promise<boolean> {
    if (!isLoaded.value) return false
    const wasLeft = isLeft
    try {
      await loadUnits(POLL_LIMIT)
      return isLeft === wasLeft
    } catch {
      return false
    }
  }

  function showTradeMode(productStrategyId: StrategyId, tradeMode: UnitTradeMode): void {
    // A read in flight still carries the old mode.
    strategyReads.abort()
    strategies.value = strategies.value.map((strategy) =>
      strategy.id === productStrategyId ? { ...strategy, tradeMode } : strategy,
    )
  }

  return {
    accounts: shallowReadonly(accounts),
    units,
    accountUnits,
    selectedAccountKey: readonly(selectedAccountKey),
    selectedAccount,
    selectedUnitId: readonly(selectedUnitId),
    selectedUnit,
    isLoading: readonly(isLoading),
    isLoaded: readonly(isLoaded),
    failure: readonly(failure),
    freshness: [unitFreshness, accountFreshness, strategyFreshness],
    /** The units' states stand still. */
    isOutdated: computed(unitFreshness.isSilent),
    findUnit,
    current,
    subjectOf,
    accountOf,
    selectUnit,
    selectAccount,
    revealUnit,
    loadCockpit,
    loadStrategies,
    searchStrategies,
    refreshUnitList,
    showTradeMode,
  }
}

export type Units = ReturnType<typeof useUnits>
