/*
 * Takes a snapshot of what a page shows and judges it. One script gathers the visible text, the
 * labels and a few signs of failure into a `Look`; the other functions work on such looks alone,
 * so looks can be compared after the page has moved on. Flaws are judged against healthy looks,
 * and missing lines against an earlier wording.
 */
import type { Page } from 'playwright-core'

export interface Look {
  text: string
  labels: string
  /** The chat's suggestions take turns. */
  rotatingText: string
  /**
   * A status or busy mark counts as content, so a page that is still loading is not blank.
   */
  hasContent: boolean
  hasFailed: boolean
  isInjected: boolean
}

const LOOK = `(() => {
  const content = document.querySelector('main') ?? document.querySelector('.yune-next-root') ?? document.querySelector('#app')
  const labelOf = (element) => [element.getAttribute('title'), element.getAttribute('aria-label'), element.value]
  return {
    text: document.body.innerText,
    labels: [...document.querySelectorAll('[title], [aria-label], input')].flatMap(labelOf).join('\\n'),
    rotatingText: [...document.querySelectorAll('.prompt-stack, .cm-placeholder, .starter')].map((element) => element.innerText).join('\\n'),
    hasContent: !!(content.innerText.trim() || content.querySelector('[role=status], [aria-busy=true]')),
    hasFailed: !!document.querySelector('.page-failure'),
    isInjected: 'injected' in window || !!document.querySelector('[onerror], body script:not([src])'),
  }
})()`

/**
 * A `null` directly after `":` is let through, so JSON shown on purpose, such as `{"a":null}`, is
 * no flaw.
 */
const RAW_TEXT =
  /undefined|NaN|Infinity|(?<!":)\bnull\b|\[object \w+\]|Invalid (Date|time)|(Type|Range|Syntax|Reference|Axios)Error|Cannot (read|convert|destructure)|is not (a function|iterable)|Failed to fetch|Network Error|Internal Server|Unexpected token/
/**
 * Matches ¥0 and ¥ 0.00, but not ¥0.50 or ¥0.001.
 */
const NO_MONEY = /¥\s*0(\.00)?(?![\d.,])/

export const look = (page: Page) => page.evaluate<Look>(LOOK)

/**
 * `innerText` puts tabs between table cells, so each cell becomes a line of its own.
 */
const linesOf = (text: string) => text.split(/[\n\t]/)
const linesWith = (pattern: RegExp, text: string) => linesOf(text).filter((line) => pattern.test(line))

/** The lines of a page's text without their figures, which change with the clock. */
export function wordingOf({ text, rotatingText }: Look): Set<string> {
  const rotating = new Set(linesOf(rotatingText))
  const lasting = linesOf(text).filter((line) => !rotating.has(line))
  // "+¥1,200.50" and "-3" both become "#", so changed figures still compare as equal.
  return new Set(lasting.map((line) => line.replace(/[+-]?¥?-?\d[\d,.]*/g, '#').trim()))
}

export function missingLines(wording: Set<string>, seen: Look): string[] {
  const shown = wordingOf(seen)
  return [...wording].filter((line) => line && !shown.has(line))
}

/** What is wrong with a page. An amount that is really 0 also shows in one of the looks with healthy services. */
export function flawsOf({ text, labels, hasFailed, hasContent, isInjected }: Look, healthy: Look[]): string[] {
  const realZeros = healthy.flatMap((look) => linesWith(NO_MONEY, look.text))
  const falseZeros = linesWith(NO_MONEY, text).filter((line) => !realZeros.includes(line))
  return [
    ...(hasFailed ? ['the page-failure screen shows'] : []),
    ...(hasContent ? [] : ['the page is blank']),
    ...(isInjected ? ['markup was injected'] : []),
    ...linesWith(RAW_TEXT, `${text}\n${labels}`).map((line) => `raw text: ${line.slice(0, 120)}`),
    ...falseZeros.map((line) => `unread money shows as 0: ${line.slice(0, 120)}`),
  ]
}
