import { inject, type InjectionKey } from 'vue'
import type { InlineReference } from '@/renderer/research/conversation-engine/references/inline-reference'
import type { AssetReference } from '@/renderer/research/foundation/records/sessions'
import type { WorkspaceImages } from './use-workspace-images'

export interface LinkHandlers {
  /** Also switches on workspace images and shows blocked links as plain text. */
  onOpenFile?: (path: string) => void
  onOpenAssetReference?: (reference: AssetReference) => void
  onOpenInlineReference?: (reference: InlineReference) => void
}

export interface MarkdownSettings extends LinkHandlers {
  /** The workspace file being shown; absent for conversation texts. */
  sourcePath?: string
  preserveLineBreaks?: boolean
  /** Shows links to public sites as chips. */
  externalLinkTags?: boolean
  websiteSources?: readonly unknown[]
  /** Titles by canonical asset link. */
  assetTitles?: ReadonlyMap<string, string>
}

/** Shared by the parts of one rendered text. State lives here so that it survives a change of a block's structure. */
export interface MarkdownContext {
  /** Reactive: a block renders again only when a setting that it has read changes. */
  settings: MarkdownSettings
  /** Keeps the footnote ids of several texts apart. */
  documentId: string
  images: WorkspaceImages
  failedIcons: Set<string>
}

export const MARKDOWN_CONTEXT: InjectionKey<MarkdownContext> = Symbol('markdown')

export const useMarkdownContext = (): MarkdownContext => inject(MARKDOWN_CONTEXT)!
