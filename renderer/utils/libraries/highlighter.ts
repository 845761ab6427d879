import { shallowRef } from 'vue'

type HighlightCode = typeof import('./highlighter-languages').highlightCode

const loaded = shallowRef<HighlightCode | null>(null)
let loading: Promise<void> | undefined

export function loadHighlighter(): Promise<void> {
  loading ??= import('./highlighter-languages').then((library) => {
    loaded.value = library.highlightCode
  })
  return loading
}

/**
 * The code as HTML with colours, in the named language or the likeliest of several, for an element of class "hljs".
 * Undefined when it is to be shown without: the highlighter doesn't know the language, colouring would freeze the window, or
 * the highlighter has yet to load. Then the render or computed value that asked runs again when it has.
 */
export const highlightCode: HighlightCode = (code, language) => {
  // Code stays readable without colours, so a failed load is only logged.
  if (!loading) loadHighlighter().catch(reportError)
  return loaded.value?.(code, language)
}
