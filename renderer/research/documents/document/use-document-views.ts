/*
 * Tracks the current view together with the last pane of each side, so that switching one side
 * leaves the other as it was. Tab names from outside pass through resolve, and switchTo reports
 * the result back to the host.
 */
import { proxyRefs, ref, watch } from 'vue'
import type { DocumentProps } from './document-resource'

export type DocumentView = 'code' | 'versions' | 'analyses' | 'tuning'

export type DocumentViews = ReturnType<typeof useDocumentViews>

const VIEWS: DocumentView[] = ['code', 'versions', 'analyses', 'tuning']

/** Which pane each side shows, and which of the two a narrow document shows. */
export function useDocumentViews(props: DocumentProps, selectedRunId: () => string, onShowVersions: () => unknown) {
  const current = ref<DocumentView>('code')
  const settings = ref<'code' | 'versions'>('code')
  const results = ref<'analyses' | 'tuning'>('analyses')

  function resolve(tab: string): DocumentView {
    if (tab === 'history') return props.kind === 'strategy' ? 'versions' : 'analyses'
    return VIEWS.find((view) => view === tab) ?? 'code'
  }

  function show(view: DocumentView): void {
    current.value = view
    if (view === 'code' || view === 'versions') settings.value = view
    else results.value = view
  }

  /** Says which view and run are shown, so that the host can open them again. */
  function tellHost(): void {
    // Reverses resolve: a strategy's versions go out as 'history', and when that comes back it
    // resolves to 'versions', equals the current view and ends the loop.
    const view = props.kind === 'strategy' && current.value === 'versions' ? 'history' : current.value
    props.onViewChange?.(view, selectedRunId() || null)
  }

  function switchTo(tab: string): void {
    show(resolve(tab))
    tellHost()
    if (current.value === 'versions') onShowVersions()
  }

  // Another resource resets both sides before its own tab is applied; this calls show, not
  // switchTo, so neither the host nor onShowVersions is called.
  watch(
    [() => props.resource.kind, () => props.resource.id],
    () => {
      settings.value = 'code'
      results.value = 'analyses'
      show(resolve(props.resource.view_tab ?? (selectedRunId() ? 'analyses' : 'code')))
    },
    { immediate: true },
  )
  watch(
    () => props.resource.view_tab,
    (tab) => {
      // The host echoes every switch.
      if (tab && resolve(tab) !== current.value) switchTo(tab)
    },
  )

  return proxyRefs({ current, settings, results, switchTo, tellHost })
}
