import { computed, nextTick, onScopeDispose, ref, watch, type Ref } from 'vue'
import type { CockpitEntry } from '@/renderer/trading/shared/cockpit-entry'
import { freshnessWarning } from '@/renderer/trading/shared/use-freshness'
import { toast } from '@/renderer/ui/overlays/toast'
import { notePress } from '@/renderer/utils/note-press'
import { usePoller } from '@/renderer/utils/use-poller'
import { useActivity } from './activity/use-activity'
import { useActivityView, type ActivityKind, type CockpitTab } from './activity/use-activity-view'
import { useCurve } from './overview/use-curve'
import { useDashboard } from './overview/use-dashboard'
import { useDifferences } from './positions/use-differences'
import { useManualClose } from './positions/use-manual-close'
import { usePositions } from './positions/use-positions'
import { REFRESH_MS, RELOAD_MS } from './poll-times'
import { useUnits } from './units/use-units'

/** Wires the cockpit's data together: what loads when, and what a change of selection resets. */
export function useCockpit(entry: Readonly<Ref<CockpitEntry>>) {
  const units = useUnits()
  const { selectedUnitId: unitId } = units
  const view = useActivityView(unitId)
  const positions = usePositions(unitId, view)
  const activity = useActivity(unitId, view, positions)
  const curve = useCurve(units)
  const figures = useDashboard(units, positions, curve)
  const { dashboard, loadDashboard, applyRealtimeQuotes } = figures
  const warning = computed(() => freshnessWarning([...units.freshness, ...figures.freshness, curve.freshness]))
  /** The selected unit shows the money of the figures below it: that of the list is of another moment. */
  const cards = computed(() =>
    units.accountUnits.value.map((unit) => {
      if (unit.assetUnitId !== unitId.value || !dashboard.value) return unit
      const { equity, todayProfit } = dashboard.value.accountMetrics
      if (equity === undefined || todayProfit === undefined) return unit
      return { ...unit, equity, todayProfit }
    }),
  )
  const contributionSide = ref<'positive' | 'negative'>('positive')

  const differences = useDifferences(units, positions)
  const reloadPaused = () => view.kind.value === 'pausedContracts' && activity.loadActivity()
  const manualClose = useManualClose({
    units,
    positions,
    onFlat: reloadPaused,
    onResumed: (contract, isDone) => (isDone && activity.markResumed(contract)) || reloadPaused(),
  })

  let isOpen = true
  onScopeDispose(() => (isOpen = false))

  /** Each has a poller of its own, so that one that hangs holds up no other. */
  const figureReads = [() => loadDashboard(true), curve.poll, activity.pollRecords]
  const pollFigures = () => figureReads.forEach((read) => void read())

  async function pollUnits(): Promise<void> {
    const shownUnit = unitId.value
    await units.loadCockpit(true)
    // Another one was selected in place of a unit that is gone.
    if (unitId.value !== shownUnit) pollFigures()
  }

  /**
   * After a command. A transfer moves the equity, and automatic orders begin a new net asset value. The unit's controls
   * wait for its new state only, not for the figures.
   */
  async function reload(): Promise<void> {
    curve.expire()
    if (isOpen) await units.loadCockpit(true)
    pollFigures()
  }

  // A unit that is selected for the user, as after a deletion, keeps the open list.
  watch(unitId, () => {
    if (view.tab.value !== 'overview') void activity.loadActivity()
  })

  function showFirstView(): void {
    view.openTab('overview')
    view.openKind('positions')
    curve.resetPeriod()
    contributionSide.value = 'positive'
    void loadDashboard()
  }

  function selectUnit(id: number): void {
    if (id === unitId.value) return
    units.selectUnit(id)
    showFirstView()
  }

  function selectAccount(key: string): void {
    const before = unitId.value
    units.selectAccount(key)
    if (unitId.value !== before) showFirstView()
  }

  function applyQueryEntry(): void {
    const { assetUnitId, activity: wanted } = entry.value
    if (assetUnitId && !units.revealUnit(assetUnitId)) {
      toast.warning('未找到要处理的资产单元，请刷新后重试')
      return
    }
    if (wanted !== 'comparison') return
    view.openComparisonAt(entry.value)
    // A link to the first unit changes no selection, so nothing else asks for its list.
    void nextTick(() => {
      if (isOpen && !activity.reads.loading) void activity.loadActivity()
    })
  }
  // With the first units that come, which may be those of a later retry.
  watch(units.isLoaded, applyQueryEntry, { once: true, flush: 'sync' })

  function reloadList(): void {
    activity.clear()
    void activity.loadActivity()
  }

  const pollers = [
    usePoller(units.refreshUnitList, REFRESH_MS, { pauseWhileHidden: true }),
    usePoller(applyRealtimeQuotes, REFRESH_MS, { pauseWhileHidden: true }),
    usePoller(pollUnits, RELOAD_MS),
    ...figureReads.map((read) => usePoller(read, RELOAD_MS)),
  ]

  async function enter(): Promise<void> {
    // Before the first load, so that the page fills even if that one never ends.
    for (const poller of pollers) poller.start()
    await units.loadCockpit()
    if (isOpen) await loadDashboard()
  }

  async function refreshPage(): Promise<void> {
    const shownUnit = unitId.value
    const results = await Promise.all([units.loadCockpit(), loadDashboard(), activity.loadActivity()])
    // The shown unit may be gone, and the first one selected in its place.
    if (unitId.value !== shownUnit) results.push(await loadDashboard())
    if (isOpen && results.every(Boolean)) toast.success('实盘驾驶舱数据已刷新')
  }

  async function showCreatedUnit(id?: number): Promise<void> {
    const hasMovedOn = notePress()
    await units.loadCockpit()
    if (isOpen && id && !hasMovedOn()) units.revealUnit(id)
    await loadDashboard()
  }

  return {
    units,
    cards,
    warning,
    view,
    positions,
    activity,
    curve,
    dashboard,
    areFiguresOutdated: computed(() => figures.freshness.some(({ isSilent }) => isSilent())),
    contributionSide,
    differences,
    manualClose,
    enter,
    reload,
    refreshPage,
    loadDashboard,
    selectUnit,
    selectAccount,
    showCreatedUnit,
    chooseTab(tab: CockpitTab): void {
      view.openTab(tab)
      if (tab !== 'overview') reloadList()
    },
    chooseKind(kind: ActivityKind): void {
      view.openKind(kind)
      reloadList()
    },
  }
}

export type Cockpit = ReturnType<typeof useCockpit>
