import type { HLJSApi } from 'highlight.js'
import { shallowRef } from 'vue'

const loaded = shallowRef<HLJSApi | null>(null)
let loading: Promise<HLJSApi> | undefined

export function loadHighlighter(): Promise<HLJSApi> {
  loading ??= import('./highlighter-languages').then(({ highlighter }) => (loaded.value = highlighter))
  return loading
}

// The highlighter tries many rules at each character, and some read on to the end of the word or of the code: its time grows
// with the square of that length, and the whole window waits. Within these limits the worst text takes less than 100 ms.
const LONGEST_CODE = 8_000
/** When it tries many languages, or one with slow rules. */
const LONGEST_SLOW_CODE = 1_500
const OVERLONG_WORD = /[\p{L}\d_$]{101}/u

/** A text that grows is rendered anew with all the code that it has finished. */
const latest = new Map<string, string>()
const KEPT = 50

/**
 * The code as HTML with colours, in the named language or the likeliest of several, for an element of class "hljs".
 * Undefined when it is to be shown without: the highlighter doesn't know the language, colouring would freeze the window, or
 * the highlighter has yet to load. Then the render or computed value that asked runs again when it has.
 */
export function highlightCode(code: string, language: string | readonly string[]): string | undefined {
  const isSlow = typeof language !== 'string' || /^(?:ini|toml)$/i.test(language)
  if (code.length > (isSlow ? LONGEST_SLOW_CODE : LONGEST_CODE) || OVERLONG_WORD.test(code)) return undefined
  // Code stays readable without colours, so a failed load is only logged.
  if (!loading) loadHighlighter().catch(reportError)
  const highlighter = loaded.value
  if (!highlighter || (typeof language === 'string' && !highlighter.getLanguage(language))) return undefined

  const key = `${language}\n${code}`
  const html =
    latest.get(key) ??
    (typeof language === 'string'
      ? highlighter.highlight(code, { language, ignoreIllegals: true })
      : highlighter.highlightAuto(code, [...language])
    ).value
  latest.delete(key)
  latest.set(key, html)
  if (latest.size > KEPT) latest.delete(latest.keys().next().value!)
  return html
}
