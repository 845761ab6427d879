/*
 * Decides when the chart and the three tables of a backtest are re-read, and when the rows in its
 * record are enough. Becoming active or a new attempt starts everything over; other record updates
 * first merge live rows and then read only what is still behind. While the panel is inactive
 * updates are ignored, because activating it reads everything again.
 */
import { watch } from 'vue'
import type { StrategyBacktest } from '@/renderer/research/foundation/records/runs'
import { attemptKeyOf, isActiveRunStatus, jsonEqual } from '@/renderer/research/results/records/readers'
import { useBacktestChart } from './use-backtest-chart'
import { useResultSection, type ShownBacktest } from './use-result-section'

const SECTIONS = ['symbol_performance', 'trades', 'logs'] as const

/** When this changes, no page that was read before can be trusted. */
const resultIdentity = (run: StrategyBacktest) =>
  JSON.stringify([attemptKeyOf(run), isActiveRunStatus(run.status) ? 'active' : run.status, run.result_storage])

/** Keeps the chart and the three tables of one backtest in step with its record. */
export function useBacktestResults(shown: ShownBacktest) {
  const chart = useBacktestChart(shown)
  const sections = SECTIONS.map((field) => useResultSection(field, shown))

  function startOver(keepSearches: boolean): void {
    chart.reset()
    void chart.load()
    for (const section of sections) {
      // The order matters: after the reset no page is ready, so applying the live rows merges
      // nothing and only records the window that the coming response is compared with.
      section.reset(keepSearches ? section.state.query : '')
      section.applyLiveRows()
      void section.load()
    }
  }

  function takeUpdate(run: StrategyBacktest, previous: StrategyBacktest): void {
    if (attemptKeyOf(run) !== attemptKeyOf(previous)) return startOver(true)
    // Must run before isBehind is asked, since a successful merge marks the section as up to date
    // and saves its read.
    for (const section of sections) section.applyLiveRows()

    const identityChanged = resultIdentity(run) !== resultIdentity(previous)
    if (!identityChanged && jsonEqual(run.result_versions, previous.result_versions)) return
    void chart.load()
    for (const section of sections) {
      if (identityChanged || !isActiveRunStatus(run.status) || section.isBehind()) void section.load()
    }
  }

  watch(
    () => shown.active,
    (active) => {
      if (active) startOver(false)
      else [chart, ...sections].forEach((part) => part.stop())
    },
    { immediate: true },
  )
  watch(
    () => shown.run,
    (run, previous) => {
      if (shown.active) takeUpdate(run, previous)
    },
  )

  return { chart, sections }
}
