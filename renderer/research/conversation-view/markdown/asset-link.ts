/*
 * Recognizes a link to a research asset only when the whole text fits, with an id of 24 lowercase
 * hex digits; an unknown kind gives null.
 */
import { ASSET_LINK_KINDS } from '@/renderer/research/conversation-engine/references/inline-reference'
import { ASSET_KINDS, type AssetReference } from '@/renderer/research/foundation/records/sessions'

/** Parses the service's link format for research assets. */
export function parseAssetLink(text: string): AssetReference | null {
  const [, word, id] = /^yune:\/\/([a-z-]+)\/([0-9a-f]{24})$/.exec(text) ?? []
  const kind = ASSET_KINDS.find((candidate) => ASSET_LINK_KINDS[candidate] === word)
  return kind ? { kind, id } : null
}
