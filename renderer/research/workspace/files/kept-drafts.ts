import { watch } from 'vue'
import { takeOver, writesEnded } from '@/renderer/research/documents/shared/text-writes'
import { isRecord } from '@/renderer/utils/values'
import {
  dropUnsavedText,
  keepUnsavedText,
  readUnsavedText,
  readUnsavedTexts,
} from '@/renderer/research/foundation/unsaved-texts'
import { isSameOrInside } from '../tree/path-rules'
import { isEdited, type FileDocument } from './file-document'

// Unsaved drafts are kept outside the page, with the version that they are based on.

type KeptDraft = Pick<FileDocument, 'draft' | 'content' | 'etag' | 'revision' | 'request'>

export const placeOf = (path: string) => `file:${path}`
const pathAt = (place: string) => place.slice(placeOf('').length)

const isKept = (document: FileDocument) => !document.unconfirmed && (isEdited(document) || !!document.request)

export const draftOf = ({ draft, content, etag, revision, request }: FileDocument): KeptDraft => ({
  draft,
  content,
  etag,
  revision,
  request,
})

/** Follows the documents at once: the panel may close in the same moment in which a draft is given up. */
export function keepDrafts(documents: ReadonlyMap<string, FileDocument>): void {
  const draftsByPath = () =>
    new Map([...documents.values()].filter(isKept).map((document) => [document.path, draftOf(document)]))
  watch(
    draftsByPath,
    (drafts, before) => {
      for (const path of before.keys()) if (!drafts.has(path)) dropUnsavedText(placeOf(path))
      for (const [path, draft] of drafts) keepUnsavedText(placeOf(path), draft)
    },
    { flush: 'sync' },
  )
}

/** The path changes so far, which a read has to wait for. */
let followed = Promise.resolve()

/** Drafts of files that are not open yet move along with a relocated path, too, and go with a deleted one. */
export function followKeptDrafts(from: string, to?: string): void {
  followed = followed.then(async () => {
    for (const [place, kept] of await readUnsavedTexts(placeOf(from))) {
      const path = pathAt(place)
      if (!isRecord(kept) || !isSameOrInside(path, from)) continue
      dropUnsavedText(place)
      // The request names the old path.
      if (to !== undefined) keepUnsavedText(placeOf(to + path.slice(from.length)), { ...kept, request: undefined })
    }
  })
}

/** The files at or inside the path of which an earlier page may have kept a draft. */
export async function keptPathsInside(path: string): Promise<string[]> {
  await followed
  const kept = [...(await readUnsavedTexts(placeOf(path)))].filter(([, value]) => isRecord(value))
  return kept.map(([place]) => pathAt(place)).filter((other) => isSameOrInside(other, path))
}

/** The draft that an earlier page kept of this file, in the document's own fields. */
export async function readKeptDraft(path: string, signal: AbortSignal): Promise<Partial<KeptDraft>> {
  await followed
  await takeOver(placeOf(path), signal)
  const kept = await readUnsavedText(placeOf(path))
  const isDraft = isRecord(kept) && ['draft', 'content', 'etag'].every((key) => typeof kept[key] === 'string')
  return isDraft ? kept : {}
}

/** Before the service copies, moves, deletes or packs the files at or inside the path. */
export const writesEndedInside = (path: string): Promise<boolean> =>
  writesEnded((place) => place.startsWith(placeOf('')) && isSameOrInside(pathAt(place), path))
