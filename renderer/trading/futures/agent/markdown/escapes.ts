const LAST_CODE_POINT = 0x10ffff
const ESCAPED: Record<string, string> = { n: '\n', r: '\r', t: '\t' }

const resolve = (_sequence: string, character: string) => ESCAPED[character] ?? character

/** For text that may have been escaped more than once: an escaped backslash before "n" also ends as a line feed. */
export function unescapeSseString(text: string): string {
  return text
    .replace(/(?<!\\)\\+u\{([\da-fA-F]{1,6})\}/g, (sequence, digits: string) => {
      const codePoint = parseInt(digits, 16)
      return codePoint <= LAST_CODE_POINT ? String.fromCodePoint(codePoint) : sequence
    })
    .replace(/(?<!\\)\\+u([\da-fA-F]{4})/g, (_, digits: string) => String.fromCharCode(parseInt(digits, 16)))
    .replaceAll('\\\\', '\\')
    .replace(/\\([nrt"'])/g, resolve)
}

/** One level of escapes, in a single pass. */
export const unescapeSkillCodeQuotedContent = (text: string) => text.replace(/\\([nrt"'\\])/g, resolve)

/** The position of the character from `start` on, passing over escaped ones; -1 when there is none. */
export function findFirstUnescapedChar(text: string, start: number, character: string): number {
  for (let at = text.indexOf(character, start); at >= 0; at = text.indexOf(character, at + 1)) {
    let backslashes = 0
    while (text[at - 1 - backslashes] === '\\') backslashes++
    if (backslashes % 2 === 0) return at
  }
  return -1
}
