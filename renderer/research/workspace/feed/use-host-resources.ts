/*
 * Watches the factor run and the strategy results in the props and opens tabs for them through one
 * helper. Neither watcher is immediate, so values already present at setup open nothing until they
 * change.
 */
import { watch } from 'vue'
import { assetKey } from '@/renderer/research/foundation/resource-rules'
import type { Tab } from '../tabs/tab-rules'
import type { Tabs } from '../tabs/use-tabs'
import type { WorkbenchProps } from '../workbench-props'

/** Opens the results that a host hands over directly, outside the update feed. */
export function useHostResources(props: WorkbenchProps, tabs: Tabs): void {
  const open = (resource: Tab) => tabs.openResource(resource, false, true, true)

  watch(
    () => props.factorRun?.id,
    () => {
      if (!props.factorRun) return
      const { id, factor_id, market } = props.factorRun
      // A run without `factor_id` lends the tab its own id, so each such run is a resource of its
      // own.
      const kind = factor_id ? 'factor' : 'factor_analysis'
      open({ kind, id: factor_id || id, factor_id, run_id: id, workspace_id: 'personal', market, title: '因子分析' })
    },
  )

  watch(
    () => props.strategyResources,
    (resources = []) => {
      for (const { resource } of resources) if (!tabs.find(assetKey(resource))) open(resource)
    },
  )
}
