import core from 'highlight.js/lib/core'
import bash from 'highlight.js/lib/languages/bash'
import c from 'highlight.js/lib/languages/c'
import cpp from 'highlight.js/lib/languages/cpp'
import css from 'highlight.js/lib/languages/css'
import diff from 'highlight.js/lib/languages/diff'
import go from 'highlight.js/lib/languages/go'
import ini from 'highlight.js/lib/languages/ini'
import java from 'highlight.js/lib/languages/java'
import javascript from 'highlight.js/lib/languages/javascript'
import json from 'highlight.js/lib/languages/json'
import markdown from 'highlight.js/lib/languages/markdown'
import plaintext from 'highlight.js/lib/languages/plaintext'
import python from 'highlight.js/lib/languages/python'
import r from 'highlight.js/lib/languages/r'
import rust from 'highlight.js/lib/languages/rust'
import shell from 'highlight.js/lib/languages/shell'
import sql from 'highlight.js/lib/languages/sql'
import typescript from 'highlight.js/lib/languages/typescript'
import xml from 'highlight.js/lib/languages/xml'
import yaml from 'highlight.js/lib/languages/yaml'
import './highlighter.css'

const LANGUAGES = {
  bash,
  c,
  cpp,
  css,
  diff,
  go,
  ini,
  java,
  javascript,
  json,
  markdown,
  plaintext,
  python,
  r,
  rust,
  shell,
  sql,
  typescript,
  xml,
  yaml,
}

for (const [name, language] of Object.entries(LANGUAGES)) core.registerLanguage(name, language)

// The highlighter tries many rules at each character, and some read on to the end of the word or of the code: its time grows
// with the square of that length, and the whole window waits. Within these limits the worst text takes less than 100 ms.
const LONGEST_CODE = 8_000
/** When it tries many languages, or one with slow rules. */
const LONGEST_SLOW_CODE = 1_500
const OVERLONG_WORD = /[\p{L}\d_$]{101}/u

/** A text that grows is rendered anew with all the code that it has finished, which may be hundreds of short pieces. */
const latest = new Map<string, string>()
const MOST_KEPT_CHARACTERS = 500_000
let keptCharacters = 0

/** Undefined when the code is to be shown without colours. */
export function highlightCode(code: string, language: string | readonly string[]): string | undefined {
  const isSlow = typeof language !== 'string' || /^(?:ini|toml)$/i.test(language)
  if (code.length > (isSlow ? LONGEST_SLOW_CODE : LONGEST_CODE) || OVERLONG_WORD.test(code)) return undefined
  if (typeof language === 'string' && !core.getLanguage(language)) return undefined

  const key = `${language}\n${code}`
  const html =
    latest.get(key) ??
    (typeof language === 'string'
      ? core.highlight(code, { language, ignoreIllegals: true })
      : core.highlightAuto(code, [...language])
    ).value
  if (!latest.delete(key)) keptCharacters += key.length
  latest.set(key, html)
  for (const oldest of latest.keys()) {
    if (keptCharacters <= MOST_KEPT_CHARACTERS) break
    latest.delete(oldest)
    keptCharacters -= oldest.length
  }
  return html
}
