import { until } from '@vueuse/core'
import {
  assetInlineReference,
  workspaceInlineReference,
  type InlineReference,
} from '@/renderer/research/conversation-engine/references/inline-reference'
import type { AssetReference, WorkspaceReference } from '@/renderer/research/foundation/records/sessions'
import type { ConversationPageState } from './conversation/use-conversation-page'
import type { ResearchNavigation } from './navigation/research-navigation'

/** The chat page and its editor load on demand. */
const COMPOSER_WAIT_MS = 10_000

/** Shows the chat and cites the references in its draft, unless the user moves on first. */
async function addReferences(
  references: InlineReference[],
  page: ConversationPageState,
  navigation: ResearchNavigation,
): Promise<void> {
  const { scopeKey } = page
  const isHere = () => page.scopeKey === scopeKey && navigation.currentPage() === 'chat'
  if (!(await navigation.switchPage('chat'))) return
  await until(() => page.composer !== null || !isHere()).toBe(true, { timeout: COMPOSER_WAIT_MS })
  if (isHere()) page.composer?.addReferences(references)
}

export const addAssetReferences = (
  assets: readonly (AssetReference & { title?: string })[],
  page: ConversationPageState,
  navigation: ResearchNavigation,
) =>
  addReferences(
    assets.map((asset) => assetInlineReference(asset, asset.title)),
    page,
    navigation,
  )

export const addWorkspaceReferences = (
  entries: readonly WorkspaceReference[],
  page: ConversationPageState,
  navigation: ResearchNavigation,
) =>
  addReferences(
    entries.map((entry) => workspaceInlineReference(entry)),
    page,
    navigation,
  )
