/*
 * Keeps the state of the dialog in which a contract and its target position are entered for a
 * unit. Opening it reads the unit's stored items, which supply both the contracts to choose from
 * and the positions held; the first contract is then chosen and a target proposed. The position,
 * the command key and the submission share one computed contract, whether it was picked or typed.
 * Submitting checks the input, sends one command and closes the dialog on success.
 */
import { computed, reactive, ref } from 'vue'
import { getUserId } from '@/renderer/shell/auth/session'
import { numberOf } from '@/renderer/trading/api/fields'
import type { MonitorItem } from '@/renderer/trading/api/signals/records'
import { signalMonitorApi } from '@/renderer/trading/api/signals/signal-monitor-api'
import { runCommand } from '@/renderer/trading/shared/commands/run-command'
import { useFormKey } from '@/renderer/trading/shared/commands/under-way'
import type { Subject } from '@/renderer/trading/shared/commands/subject'
import { useBusy } from '@/renderer/trading/shared/records/use-busy'
import { useRecord } from '@/renderer/trading/shared/records/use-record'
import { reportFailure } from '@/renderer/trading/shared/report-failure'
import { LOT_TOLERANCE, upper } from '@/renderer/trading/shared/sheets/formats'
import { toast } from '@/renderer/ui/overlays/toast'

/**
 * Letter case does not count: ag2608 on shfe and AG2608 on SHFE both give "AG2608|SHFE".
 */
const keyOf = ({ symbol, exchange }: MonitorItem) => `${upper(symbol)}|${upper(exchange)}`

function differenceTip(difference: number | undefined) {
  if (difference === undefined) return { isAligned: false, title: '实际持仓未知', text: '未能读取该单元的持仓。' }
  if (Math.abs(difference) < LOT_TOLERANCE) {
    return { isAligned: true, title: '目标与实际持仓已一致', text: '无需生成新的待执行信号' }
  }
  return {
    isAligned: false,
    title: `差值 ${Math.abs(difference)} 手`,
    text: `添加后将进入「待执行」队列，需在信号监控确认${difference > 0 ? '增仓' : '减仓'}。`,
  }
}

export type MonitorForm = ReturnType<typeof useMonitorForm>

/** The dialog that adds a contract with a target position to a capital unit. */
export function useMonitorForm(subjectOf: (unitId: number) => Subject, onAdded: () => unknown) {
  /** The unit for which the dialog is open. */
  const unitId = ref<number>()
  // Counts the openings, so that a submission can tell whether the dialog it came from is still
  // the current one.
  let opening = 0
  const [isLoading, whileLoading] = useBusy()
  const form = reactive({
    source: 'known' as 'known' | 'manual',
    knownKey: '',
    symbol: '',
    exchange: '',
    direction: 'LONG' as 'LONG' | 'SHORT',
    target: '0',
  })

  // The unit is read when the load starts, so unitId has to be set before.
  const stored = useRecord((options) => signalMonitorApi.listMonitorItems(unitId.value!, options), '加载监控项失败')
  const items = computed(() => stored.data.value ?? [])
  // Keeps an item only if it is the first with its key, as a contract may be stored once for each
  // direction.
  const knownContracts = computed(() =>
    items.value
      .filter((item) => item.symbol && item === items.value.find((other) => keyOf(other) === keyOf(item)))
      .map((item) => ({ ...item, key: keyOf(item), symbol: upper(item.symbol), exchange: upper(item.exchange) })),
  )
  const known = computed(() =>
    form.source === 'known' ? knownContracts.value.find(({ key }) => key === form.knownKey) : undefined,
  )
  const contract = computed(() =>
    form.source === 'known'
      ? { symbol: known.value?.symbol ?? '', exchange: known.value?.exchange ?? '' }
      : { symbol: upper(form.symbol.trim()), exchange: upper(form.exchange.trim()) },
  )

  // The target is not part of this text, so changing it alone does not make another command.
  const { commandKey, takeKey, forgetKey } = useFormKey(() => {
    const { symbol, exchange } = contract.value
    return `monitor ${symbol} ${exchange} ${form.direction} of unit ${unitId.value}`
  })

  /** Undefined until the unit's positions have been read. */
  const actualPosition = computed(() => {
    if (!stored.data.value) return undefined
    const isHeld = (item: MonitorItem) =>
      keyOf(item) === keyOf(contract.value) && upper(item.positionDirection) === form.direction
    const item = items.value.find(isHeld) ?? known.value
    // The quantity of the chosen side goes before the general one: 5 long with an actualPosition
    // of 9 counts as 5. Without an item nothing is held, hence 0.
    return (form.direction === 'LONG' ? item?.actualLongQty : item?.actualShortQty) ?? item?.actualPosition ?? 0
  })

  function chooseContract(key: string): void {
    form.knownKey = key
    // Proposes one lot more than is held, such as 6 for 5. A key that matches no contract leaves
    // the target alone. A known contract implies that the items were read, so the position is
    // defined.
    if (known.value) form.target = String(actualPosition.value! + 1)
  }

  async function open(assetUnitId: number): Promise<void> {
    opening++
    forgetKey()
    unitId.value = assetUnitId
    // The unit's contracts may be unreadable, and then nothing replaces a target that was meant for another one.
    Object.assign(form, { symbol: '', exchange: '', target: '0' })
    try {
      // A falsy result ends the opening with the form as reset above. A failed read is reported
      // and goes on to the choice below, so a contract can still be typed by hand.
      if (!(await whileLoading(stored.load))) return
    } catch (error) {
      reportFailure(error, '加载监控项失败')
    }
    form.source = knownContracts.value.length ? 'known' : 'manual'
    chooseContract(knownContracts.value[0]?.key ?? '')
  }

  // Clearing the record keeps this unit's contracts and positions from showing up for the next
  // one.
  function close(): void {
    unitId.value = undefined
    stored.clear()
  }

  async function submit(): Promise<void> {
    const { symbol, exchange } = contract.value
    // NaN stands for a target that cannot be read as a number, and fails the integer check below.
    const targetPosition = numberOf(form.target) ?? NaN
    const assetUnitId = unitId.value
    if (assetUnitId === undefined || !symbol) return
    if (!Number.isSafeInteger(targetPosition) || targetPosition < 0) {
      return void toast.warning('目标持仓必须是不小于 0 的整数')
    }
    const own = opening
    // Built before the wait, so later edits of the form cannot change what is sent.
    const body = {
      assetUnitId,
      symbol,
      exchange: exchange || undefined,
      positionDirection: form.direction,
      targetPosition,
      operator: getUserId(),
      remark: '信号监控页面新增监控项',
    }
    const outcome = await runCommand({
      key: takeKey(),
      subject: subjectOf(assetUnitId),
      send: () => signalMonitorApi.createMonitorItem(body),
      done: (message) => message || '监控项已保存',
      failed: '新增监控项失败',
      refresh: async () => onAdded(),
    })
    // Any other outcome leaves the dialog and its input in place. A late success must not close a
    // dialog that was opened again meanwhile.
    if (outcome === 'done' && own === opening) close()
  }

  // Target minus position: 6 with 2 held gives 4, an increase; a negative result asks for a
  // reduction.
  const tip = computed(() =>
    differenceTip(actualPosition.value === undefined ? undefined : Number(form.target) - actualPosition.value),
  )
  const state = { unitId, form, isLoading, commandKey, knownContracts, known, contract, actualPosition, tip }
  return { ...state, open, close, chooseContract, submit }
}
