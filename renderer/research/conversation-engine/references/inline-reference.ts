/*
 * Converts references to workspace paths and research assets to and from one exact markdown link
 * form. Serializing and parsing both pass through normalizeInlineReference, so the same rules for
 * labels, paths and ids hold in either direction. Parsing decodes a target, encodes the result
 * again and accepts it only if that gives the same text, so a target has a single valid spelling.
 * The two builders at the end turn stored records into references without checking path or id;
 * that check comes when the result is serialized.
 */
import { isRecord } from '@/renderer/utils/values'
import {
  ASSET_KINDS,
  type AssetKind,
  type AssetReference,
  type WorkspaceReference,
} from '@/renderer/research/foundation/records/sessions'
import { filledText, oneOf, textOf } from '../runs/values'

/**
 * A reference to a workspace file or research asset, encoded in a message as a strictly formed markdown link. Nothing
 * here throws: invalid input gives null or an empty string.
 */
export type InlineReference = PathReference | InlineAssetReference

export interface PathReference {
  /** A skill is referenced by its description file. */
  kind: 'file' | 'directory' | 'skill'
  /**
   * Unencoded, with "/" between segments. A trailing slash makes it invalid, for directories too.
   */
  path: string
  label: string
}

export interface InlineAssetReference {
  kind: 'asset'
  assetKind: AssetKind
  /**
   * May contain slashes, because the whole id is percent-encoded into one link segment.
   */
  id: string
  label: string
}

export const SKILL_CREATOR_NAME = 'yune-skill-creator'
export const SKILL_CREATOR_PATH = `Skills/YuneSkills/${SKILL_CREATOR_NAME}/SKILL.md`

/**
 * The CANDIDATE pattern in message-references.ts spells out these kinds and the title prefix
 * again, so a new kind has to be added there as well.
 */
const PATH_KINDS = ['file', 'directory', 'skill'] as const
const TITLE_PREFIX = 'yune-ref:'
const ASSET_SCHEME = 'yune://'

/** The link segment for each asset kind. */
export const ASSET_LINK_KINDS: Record<AssetKind, string> = {
  factor: 'factor',
  factor_analysis: 'factor-analysis',
  factor_tuning: 'factor-tuning',
  factor_version: 'factor-version',
  strategy: 'strategy',
  strategy_backtest: 'strategy-backtest',
  strategy_tuning: 'strategy-tuning',
}

/** Control characters, line separators and lone surrogates. */
const UNFIT_FOR_LABEL = /[\u0000-\u001f\u007f\u2028\u2029\p{Surrogate}]/u
/**
 * Lone surrogates are not listed because encodeUriStrict already gives null for them.
 */
const UNFIT_FOR_PATH = /[\\\u0000-\u001f\u007f]/
/**
 * The middle part also matches slashes, so a nested folder such as
 * "Skills/CustomSkills/x/y/SKILL.md" passes.
 */
const SKILL_PATH = /^Skills\/(?:YuneSkills|CustomSkills)\/[^]+\/SKILL\.md$/

const isValidReferenceLabel = (value: unknown): value is string =>
  typeof value === 'string' && value !== '' && !UNFIT_FOR_LABEL.test(value)

/**
 * Since the label rules exclude lone surrogates, encoding a valid id cannot give null.
 */
const isValidAssetId = isValidReferenceLabel

const isSkillReferencePath = (path: string): boolean => SKILL_PATH.test(path)

/** Percent-encodes all but letters, digits and "-_.~"; null for a lone surrogate. */
function encodeUriStrict(text: string): string | null {
  try {
    // encodeURIComponent leaves these five signs alone, but a bare parenthesis would disturb the
    // end of the link target: "(" becomes "%28".
    return encodeURIComponent(text).replace(/[!'()*]/g, (sign) => `%${sign.charCodeAt(0).toString(16).toUpperCase()}`)
  } catch {
    return null
  }
}

function decodeUri(text: string): string | null {
  // Malformed escapes, such as a cut-off UTF-8 sequence, make decodeURIComponent throw.
  try {
    return decodeURIComponent(text)
  } catch {
    return null
  }
}

/** The link target of a workspace path. Hidden files and paths that escape their folder have none. */
function encodeReferencePath(path: unknown): string | null {
  if (typeof path !== 'string' || UNFIT_FOR_PATH.test(path)) return null
  const segments = path.split('/')
  // An empty segment means an empty path or a leading, trailing or doubled slash. The dot test
  // covers "." and ".." along with hidden names.
  if (segments.some((segment) => segment === '' || segment.startsWith('.'))) return null
  const encoded = segments.map(encodeUriStrict)
  return encoded.includes(null) ? null : `./${encoded.join('/')}`
}

/** Only the encoder's canonical form is a reference. */
function decodeReferencePath(target: string): string | null {
  if (!target.startsWith('./')) return null
  // Splitting comes before decoding, so "b%2Fc" stays one segment here. It then joins as "b/c",
  // which encodes back with a plain slash, differs from the target and is refused.
  const segments = target.slice(2).split('/').map(decodeUri)
  const path = segments.join('/')
  return !segments.includes(null) && encodeReferencePath(path) === target ? path : null
}

function decodeAssetId(encoded: string): string | null {
  const id = decodeUri(encoded)
  return isValidAssetId(id) && encodeUriStrict(id) === encoded ? id : null
}

/**
 * Builds a new object from the known fields, so extra properties of the input are dropped.
 */
function normalizeInlineReference(value: unknown): InlineReference | null {
  if (!isRecord(value) || !isValidReferenceLabel(value.label)) return null
  const { label, path, id } = value
  if (value.kind === 'asset') {
    const assetKind = oneOf(ASSET_KINDS, value.assetKind)
    return assetKind && isValidAssetId(id) ? { kind: 'asset', assetKind, id, label } : null
  }
  const kind = oneOf(PATH_KINDS, value.kind)
  if (!kind || typeof path !== 'string' || encodeReferencePath(path) === null) return null
  return kind === 'skill' && !isSkillReferencePath(path) ? null : { kind, path, label }
}

export function serializeInlineReference(value: InlineReference): string {
  const reference = normalizeInlineReference(value)
  if (!reference) return ''
  const target =
    reference.kind === 'asset'
      ? `${ASSET_SCHEME}${ASSET_LINK_KINDS[reference.assetKind]}/${encodeUriStrict(reference.id)}`
      : encodeReferencePath(reference.path)
  return `[${escapeReferenceLabel(reference.label)}](${target} "${TITLE_PREFIX}${reference.kind}")`
}

/**
 * Puts a backslash before each backslash and square bracket, so that a label such as "a]" cannot
 * close the link text early.
 */
const escapeReferenceLabel = (label: string): string => label.replace(/[\\[\]]/g, '\\$&')

/**
 * Accepts just the escapes that escapeReferenceLabel writes. A label like "c\.md" gives null,
 * which makes the whole link no reference.
 */
export function unescapeReferenceLabel(text: string): string | null {
  return /^(?:\\[\\[\]]|[^\\[\]])*$/.test(text) ? text.replace(/\\([\\[\]])/g, '$1') : null
}

/** Decodes a link found by a markdown parser. */
export function parseReferenceLink(target: unknown, title: unknown, label: unknown): InlineReference | null {
  if (typeof target !== 'string' || typeof title !== 'string' || !title.startsWith(TITLE_PREFIX)) return null
  const kind = title.slice(TITLE_PREFIX.length)
  // A target that fails to decode arrives as a null path, which normalizing turns into a null
  // result.
  if (kind !== 'asset') return normalizeInlineReference({ kind, path: decodeReferencePath(target), label })
  // If the pattern does not match, word is undefined and equals no link segment, so encodedId is
  // set whenever an asset kind is found.
  const [, word, encodedId] = /^yune:\/\/([a-z-]+)\/([^/?#]+)$/.exec(target) ?? []
  const assetKind = ASSET_KINDS.find((candidate) => ASSET_LINK_KINDS[candidate] === word)
  return assetKind ? normalizeInlineReference({ kind, assetKind, id: decodeAssetId(encodedId), label }) : null
}

export function workspaceInlineReference(reference: WorkspaceReference, label?: string): PathReference {
  const path = textOf(reference.path) ?? ''
  // Trailing slashes are cut for the name but stay in the path: "a/b/" is labelled "b". A path of
  // slashes alone falls back to itself.
  const name = path.replace(/\/+$/, '').split('/').at(-1) || path
  const kind = reference.kind === 'directory' ? 'directory' : 'file'
  return { kind, path, label: isValidReferenceLabel(label) ? label : name }
}

export function assetInlineReference(reference: AssetReference, label?: string): InlineAssetReference {
  const assetKind = filledText(reference.kind) ? reference.kind : 'factor'
  const id = textOf(reference.id) ?? ''
  // "strategy_backtest" becomes "Strategy Backtest", followed by the first eight characters of the
  // id.
  const words = assetKind.replaceAll('_', ' ').replace(/\b[a-z]/g, (letter) => letter.toUpperCase())
  return { kind: 'asset', assetKind, id, label: isValidReferenceLabel(label) ? label : `${words} · ${id.slice(0, 8)}` }
}
