import { computed, shallowReactive } from 'vue'
import { assetKey } from '@/renderer/research/foundation/resource-rules'
import type { LiveLayout } from '../layout/use-workbench-layout'
import { canonicalizeTabs, canonicalTabTarget, overlayTab, type Tab, type TabList } from './tab-rules'

export interface TabsOptions {
  layout: LiveLayout
  hasUnsavedWork(tab: Tab): boolean
  /** False, after telling the user, when that many tabs are too many. */
  admits(tabCount: number): boolean
  /** A tab has come to the front. */
  onShow(): void
  onOpen(tab: Tab, reveal: boolean): void
  /** The tab has left the strip, for whatever reason. */
  onRemove(tab: Tab): void
}

export type Tabs = ReturnType<typeof useTabs>

/** The resource tabs: which are open, active, unread, or kept from opening by themselves. */
export function useTabs({ layout, hasUnsavedWork, admits, onShow, onOpen, onRemove }: TabsOptions) {
  const unread = shallowReactive(new Set<string>())
  const find = (key: string | null) => layout.tabs.find((tab) => assetKey(tab) === key)
  const isSuppressed = (key: string) => layout.suppressed_auto.includes(key)

  function suppress(key: string): void {
    if (!isSuppressed(key)) layout.suppressed_auto = [...layout.suppressed_auto, key]
  }

  function replace({ tabs, activeKey }: TabList): void {
    const kept = new Set(tabs.map(assetKey))
    const removed = layout.tabs.filter((tab) => !kept.has(assetKey(tab)))
    Object.assign(layout, { tabs, active_key: activeKey })
    for (const tab of removed) {
      unread.delete(assetKey(tab))
      onRemove(tab)
    }
  }

  function update(key: string, change: (tab: Tab) => Tab): void {
    layout.tabs = layout.tabs.map((tab) => (assetKey(tab) === key ? change(tab) : tab))
  }

  function withTab(reference: Tab, pin: boolean, automatic: boolean): Tab[] {
    const existing = find(assetKey(reference))
    if (existing) {
      const updated = { ...overlayTab(existing, reference), preview: !pin && existing.preview }
      return layout.tabs.map((tab) => (tab === existing ? updated : tab))
    }
    const replaced = pin ? undefined : layout.tabs.find((tab) => tab.preview && !hasUnsavedWork(tab))
    return [...layout.tabs.filter((tab) => tab !== replaced), overlayTab(reference, { preview: automatic && !pin })]
  }

  /** `automatic` opens come from the agent: they respect closed tabs and do not bring an open tab to the front. */
  function openResource(reference: Tab, reveal = false, pin = true, automatic = false): void {
    const target = automatic ? undefined : canonicalTabTarget(reference)
    const owner = target && find(target.key)
    if (target && owner) reference = { ...owner, ...target.view }
    const key = assetKey(reference)
    if (automatic && isSuppressed(key)) return

    const activates = !automatic || !find(layout.active_key) || !find(key)
    const folded = canonicalizeTabs(withTab(reference, pin, automatic), activates ? key : layout.active_key)
    if (!admits(folded.tabs.length)) return

    replace(folded)
    if (!automatic) {
      layout.suppressed_auto = layout.suppressed_auto.filter((other) => other !== key)
      unread.delete(key)
    } else if (layout.active_key !== key && !folded.removedKeys.includes(key)) unread.add(key)
    if (activates) onShow()
    onOpen(reference, reveal)
  }

  function activateTab(key: string): void {
    layout.active_key = key
    unread.delete(key)
    onShow()
  }

  function pinTab(key: string): void {
    if (find(key)?.preview) update(key, (tab) => ({ ...tab, preview: false }))
  }

  /** For a result that comes when the user has moved on. */
  function openBehind(reference: Tab): void {
    const key = assetKey(reference)
    if (!find(key)) {
      if (!admits(layout.tabs.length + 1)) return
      layout.tabs = [...layout.tabs, reference]
      onOpen(reference, false)
    }
    if (!find(layout.active_key)) layout.active_key = key
    else if (key !== layout.active_key) unread.add(key)
  }

  /** Removes the tab without a question. If it was in front, the `next` one takes its place, else the last. */
  function withdraw(key: string, next: string | null = null): void {
    const tabs = layout.tabs.filter((tab) => assetKey(tab) !== key)
    const shown = tabs.find((tab) => assetKey(tab) === next) ?? tabs.at(-1)
    const nextKey = shown ? assetKey(shown) : null
    replace({ tabs, activeKey: layout.active_key === key ? nextKey : layout.active_key })
  }

  /** The user closes the tab, so that the agent does not open it again. */
  function remove(key: string): void {
    withdraw(key)
    suppress(key)
  }

  const active = computed(() => find(layout.active_key))
  return {
    active,
    unread,
    find,
    isSuppressed,
    suppress,
    replace,
    update,
    openResource,
    openBehind,
    activateTab,
    pinTab,
    withdraw,
    remove,
  }
}
