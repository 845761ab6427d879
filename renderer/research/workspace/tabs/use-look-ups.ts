import { onScopeDispose } from 'vue'
import { assetKey } from '@/renderer/research/foundation/resource-rules'
import { steadyNow } from '@/renderer/utils/steady-now'
import type { LiveLayout } from '../layout/use-workbench-layout'
import type { StartedWork } from '../operations/started-work'
import { useLifetime } from '../use-lifetime'
import { overlayTab, settleTab, type Tab } from './tab-rules'
import type { Tabs } from './use-tabs'

/** A look-up that takes longer may never end, so the next press begins another one. */
const PATIENCE_MS = 15_000

export interface LookUpOptions {
  layout: LiveLayout
  tabs: Tabs
  work: StartedWork
  sessionId: string
  onFailure(error: unknown): void
  hasUnsavedWork(tab: Tab): boolean
}

export interface OpeningMode {
  /** Also select a file in the tree. */
  reveal?: boolean
  pin?: boolean
}

/** Opens tabs on the press that asks for them, while the service still looks up what they show. */
export function useLookUps({ layout, tabs, work, sessionId, onFailure, hasUnsavedWork }: LookUpOptions) {
  const lifetime = useLifetime()
  /** The latest look-up of each tab. */
  const latest = new Map<string, { begun: number; found: Promise<Tab> }>()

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
    if (now - (latest.get(key)?.begun ?? -Infinity) < PATIENCE_MS) return
    const current = { begun: now, found: lookUp() }
    latest.set(key, current)
    try {
      const found = await current.found
      if (lifetime.aborted) return
      latest.delete(key)
      settle(key, found)
    } catch (error) {
      // Another look-up goes on, or has told.
      if (lifetime.aborted || latest.get(key) !== current) return
      latest.delete(key)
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

  for (const { tab, isFront, found } of work.leftLookUps.get(sessionId) ?? []) {
    const front = layout.active_key
    openLookedUp(tab, () => found).catch(onFailure)
    if (front && !isFront) layout.active_key = front
  }
  work.leftLookUps.delete(sessionId)
  // A waiting file is stored like any other. What else waits may turn out to be something else.
  onScopeDispose(() => {
    const left = layout.tabs.flatMap((tab) => {
      const key = assetKey(tab)
      const found = tab.opening && tab.kind !== 'file' && latest.get(key)?.found
      return found ? { tab, isFront: key === layout.active_key, found } : []
    })
    work.leftLookUps.set(sessionId, left)
  })

  return { openLookedUp }
}
