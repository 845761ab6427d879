import { assetKey } from '@/renderer/research/foundation/resource-rules'
import { steadyNow } from '@/renderer/utils/steady-now'
import type { LiveLayout } from '../layout/use-workbench-layout'
import { useLifetime } from '../use-lifetime'
import { overlayTab, settleTab, type Tab } from './tab-rules'
import type { Tabs } from './use-tabs'

/** A look-up that takes longer may never end, so the next press begins another one. */
const PATIENCE_MS = 15_000

export interface LookUpOptions {
  layout: LiveLayout
  tabs: Tabs
  hasUnsavedWork(tab: Tab): boolean
}

export interface OpeningMode {
  /** Also select a file in the tree. */
  reveal?: boolean
  pin?: boolean
}

/** Opens tabs on the press that asks for them, while the service still looks up what they show. */
export function useLookUps({ layout, tabs, hasUnsavedWork }: LookUpOptions) {
  const lifetime = useLifetime()
  /** When the latest look-up of each tab began. */
  const begun = new Map<string, number>()

  /** Rejects when the look-up fails. A tab that was opened for it then closes again, unless it holds unsaved text. */
  async function openLookedUp(
    tab: Tab,
    lookUp: () => Promise<Tab>,
    { reveal = false, pin = true }: OpeningMode = {},
  ): Promise<void> {
    const key = assetKey(tab)
    const front = layout.active_key
    const open = tabs.find(key)
    tabs.openResource({ ...tab, opening: !open || open.opening }, reveal, pin)
    if (!tabs.find(key)) return

    const now = steadyNow()
    if (now - (begun.get(key) ?? -Infinity) < PATIENCE_MS) return
    begun.set(key, now)
    try {
      const found = await lookUp()
      if (lifetime.aborted) return
      begun.delete(key)
      settle(key, found)
    } catch (error) {
      // Another look-up goes on, or has told.
      if (lifetime.aborted || begun.get(key) !== now) return
      begun.delete(key)
      const waiting = tabs.find(key)
      // The user has closed it, or its file has moved.
      if (!waiting) return
      if (waiting.opening && hasUnsavedWork(waiting)) settle(key, tab)
      else if (waiting.opening) tabs.withdraw(key, front)
      throw error
    }
  }

  function settle(key: string, found: Tab): void {
    const tab = tabs.find(key)
    if (tab?.opening) tabs.replace(settleTab(layout.tabs, layout.active_key, key, found))
    // The press has already shown what was open, and the user may have chosen another view of it since.
    else if (tab) tabs.update(key, () => overlayTab(tab, { ...found, view_tab: tab.view_tab }))
  }

  return { openLookedUp }
}
