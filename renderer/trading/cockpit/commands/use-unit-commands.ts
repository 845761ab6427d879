/*
 * Changes a capital unit's trade mode, cash and name, or deletes it. Each composable keeps its
 * unit in a `useUnitDialog`, checks the input, and sends a command through that dialog, which
 * closes on success. Where a fresh read can prove the effect, the command brings an `isDone`. Cash
 * transfers have none, so their open outcomes are kept in `cashDoubts`, shared by every use of
 * this module.
 */
import { shallowReactive } from 'vue'
import { getUserId } from '@/renderer/shell/auth/session'
import { isHttpRequestError } from '@/renderer/shell/http'
import { codeOf } from '@/renderer/trading/api/envelope'
import { liveTradingApi } from '@/renderer/trading/api/live-trading-api'
import type { StrategyId } from '@/renderer/trading/api/futures-records'
import type { CashAdjustmentType, UnitTradeMode } from '@/renderer/trading/api/live-trading/records'
import { mayBeDone } from '@/renderer/trading/shared/commands/intents'
import { toast } from '@/renderer/ui/overlays/toast'
import { ordersByItself, unitCommandKey } from '../units/run-state'
import type { CockpitUnit } from '../units/unit-join'
import { CASH_WORDS, checkCashTransfer } from './cash-transfer'
import { findStrategy } from './find-strategy'
import { useUnitDialog, type CommandNeeds } from './use-unit-dialog'

const MODE_TEXTS = { unmatched: '当前资产单元未匹配到实盘策略 ID', unsent: '下单方式未切换，请重试' }

export function useTradeMode(needs: CommandNeeds) {
  const { units, reload } = needs
  const dialog = useUnitDialog(needs, 'mode')
  // Never opened: it gives signals-only commands a key of their own, apart from the 'mode' key of
  // the other switches.
  const signals = useUnitDialog(needs, 'signals')

  const switchTo = (mode: UnitTradeMode, productStrategyId: StrategyId) => ({
    async send() {
      const response = await liveTradingApi.setTradeMode(productStrategyId, mode, getUserId())
      // Only code 0 changes the mode on screen. Any other response is passed on for the runner to
      // judge.
      if (codeOf(response) === 0) units.showTradeMode(productStrategyId, mode)
      return response
    },
    done: '下单模式已切换',
    failed: '下单模式切换失败',
    // A unit trades in the mode of its strategy, whose list is another one.
    isDone: async (present?: CockpitUnit) =>
      present !== undefined && (await units.loadStrategies()) && units.current(present).tradeMode === mode,
    // The new mode is shown at once: nobody waits for the reload to turn automatic orders off again.
    refresh: async () => void reload(),
  })

  async function applyTradeMode(unit: CockpitUnit, mode: UnitTradeMode): Promise<void> {
    const { productStrategyId } = unit
    // Needed although `changeTradeMode` looks the strategy up: `confirmAutoMode` passes on a
    // freshly found unit, which may lack the id.
    if (!productStrategyId) return toast.warning(MODE_TEXTS.unmatched)
    // `ends` equals the key that `dialog` gives a switch to another mode of this unit, so both
    // must use the same action and id.
    const signalsOnly = {
      ...switchTo('signal_only', productStrategyId),
      ends: unitCommandKey('mode', unit.assetUnitId),
      goesOn: ordersByItself(unit) ? '策略可能仍在自动下单。请在“策略运行”再次点击“仅看信号”' : undefined,
    }
    if (mode === 'signal_only') await signals.send(unit, signalsOnly)
    else {
      // Builds the signals-only command without sending it, to name it as what stops this switch.
      const stoppedBy = signals.commandOn(unit, signalsOnly)
      await dialog.send(unit, { ...switchTo(mode, productStrategyId), stoppedBy })
    }
  }

  /** Only the switch to automatic orders asks first. */
  async function changeTradeMode(shown: CockpitUnit, mode: UnitTradeMode): Promise<void> {
    const isKnown = shown.productStrategyId && shown.tradeMode
    // Signals-only counts as a stop here, so it goes ahead even if the user has pressed something
    // else during the search. Other modes are dropped then.
    const unit = isKnown ? shown : await findStrategy(units, shown, MODE_TEXTS, mode === 'signal_only')
    if (!unit) return
    // Signals-only is sent also where it is shown: an automatic mode whose outcome is unknown may still come.
    if (mode === unit.tradeMode && mode !== 'signal_only') return
    if (mode === 'auto_approved') dialog.open(unit)
    else await applyTradeMode(unit, mode)
  }

  async function confirmAutoMode(): Promise<void> {
    if (!dialog.unit.value) return
    // Looked up by id again, since the unit may have left the list while the dialog was open.
    const unit = units.findUnit(dialog.unit.value.assetUnitId)
    if (unit) return applyTradeMode(unit, 'auto_approved')
    toast.warning('当前资金单元已不存在，请刷新后重试')
    dialog.close()
  }

  return { unit: dialog.unit, changeTradeMode, confirmAutoMode, cancelAutoMode: dialog.close }
}

/** What to know of each unit's last transfer while its outcome is unknown. It outlasts the dialog and the page. */
const cashDoubts = shallowReactive(new Map<number, { text: string }>())

export function useCashTransfer(needs: CommandNeeds) {
  const dialog = useUnitDialog(needs, 'cash')

  async function submitCashTransfer(direction: CashAdjustmentType, text: string): Promise<void> {
    const unit = dialog.unit.value
    if (!unit) return
    const { assetUnitId } = unit
    // Gives either a warning or the checked fields, `amount` among them, which are spread into the
    // request body.
    const checked = checkCashTransfer({ direction, unit, account: needs.units.accountOf(unit) }, text)
    if ('warning' in checked) return toast.warning(checked.warning)
    const word = CASH_WORDS[direction]
    const body = { adjustmentType: direction, ...checked, operator: getUserId(), reason: `实盘列表页面${word}` }
    const amount = `${word} ${checked.amount.toLocaleString('zh-CN')} 元`
    // A new object for each press, because `isKnown` compares by identity.
    const doubt = { text: `上一笔${amount}结果未知，可能已经到账。请先核对资金单元权益` }
    // Removes only this press's doubt. If a second transfer has replaced the entry, a late answer
    // to the first leaves it alone.
    const isKnown = () => void (cashDoubts.get(assetUnitId) === doubt && cashDoubts.delete(assetUnitId))
    // The request has no id, so the backend would book a retry as a second transfer. Trading moves the cash, too, so
    // reading it again proves nothing.
    await dialog.send(unit, {
      // Each press is a transfer of its own, also of the same amount.
      payload: crypto.randomUUID(),
      occasion: direction,
      repeats: `上一笔可能已经到账，仍要再次${word}？`,
      async send() {
        // Set before the request, so the doubt already stands while the answer is awaited.
        cashDoubts.set(assetUnitId, doubt)
        try {
          const response = await liveTradingApi.transferCash(assetUnitId, body)
          // Any response settles the matter, a refusal too: the doubt is about whether the backend
          // acted.
          isKnown()
          return response
        } catch (error) {
          // The doubt stays only for an HTTP error whose outcome may still be a booked transfer.
          // The error is thrown on in both cases, so the runner sees the failure.
          if (!isHttpRequestError(error) || !mayBeDone(error.outcome)) isKnown()
          throw error
        }
      },
      done: `${word}完成`,
      failed: '资金调整失败',
      unknown: doubt.text,
    })
  }

  return {
    unit: dialog.unit,
    // The map is reactive, so a view that reads this updates when a doubt comes or goes.
    doubtOf: ({ assetUnitId }: CockpitUnit) => cashDoubts.get(assetUnitId)?.text,
    openCashTransfer: dialog.open,
    closeCashTransfer: dialog.close,
    submitCashTransfer,
  }
}

export function useRename(needs: CommandNeeds) {
  const dialog = useUnitDialog(needs, 'rename')

  async function submitRename(text: string): Promise<void> {
    // Trimmed before both checks and the request: "A " on a unit named "A" closes the dialog
    // without sending.
    const [unit, assetUnitName] = [dialog.unit.value, text.trim()]
    if (!unit) return
    if (!assetUnitName) return toast.warning('请输入资金单元名称')
    if (assetUnitName === unit.assetUnitName) return dialog.close()
    const body = { assetUnitName, modifyUser: getUserId(), remark: '策略运行页面修改资金单元名称' }
    await dialog.send(unit, {
      send: () => liveTradingApi.updateAssetUnit(unit.assetUnitId, body),
      done: '资金单元名称已修改',
      failed: '资金单元名称修改失败',
      // Compares with the trimmed name that was sent. A unit no longer listed counts as not
      // renamed.
      isDone: (present) => present?.assetUnitName === assetUnitName,
    })
  }

  return { unit: dialog.unit, openRename: dialog.open, closeRename: dialog.close, submitRename }
}

export function useDeletion(needs: CommandNeeds) {
  const dialog = useUnitDialog(needs, 'delete')

  async function confirmDelete(): Promise<void> {
    const unit = dialog.unit.value
    if (!unit) return
    await dialog.send(unit, {
      send: () => liveTradingApi.deleteAssetUnit(unit.assetUnitId, getUserId(), '实盘列表页面用户删除'),
      done: '资产单元已删除',
      failed: '删除资产单元失败',
      // Undefined does mean deleted here: `commandOn` calls this only after the list was read
      // successfully, so a failed read cannot pass for a deletion.
      isDone: (present) => present === undefined,
    })
  }

  return { unit: dialog.unit, requestDelete: dialog.open, cancelDelete: dialog.close, confirmDelete }
}
