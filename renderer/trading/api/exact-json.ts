import { parseJson } from '@/renderer/utils/values'

// JavaScript rounds long numbers, such as order ids, and drops the zeros of "1.50".

/** Begins a text that stands for such a number. No text of an agent holds this character. */
const MARK = '\uFDD0'
const TOKEN = /"(?:[^"\\]|\\[^])*"|-?\d[\d.eE+-]*/g
const MARKED = /"?\uFDD0([\d.eE+-]+)"?/g

const marked = (token: string) =>
  token.startsWith('"') || String(Number(token)) === token ? token : `"${MARK}${token}"`

/** Strict JSON whose numbers keep every digit when `exactText` writes them. Undefined for any other text. */
export const parseExactJson = (text: string): unknown =>
  parseJson(text) === undefined ? undefined : parseJson(text.replace(TOKEN, marked))

/** A text as it is, any other value as JSON. */
export function exactText(value: unknown, indent?: number): string {
  const text = typeof value === 'string' ? value : JSON.stringify(value, null, indent)
  return text.replace(MARKED, '$1')
}
