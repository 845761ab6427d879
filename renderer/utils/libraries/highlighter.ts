import type { HLJSApi } from 'highlight.js'
import { shallowRef } from 'vue'

const loaded = shallowRef<HLJSApi | null>(null)
let loading: Promise<HLJSApi> | undefined

export function loadHighlighter(): Promise<HLJSApi> {
  loading ??= import('./highlighter-languages').then(({ highlighter }) => (loaded.value = highlighter))
  return loading
}

/**
 * The syntax highlighter, or null until it has loaded. The first call starts loading it; a render or computed value
 * that got null runs again when it arrives. Its colours come with it, for code inside an element of class "hljs".
 */
export function highlighterIfLoaded(): HLJSApi | null {
  // Code stays readable without colours, so a failed load is only logged.
  if (!loading) loadHighlighter().catch(reportError)
  return loaded.value
}
