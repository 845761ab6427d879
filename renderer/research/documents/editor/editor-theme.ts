/*
 * Styles the code editor, from its text, gutters and selection to search matches, tooltips,
 * comparison marks and diagnostics. CodeMirror confines these rules to editors that use the theme,
 * and `&` stands for the outer element of such an editor. Several rules compete for the same
 * element, so their specificity and order matter: a changed line keeps its tint under the caret
 * because its rule is as specific as that of the focused active line and comes after it.
 */
import { EditorView } from '@codemirror/view'

/**
 * In pixels. The theme clips this much off the bottom of the scrolling area, and the editor's
 * extensions reserve the same height as a scroll margin, so that a line scrolled into view does
 * not end up in the clipped strip.
 */
export const SCROLLBAR_STRIP = 8

/**
 * Takes the name of a custom property with its dashes: `tint('--warn', 14)` mixes 14% of that
 * colour with transparency. Line backgrounds must let something through, since the selection is
 * drawn behind the text and an opaque line would hide it.
 */
const tint = (token: string, percent: number) => `color-mix(in srgb, var(${token}) ${percent}%, transparent)`

/** Colours are design tokens, so one theme serves light and dark. */
export const editorTheme = EditorView.theme({
  '&': { height: '100%', background: 'var(--code)', color: 'var(--text-1)', fontSize: 'var(--size-1)' },
  '&.cm-focused': { outline: 'none' },
  '.cm-scroller': {
    fontFamily: 'var(--font-code)',
    lineHeight: 'var(--line-height-2)',
    // The horizontal scrollbar lies over this strip.
    clipPath: `inset(0 0 ${SCROLLBAR_STRIP}px)`,
  },
  '.cm-content': { padding: 'var(--gap-3) 0', outline: 'none', userSelect: 'text' },
  '.cm-line': { padding: '0 var(--gap-4) 0 var(--gap-2)' },
  '.cm-cursor, .cm-dropCursor': { borderLeftColor: 'var(--text-1)' },
  '.cm-gutters': { border: 'none', background: 'var(--code)', color: 'var(--text-3)' },
  '.cm-lineNumbers .cm-gutterElement': { minWidth: '39px', padding: '0 var(--gap-2)' },
  '.cm-activeLine, .cm-activeLineGutter': { background: 'none' },
  '&.cm-focused .cm-activeLine, &.cm-focused .cm-activeLineGutter': { background: 'var(--wash-1)' },
  // As specific as the focused active line, which it outshines.
  '.cm-line.cm-changed-line': { background: tint('--warn', 14) },
  '.cm-blank': {
    background: 'repeating-linear-gradient(-45deg, var(--wash-2) 0 1px, transparent 1px 6px)',
  },
  '&.cm-focused .cm-activeLineGutter': { color: 'var(--text-1)' },
  '.cm-selectionBackground, &.cm-focused > .cm-scroller > .cm-selectionLayer .cm-selectionBackground': {
    background: tint('--accent', 28),
  },
  '.cm-selectionMatch': { background: 'none' },
  '&.cm-focused .cm-selectionMatch, &.cm-focused .cm-matchingBracket': { background: 'var(--wash-2)' },
  '.cm-searchMatch': { background: tint('--warn', 24) },
  '.cm-searchMatch-selected': { outline: '1px solid var(--warn)' },
  '.cm-foldPlaceholder': { border: 'none', background: 'var(--wash-2)', color: 'var(--text-2)' },
  '.cm-panels': { zIndex: '2', background: 'var(--surface-1)', color: 'var(--text-2)' },
  '.cm-panels-top': { borderBottom: '1px solid var(--line-1)' },
  '.cm-tooltip': {
    border: '1px solid var(--line-2)',
    borderRadius: 'var(--radius-2)',
    background: 'var(--surface-2)',
    boxShadow: 'var(--shadow-1)',
    overflow: 'hidden',
  },
  '.cm-tooltip.cm-tooltip-autocomplete > ul': { fontFamily: 'var(--font-code)' },
  '.cm-tooltip-autocomplete ul li[aria-selected]': { background: 'var(--wash-2)', color: 'var(--text-1)' },
  '.cm-completionIcon': { display: 'none' },
  '.cm-diagnostic-error': { borderLeft: '2px solid var(--danger)' },
  '.cm-lintRange-error': {
    backgroundImage: 'none',
    textDecoration: 'underline wavy var(--danger)',
    textDecorationSkipInk: 'none',
    textUnderlineOffset: '3px',
  },
  '.cm-lintPoint:after': { borderBottomColor: 'var(--danger)' },
  '.cm-gutter-lint .cm-gutterElement': { display: 'grid', placeItems: 'center', padding: '0' },
  '.cm-lint-marker-error': {
    width: '8px',
    height: '8px',
    borderRadius: '50%',
    background: 'var(--danger)',
    content: 'normal',
  },
})
