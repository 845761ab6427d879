import type { Page } from 'playwright-core'

const SHOWN_TEXTS = `(excused) => [...document.body.querySelectorAll('*')]
  .filter((element) => element.checkVisibility() && !element.closest(excused))
  .flatMap((element) => [
    ...[...element.childNodes].map((node) => (node.nodeType === Node.TEXT_NODE ? node.data.trim() : '')),
    ...['aria-label', 'title', 'placeholder'].map((name) => element.getAttribute(name) ?? ''),
  ])`

/** The characters of Big5, the traditional character set. */
function traditionalCharacters(): Set<string> {
  const bytes: number[] = []
  for (let lead = 0xa4; lead <= 0xf9; lead++) {
    for (let trail = 0x40; trail <= 0xfe; trail++) if (trail < 0x7f || trail > 0xa0) bytes.push(lead, trail)
  }
  return new Set(new TextDecoder('big5').decode(Uint8Array.from(bytes)))
}

const TRADITIONAL = traditionalCharacters()

const isSimplified = (text: string) => text.match(/\p{Script=Han}/gu)?.some((character) => !TRADITIONAL.has(character))

/**
 * Texts and labels in Simplified Chinese outside the `excused` selectors. A missing translation falls back to it,
 * whereas the overseas demo user's own data is traditional.
 */
export async function simplifiedTexts(page: Page, excused: string[]): Promise<string[]> {
  const texts = await page.evaluate<string[]>(`(${SHOWN_TEXTS})(${JSON.stringify(excused.join(', '))})`)
  return [...new Set(texts)].filter(isSimplified)
}
