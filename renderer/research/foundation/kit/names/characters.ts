const segmenter = typeof Intl.Segmenter === 'function' ? new Intl.Segmenter() : undefined

/** The first grapheme clusters: an emoji with its skin tone counts as one. */
export function firstCharacters(text: string, count: number): string {
  const characters = segmenter ? Array.from(segmenter.segment(text), ({ segment }) => segment) : Array.from(text)
  return characters.slice(0, count).join('')
}
