export interface EditorSnapshot {
  text: string
  caret: number
  selectionEmpty: boolean
  focused: boolean
  /** An input method is composing. */
  composing: boolean
}

export const EMPTY_SNAPSHOT: EditorSnapshot = {
  text: '',
  caret: 0,
  selectionEmpty: true,
  focused: false,
  composing: false,
}

/** What the editor exposes. */
export interface ReferenceEditor {
  read(): EditorSnapshot
  /** Counts as user input. The caret ends up after the insert. */
  replace(from: number, to: number, insert: string): void
  /** Adds what comes by itself: the caret stays in the same text, and undoing leaves it alone. */
  add(place: number, text: string): void
  focus(): void
}

/** Key code 229 covers input methods that end the composition before the confirming key arrives. */
export const isInputMethodKey = (event: KeyboardEvent): boolean => event.isComposing || event.keyCode === 229
