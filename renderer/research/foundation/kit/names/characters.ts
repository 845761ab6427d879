const segmenter = typeof Intl.Segmenter === 'function' ? new Intl.Segmenter() : undefined

/** The first characters as a reader counts them: an emoji with its skin tone is one. */
export function firstCharacters(text: string, count: number): string {
  const characters = segmenter ? Array.from(segmenter.segment(text), ({ segment }) => segment) : Array.from(text)
  return characters.slice(0, count).join('')
}
