import { EditorView } from '@codemirror/view'
import { clearBlankSpace, levelPositions, type Pair } from './blank-space'
import { markChangedLines, unmarkLines } from './changed-lines'

export type Comparison = ReturnType<typeof createComparison>

/** Shows how two texts differ: equal lines stand side by side, and both sides scroll together. */
export function createComparison(before: EditorView, after: EditorView) {
  let chunks: ReturnType<typeof markChangedLines> = []
  let frame = 0
  const placeOf = ({ scrollDOM }: EditorView) => ({ top: scrollDOM.scrollTop, left: scrollDOM.scrollLeft })
  /** Where both sides were when one last followed the other. A scroll event there says nothing new. */
  const known = new Map([before, after].map((side) => [side, placeOf(side)]))
  /** Shared by both sides, although the lines of one may not reach as far. */
  let sharedLeft = 0

  /** A text that got smaller has moved its own side only: nobody has scrolled. */
  function moves(side: EditorView) {
    const [{ top, left }, last] = [placeOf(side), known.get(side)!]
    const { scrollHeight, clientHeight, scrollWidth, clientWidth } = side.scrollDOM
    return {
      down: top > last.top || (top < last.top && top < scrollHeight - clientHeight - 1),
      across: left > last.left || (left < last.left && left < scrollWidth - clientWidth - 1),
    }
  }

  function hasMoved(side: EditorView): boolean {
    const { down, across } = moves(side)
    return down || across
  }

  function follow(leader: EditorView, follower: EditorView): void {
    const { top, left } = placeOf(leader)
    if (moves(leader).across) sharedLeft = left
    follower.scrollDOM.scrollTo({ top, left: sharedLeft })
    for (const side of [leader, follower]) known.set(side, placeOf(side))
  }

  function onScroll(side: EditorView, other: EditorView): void {
    if (hasMoved(side)) follow(side, other)
  }
  const onBeforeScroll = () => onScroll(before, after)
  const onAfterScroll = () => onScroll(after, before)
  before.scrollDOM.addEventListener('scroll', onBeforeScroll)
  after.scrollDOM.addEventListener('scroll', onAfterScroll)

  /** An editor carries out its scrolling, also what blank space above its visible lines causes, when it is measured. */
  function settle(): void {
    for (const side of [before, after]) side.lineBlockAtHeight(0)
  }

  const caretOf = ({ state }: EditorView) => state.selection.main.head

  function isTypedLineInView(): boolean {
    const caret = after.hasFocus ? after.coordsAtPos(caretOf(after)) : null
    const { top, bottom } = after.scrollDOM.getBoundingClientRect()
    return caret !== null && caret.top >= top && caret.bottom <= bottom
  }

  /** A search bar pushes only the text of its own side down. */
  function levelSearchBars(): void {
    const heightOn = ({ dom }: EditorView) => dom.querySelector<HTMLElement>('.cm-panels-top')?.offsetHeight ?? 0
    const lead = heightOn(before) - heightOn(after)
    before.dom.style.paddingTop = `${Math.max(0, -lead)}px`
    after.dom.style.paddingTop = `${Math.max(0, lead)}px`
  }

  /** Where lines wrap, heights are known only of what is drawn, so each equal line there is levelled by itself. */
  function drawnPairs(): Pair[] {
    const { doc } = after.state
    const pairs: Pair[] = []
    let passed = 0
    for (let at = after.viewport.from; at <= after.viewport.to; at = doc.lineAt(at).to + 1) {
      while (passed < chunks.length && chunks[passed].toB <= at) passed += 1
      if (passed < chunks.length && chunks[passed].fromB <= at) continue
      const { toA, toB } = chunks[passed - 1] ?? { toA: 0, toB: 0 }
      const other = at + toA - toB
      if (other >= before.viewport.from && other <= before.viewport.to) pairs.push([other, at])
    }
    return pairs
  }

  function level(): void {
    frame = 0
    levelSearchBars()
    // It would end the composition.
    if (after.composing) return
    settle()
    const pairs = chunks.flatMap(({ fromA, toA, fromB, toB }): Pair[] => [
      [fromA, fromB],
      [toA, toB],
    ])
    pairs.push([before.state.doc.length + 1, after.state.doc.length + 1])
    if (after.lineWrapping) pairs.push(...drawnPairs())
    pairs.sort(([a, b], [otherA, otherB]) => a - otherA || b - otherB)
    const [leader, follower] = hasMoved(before) ? [before, after] : [after, before]
    const wasInView = isTypedLineInView()
    levelPositions(before, after, pairs)
    settle()
    // Blank space that comes or goes above the line takes it along.
    if (wasInView && !isTypedLineInView()) {
      after.dispatch({ effects: EditorView.scrollIntoView(caretOf(after)) })
      settle()
    }
    follow(leader, follower)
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
      after.scrollDOM.removeEventListener('scroll', onAfterScroll)
      unmarkLines(after)
      clearBlankSpace(after)
      after.dom.style.paddingTop = ''
      // Only now: the clearing requests a frame as well.
      cancelAnimationFrame(frame)
    },
  }
}
