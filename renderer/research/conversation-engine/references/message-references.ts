/*
 * Finds inline references in message text and works out edits that keep them whole. A pattern
 * picks out link-shaped candidates and parseReferenceLink decides which of them count; collecting,
 * widening, inserting and appending all build on those matches. The text itself is the only record
 * of its references, so it is parsed afresh on each call. Edits are returned as new text and
 * offsets for the caller to apply.
 */
import type { AssetReference, WorkspaceReference } from '@/renderer/research/foundation/records/sessions'
import {
  assetInlineReference,
  parseReferenceLink,
  serializeInlineReference,
  unescapeReferenceLabel,
  workspaceInlineReference,
  type InlineReference,
} from './inline-reference'
import { assetKey, normalizeAssetReferences, normalizeWorkspaceReferences } from './reference-lists'

/** Offsets count UTF-16 units, as the editor does. */
export interface TextRange {
  /**
   * Inclusive, while `to` is exclusive, as in String.slice.
   */
  from: number
  to: number
}

export interface InlineReferenceMatch extends TextRange {
  reference: InlineReference
}

/** Either replace `from` to `to` with `insert`, or use the whole new `text`. */
export interface ReferenceInsertion extends TextRange {
  text: string
  caret: number
  insert: string
}

/** Captures label, target and kind of a possible reference. */
const CANDIDATE =
  /\[((?:\\.|[^\\[\]])*)\]\((\.\/[^()<>\s]+|yune:\/\/[a-z-]+\/[^()<>\s]+) "(yune-ref:(?:file|directory|skill|asset))"\)/g

/**
 * The matches come in text order and never overlap, because matchAll goes on behind the previous
 * match. widenSelectionToReferences relies on both.
 */
export function parseInlineReferences(text: string): InlineReferenceMatch[] {
  const matches: InlineReferenceMatch[] = []
  for (const { index, 0: link, 1: rawLabel, 2: target, 3: title } of text.matchAll(CANDIDATE)) {
    const label = unescapeReferenceLabel(rawLabel)
    const reference = isSpoiltAt(text, index) ? null : parseReferenceLink(target, title, label)
    if (reference) matches.push({ from: index, to: index + link.length, reference })
  }
  return matches
}

/** After "!" a link is an image, and an odd number of backslashes escapes its bracket. */
function isSpoiltAt(text: string, place: number): boolean {
  let start = place
  while (text[start - 1] === '\\') start--
  return text[place - 1] === '!' || (place - start) % 2 === 1
}

/**
 * The first link to a path decides its kind, so a later directory link to a path already held as a
 * file is ignored. Skills are reported as files.
 */
export function collectReferences(text: string) {
  const workspace = new Map<string, WorkspaceReference>()
  const assets = new Map<string, AssetReference>()
  for (const { reference } of parseInlineReferences(text)) {
    if (reference.kind === 'asset') {
      const asset = { kind: reference.assetKind, id: reference.id }
      // Setting an existing key again keeps its first position in the map.
      assets.set(assetKey(asset), asset)
    } else if (!workspace.has(reference.path)) {
      const kind = reference.kind === 'directory' ? 'directory' : 'file'
      workspace.set(reference.path, { kind, path: reference.path })
    }
  }
  return { workspaceReferences: [...workspace.values()], assetReferences: [...assets.values()] }
}

function clampSelection(text: string, selection: TextRange): TextRange {
  // Offsets that are not finite become 0, fractions are cut off and the rest is held within the
  // text. A reversed selection is then swapped: 9 to 2 in "a!" ends up as 2 to 2.
  const bound = (value: number) => (Number.isFinite(value) ? Math.min(Math.max(Math.trunc(value), 0), text.length) : 0)
  const [from, to] = [bound(selection.from), bound(selection.to)].sort((a, b) => a - b)
  return { from, to }
}

/** Extends the range so that it never splits a reference. */
export function widenSelectionToReferences(text: string, selection: TextRange): TextRange {
  let { from, to } = clampSelection(text, selection)
  const references = parseInlineReferences(text)
  if (from === to) {
    // A caret at either edge of a reference is not inside it and stays where it is.
    const around = references.find((reference) => reference.from < from && from < reference.to)
    if (!around) return { from, to }
    // A tie goes to the end: in a link of 36 units a caret at 18 moves to 36, while one at 3 moves
    // to 0.
    const nearest = from - around.from < around.to - from ? around.from : around.to
    return { from: nearest, to: nearest }
  }
  // References do not overlap, so one pass reaches every neighbour that the range cuts.
  for (const reference of references) {
    // A reference that merely touches the range is left out. With two adjoining links of 36 units,
    // a selection from 35 to 37 cuts both and grows to 0 to 72.
    if (reference.to <= from || reference.from >= to) continue
    from = Math.min(from, reference.from)
    to = Math.max(to, reference.to)
  }
  return { from, to }
}

export function insertReferences(
  text: string,
  selection: TextRange,
  references: readonly InlineReference[],
): ReferenceInsertion {
  const links = references.map(serializeInlineReference).filter(Boolean)
  // With nothing valid to insert, the selected text is kept and the selection shrinks to its
  // start.
  if (links.length === 0) {
    const { from } = clampSelection(text, selection)
    return { text, caret: from, from, to: from, insert: '' }
  }
  const { from, to } = widenSelectionToReferences(text, selection)
  // Without the space, a preceding "!" would turn the first link into an image and a backslash
  // would escape its bracket.
  const insert = (isSpoiltAt(text, from) ? ' ' : '') + links.join(' ')
  return { text: text.slice(0, from) + insert + text.slice(to), caret: from + insert.length, from, to, insert }
}

/** Appends links for the references that the text does not contain yet. */
export function appendReferences(text: string, workspaceReferences: unknown, assetReferences: unknown): string {
  const held = collectReferences(text)
  // Paths are compared without their kind, so a link to a path as a file also covers a directory
  // entry for it.
  const paths = new Set(held.workspaceReferences.map(({ path }) => path))
  const assets = new Set(held.assetReferences.map(assetKey))
  // The normalizers cap each list before this filter runs, so entries that the text already holds
  // count towards the limit.
  const missing = [
    ...normalizeWorkspaceReferences(workspaceReferences)
      .filter(({ path }) => !paths.has(path))
      .map((reference) => workspaceInlineReference(reference)),
    ...normalizeAssetReferences(assetReferences)
      .filter((reference) => !assets.has(assetKey(reference)))
      .map((reference) => assetInlineReference(reference)),
  ]
  const links = missing.map(serializeInlineReference).filter(Boolean)
  return links.length === 0 ? text : text + separatorBehind(text) + links.join(' ')
}

function separatorBehind(text: string): string {
  // A closing code fence must be alone on its line.
  if (/(?:^|\n)[ \t]{0,3}`{3,}[ \t]*$/.test(text)) return '\n'
  return text === '' || /\s$/.test(text) ? '' : ' '
}
