import type { SearchQuery } from '@codemirror/search'
import type { EditorState } from '@codemirror/state'
import type { SourceRange } from '../source/source-positions'

/** Finds all matches in document order, and searches again only when the document or the pattern has changed. */
export function createMatchCache() {
  let cached: { doc: EditorState['doc']; pattern: string; matches: SourceRange[] } | undefined

  return (state: EditorState, query: SearchQuery): SourceRange[] => {
    const pattern = JSON.stringify([query.search, query.caseSensitive, query.wholeWord, query.regexp])
    if (cached?.doc !== state.doc || cached.pattern !== pattern) {
      cached = { doc: state.doc, pattern, matches: query.valid ? findMatches(state, query) : [] }
    }
    return cached.matches
  }
}

function findMatches(state: EditorState, query: SearchQuery): SourceRange[] {
  const matches: SourceRange[] = []
  const cursor = query.getCursor(state)
  for (let step = cursor.next(); !step.done; step = cursor.next()) {
    matches.push({ from: step.value.from, to: step.value.to })
  }
  return matches
}

/** The index of the first range that starts at or after the position; the list's length when none does. */
export function firstRangeAtOrAfter(ranges: readonly SourceRange[], position: number): number {
  let low = 0
  let high = ranges.length
  while (low < high) {
    const middle = (low + high) >> 1
    if (ranges[middle].from < position) low = middle + 1
    else high = middle
  }
  return low
}
