/*
 * Keeps one conversation's layout in a reactive object that starts from storage, or from the
 * defaults, and is written back as it changes. The tabs and the active key are canonicalized
 * together before the object is made, and the open flag follows the caller's isOpen instead of the
 * stored value. Since saving is synchronous, changing three fields one after the other saves three
 * times.
 */
import { shallowReactive, watch, watchSyncEffect } from 'vue'
import { DEFAULT_PANE_RATIOS } from '@/renderer/research/foundation/kit/dividers/pane-ratios'
import { NAVIGATOR_WIDTH_LIMITS, PANEL_WIDTH_LIMITS } from '@/renderer/research/foundation/kit/dividers/width-bounds'
import { canonicalizeTabs, type Tab } from '../tabs/tab-rules'
import { DEFAULT_SPLIT_RATIO, type WorkbenchLayout } from './layout-rules'
import { loadWorkbenchLayout, saveWorkbenchLayout } from './layout-storage'
import { clearWorkbenchLayout } from './stored-layouts'

/** Shallowly reactive: replace a field's value instead of mutating it. */
export type LiveLayout = WorkbenchLayout<Tab>

/**
 * Shared by all conversations without a stored layout, and copied only one level deep. Pushing
 * into expanded_paths, for example, would change the default itself and trigger no save.
 */
const DEFAULT_LAYOUT: LiveLayout = {
  tabs: [],
  active_key: null,
  open: true,
  width: PANEL_WIDTH_LIMITS.initial,
  navigator: 'both',
  navigator_width: NAVIGATOR_WIDTH_LIMITS.initial,
  navigator_split_ratio: DEFAULT_SPLIT_RATIO,
  navigator_pane_ratios: DEFAULT_PANE_RATIOS,
  navigator_collapsed: { files: false, factors: false, strategies: false },
  expanded_paths: [],
  suppressed_auto: [],
  manual_focus_run_id: null,
}

/** Restores the conversation's layout and stores every change of it. */
export function useWorkbenchLayout(userId: string, sessionId: string, isOpen: () => boolean) {
  const stored = loadWorkbenchLayout(userId, sessionId) ?? DEFAULT_LAYOUT
  const { tabs, activeKey } = canonicalizeTabs(stored.tabs, stored.active_key)
  const layout = shallowReactive<LiveLayout>({ ...stored, tabs, active_key: activeKey, open: isOpen() })

  watch(isOpen, (open) => (layout.open = open), { flush: 'sync' })
  // Synchronous, so that a change just before unmounting is not lost.
  watchSyncEffect(() => saveWorkbenchLayout(userId, sessionId, { ...layout }))

  function forgetLayout(): void {
    clearWorkbenchLayout(userId, sessionId)
    Object.assign(layout, DEFAULT_LAYOUT)
  }

  return { layout, forgetLayout }
}
