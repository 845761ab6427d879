import { type Fields } from '@/renderer/trading/api/fields'
import { isRecord, parseJson } from '@/renderer/utils/values'
import { unescapeSseString } from '../markdown/escapes'
import { parseExactJson } from '@/renderer/trading/api/exact-json'

export interface AnalysisResult {
  analysis?: unknown
  decisions?: unknown
}

const LOOSE_PAIR = /(["']?)(\w+)\1\s*:\s*(?:(true|false|null)|(-?\d+(?:\.\d+)?)|"([^"]*)"|'([^']*)')/g

/** Repairs single quotes, bare keys and trailing commas. */
function normalizeRelaxedJsonLike(text: string): string {
  return text
    .replace(/'((?:[^'\\]|\\[^])*)'/g, (_, content: string) => JSON.stringify(unescapeSseString(content)))
    .replace(/([{,]\s*)(\w+)(\s*:)/g, '$1"$2"$3')
    .replace(/,(\s*[}\]])/g, '$1')
}

/** Strict JSON is tried first, because the repairs would damage apostrophes in its strings. */
export const parseRelaxedJson = (text: string) => parseExactJson(text) ?? parseExactJson(normalizeRelaxedJsonLike(text))

/** Falls back to collecting whatever key-value pairs can be recognised. */
function parseLooseDecisionObject(text: string): Fields | undefined {
  const parsed = parseRelaxedJson(text)
  if (isRecord(parsed)) return parsed
  const pairs = [...text.matchAll(LOOSE_PAIR)].map(([, , key, literal, number, doubleQuoted, singleQuoted]) => {
    if (literal) return [key, parseJson(literal)]
    return [key, number ?? doubleQuoted ?? singleQuoted]
  })
  return pairs.length > 0 ? Object.fromEntries(pairs) : undefined
}

export function parseLooseDecisionArray(text: string): Fields[] {
  return (text.match(/\{[^}]*\}/g) ?? []).map(parseLooseDecisionObject).filter((decision) => decision !== undefined)
}

/** Finds the result object at any depth. One with both keys beats one with either; then the deeper one wins. */
export function parseAnalysisResult(text: string): AnalysisResult | undefined {
  const trimmed = text.trim()
  if (!/^[{[]/.test(trimmed)) return undefined
  let best: { result: AnalysisResult; score: number; depth: number } | undefined

  function visit(value: unknown, depth: number) {
    if (typeof value !== 'object' || value === null) return
    const result: AnalysisResult = {}
    for (const [key, field] of Object.entries(value)) {
      const name = key.toLowerCase()
      if (name === 'analysis' || name === 'decisions') result[name] = field
    }
    const score = Object.keys(result).length
    if (score > (best?.score ?? 0) || (score === best?.score && depth > best.depth)) best = { result, score, depth }
    for (const child of Object.values(value)) visit(child, depth + 1)
  }

  visit(parseRelaxedJson(trimmed), 0)
  return best?.result
}
