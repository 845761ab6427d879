/*
 * Cites assets or workspace entries in the draft of the current chat. Both exported functions turn
 * their entries into inline references and share addReferences, which switches to the chat page,
 * waits for its editor and then hands them over.
 */
import { until } from '@vueuse/core'
import {
  assetInlineReference,
  workspaceInlineReference,
  type InlineReference,
} from '@/renderer/research/conversation-engine/references/inline-reference'
import type { AssetReference, WorkspaceReference } from '@/renderer/research/foundation/records/sessions'
import type { ResearchPageProps } from './pages/page-props'

/** The chat page and its editor load on demand. */
const COMPOSER_WAIT_MS = 10_000

type Host = Pick<ResearchPageProps, 'conversation' | 'page' | 'navigation'>

/** Shows the chat and cites the references in its draft, unless the user moves on first. */
async function addReferences(references: InlineReference[], { conversation, page, navigation }: Host): Promise<void> {
  const { composerId } = conversation
  // The id is compared with the one from the start, so that references do not land in a
  // conversation opened meanwhile.
  const isHere = () => conversation.composerId === composerId && navigation.currentPage() === 'chat'
  if (!(await navigation.switchPage('chat'))) return
  // Moving on also ends the wait, and a timeout resolves instead of throwing; if there is still no
  // composer, the references are dropped.
  await until(() => page.composer !== null || !isHere()).toBe(true, { timeout: COMPOSER_WAIT_MS })
  if (isHere()) page.composer?.addReferences(references)
}

export const addAssetReferences = (assets: readonly (AssetReference & { title?: string })[], host: Host) =>
  addReferences(
    assets.map((asset) => assetInlineReference(asset, asset.title)),
    host,
  )

export const addWorkspaceReferences = (entries: readonly WorkspaceReference[], host: Host) =>
  addReferences(
    entries.map((entry) => workspaceInlineReference(entry)),
    host,
  )
