/*
 * Narrows a wider set of timeline handlers to the three that links use, so that onOpenToolPreview
 * is not passed along.
 */
import type { LinkHandlers } from '../markdown/render/context'
import type { ToolPreview } from '../steps/step-paths'

export interface TimelineHandlers extends LinkHandlers {
  onOpenToolPreview?: (preview: ToolPreview) => void
}

export const linkHandlersOf = ({
  onOpenFile,
  onOpenAssetReference,
  onOpenInlineReference,
}: LinkHandlers): LinkHandlers => ({
  onOpenFile,
  onOpenAssetReference,
  onOpenInlineReference,
})
