import { EditorView } from '@codemirror/view'
import { clearBlankSpace, levelPositions } from './blank-space'
import { markChangedLines, unmarkLines } from './changed-lines'

const SETTLING_MS = 100

export type Comparison = ReturnType<typeof createComparison>

/** Shows how two texts differ: equal lines stand side by side, and both sides scroll together. */
export function createComparison(before: EditorView, after: EditorView) {
  let chunks: ReturnType<typeof markChangedLines> = []
  let frame = 0
  /** Until then only the right side leads: blank space above the visible lines makes the editor scroll by itself. */
  let settledAt = 0
  /** The side that was scrolled to the other's place. Its own scroll event says nothing new. */
  let following: EditorView | undefined

  function follow(leader: EditorView, follower: EditorView): void {
    const { scrollTop, scrollLeft } = leader.scrollDOM
    const place = follower.scrollDOM
    const [top, left] = [place.scrollTop, place.scrollLeft]
    Object.assign(place, { scrollTop, scrollLeft })
    if (place.scrollTop !== top || place.scrollLeft !== left) following = follower
  }

  function onScroll(leader: EditorView, follower: EditorView): void {
    const isEcho = following === leader
    following = undefined
    if (leader === before && performance.now() < settledAt) follow(after, before)
    else if (!isEcho) follow(leader, follower)
  }
  const onBeforeScroll = () => onScroll(before, after)
  const onAfterScroll = () => onScroll(after, before)
  before.scrollDOM.addEventListener('scroll', onBeforeScroll)
  after.scrollDOM.addEventListener('scroll', onAfterScroll)

  function level(): void {
    frame = 0
    // It would end the composition.
    if (after.composing) return
    const pairs = chunks.flatMap(({ fromA, toA, fromB, toB }) => [[fromA, fromB] as const, [toA, toB] as const])
    pairs.push([before.state.doc.length + 1, after.state.doc.length + 1])
    if (levelPositions(before, after, pairs)) settledAt = performance.now() + SETTLING_MS
    follow(after, before)
  }
  /** The heights of the lines are known after the next frame. */
  function levelSoon(): void {
    if (frame === 0) frame = requestAnimationFrame(level)
  }

  function update(): void {
    chunks = markChangedLines(before, after)
    levelSoon()
  }

  function show(index: number): void {
    const { fromA, toA, fromB, toB } = chunks[index]
    const place = ({ state }: EditorView, position: number) => Math.min(position, state.doc.length)
    before.dispatch({ selection: { anchor: place(before, fromA) } })
    after.dispatch({ selection: { anchor: place(after, fromB) } })
    settledAt = 0
    // The other side has blank space there, or less to see.
    const [side, from] = toA - fromA > toB - fromB ? [before, fromA] : [after, fromB]
    side.dispatch({ effects: EditorView.scrollIntoView(place(side, from), { y: 'center' }) })
  }

  return {
    update,
    levelSoon,
    count: () => chunks.length,
    /** Once both sides are level. */
    showFirst: () => void requestAnimationFrame(() => chunks.length > 0 && show(0)),
    /** Goes on from the caret, and from the last difference to the first. */
    showNext(step: 1 | -1): boolean {
      if (chunks.length === 0) return false
      const { head } = after.state.selection.main
      const starts = chunks.map(({ fromB }) => Math.min(fromB, after.state.doc.length))
      const next = step > 0 ? starts.findIndex((start) => start > head) : starts.findLastIndex((start) => start < head)
      show(next === -1 && step < 0 ? chunks.length - 1 : Math.max(next, 0))
      return true
    },
    destroy(): void {
      cancelAnimationFrame(frame)
      after.scrollDOM.removeEventListener('scroll', onAfterScroll)
      unmarkLines(after)
      clearBlankSpace(after)
    },
  }
}
