/*
 * Defines the readers for workspace entries, search hits, file contents and previews, which remove
 * named fields of a wrong type and leave the others as sent.
 */
import type {
  AssetReferenceSearchResult,
  SkillSearchResult,
  WorkspaceEntry,
  WorkspaceFileContent,
  WorkspacePreview,
} from '../../records/workspace'
import { listOfRecords, reader } from './reader'

export const readEntry = reader<WorkspaceEntry>({ texts: 'name' })

export const readAssetHit = reader<AssetReferenceSearchResult['items'][number]>({ texts: 'title', scalars: 'id' })

export const readSkill = reader<SkillSearchResult['items'][number]>({ texts: 'name description' })

/**
 * `content` is a source: a number there is removed, because saving its text form would overwrite
 * the real file.
 */
export const readFile = reader<WorkspaceFileContent>({ texts: 'language', sources: 'content', scalars: 'version' })

/** The revision is opaque and sent back. */
export const readPreview = reader<WorkspacePreview>({
  texts: 'data_url',
  scalars: 'offset total_rows total_units sheet_index',
  inner: {
    sheets: listOfRecords(reader({ texts: 'name', scalars: 'index' })),
    blocks: listOfRecords(reader({ texts: 'text data_url' })),
  },
})
