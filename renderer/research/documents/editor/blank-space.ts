import { StateEffect, StateField } from '@codemirror/state'
import { Decoration, EditorView, WidgetType, type DecorationSet } from '@codemirror/view'

// Blank space above a line, or below the last one, brings the equal lines of two texts side by side.

interface BlankSpace {
  /** The start of the line that it stands above; the text's length + 1 for below the last one. */
  at: number
  height: number
}

class Blank extends WidgetType {
  constructor(private readonly height: number) {
    super()
  }

  override eq(other: Blank): boolean {
    return other.height === this.height
  }

  override get estimatedHeight(): number {
    return this.height
  }

  override toDOM(): HTMLElement {
    const blank = document.createElement('div')
    blank.className = 'cm-blank'
    blank.style.height = `${this.height}px`
    return blank
  }
}

const setBlanks = StateEffect.define<readonly BlankSpace[]>()

export const blankSpace = StateField.define<DecorationSet>({
  create: () => Decoration.none,
  update(blanks, transaction) {
    const effect = transaction.effects.find((candidate) => candidate.is(setBlanks))
    if (!effect) return blanks.map(transaction.changes)
    const { length } = transaction.newDoc
    return Decoration.set(
      (effect.value as readonly BlankSpace[]).map(({ at, height }) =>
        Decoration.widget({ widget: new Blank(height), block: true, side: at > length ? 1 : -1 }).range(
          Math.min(at, length),
        ),
      ),
    )
  },
  provide: (field) => EditorView.decorations.from(field),
})

const blanksOf = (view: EditorView): BlankSpace[] => {
  const blanks: BlankSpace[] = []
  const { length } = view.state.doc
  view.state.field(blankSpace).between(0, length, (from, _, { spec }) => {
    const { widget, side } = spec as { widget: Blank; side: number }
    blanks.push({ at: side > 0 ? length + 1 : from, height: widget.estimatedHeight })
  })
  return blanks
}

/** How far down each position would be without blank space. The text's length + 1 stands for its end. */
function naturalTops(view: EditorView, positions: readonly number[]): number[] {
  const blanks = blanksOf(view)
  const { length } = view.state.doc
  let passed = 0
  let blankAbove = 0
  return positions.map((position) => {
    const isEnd = position > length
    const { from, top, bottom } = view.lineBlockAt(Math.min(position, length))
    while (passed < blanks.length && (isEnd || blanks[passed].at < from)) {
      blankAbove += blanks[passed].height
      passed += 1
    }
    return (isEnd ? bottom : top) - blankAbove
  })
}

/** True when that has changed something. */
function show(view: EditorView, blanks: readonly BlankSpace[]): boolean {
  const shown = blanksOf(view)
  const isShown = (blank: BlankSpace, at: number) =>
    shown[at]?.at === blank.at && Math.abs(shown[at].height - blank.height) < 1
  if (blanks.length === shown.length && blanks.every(isShown)) return false
  view.dispatch({ effects: setBlanks.of(blanks) })
  return true
}

/** A position in either text. */
export type Pair = readonly [number, number]

/** Brings each pair of positions to the same height. True when that has changed something. */
export function levelPositions(a: EditorView, b: EditorView, pairs: readonly Pair[]): boolean {
  const topsA = naturalTops(
    a,
    pairs.map(([at]) => at),
  )
  const topsB = naturalTops(
    b,
    pairs.map(([, at]) => at),
  )
  const blanksA: BlankSpace[] = []
  const blanksB: BlankSpace[] = []
  let lead = 0
  pairs.forEach(([atA, atB], index) => {
    const gap = topsA[index] - topsB[index] + lead
    if (Math.abs(gap) < 1) return
    if (gap > 0) blanksB.push({ at: atB, height: gap })
    else blanksA.push({ at: atA, height: -gap })
    lead -= gap
  })
  const hasChanged = [show(a, blanksA), show(b, blanksB)]
  return hasChanged.includes(true)
}

export const clearBlankSpace = (view: EditorView): boolean => show(view, [])
