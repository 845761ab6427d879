import type { ConversationHandlers } from '../document/document-resource'

export interface LibraryProps extends ConversationHandlers {
  userId: string
  /** The selection that the URL names. Only the id of the library's own kind is read. */
  initialFactorId?: string
  initialStrategyId?: string
  initialRunId?: string
  initialFactorVersionId?: string
  initialTuningId?: string
  initialViewTab?: string
  onDirtyChange?: (isDirty: boolean) => void
  onCreatingChange?: (isCreating: boolean) => void
  onAcceptedUrlChange?: (href: string) => void
}

export interface LibraryHandle {
  /** Offers to save unsaved changes; false when the user stays or, except for trading, the save fails. */
  mayLeave(forTrading?: boolean): Promise<boolean> | undefined
  save(): Promise<boolean> | undefined
  discard(): void
  refresh(): Promise<void> | undefined
}

export const forwardLibraryHandle = (library: () => LibraryHandle | null): LibraryHandle => ({
  mayLeave: (forTrading) => library()?.mayLeave(forTrading),
  save: () => library()?.save(),
  discard: () => library()?.discard(),
  refresh: () => library()?.refresh(),
})
