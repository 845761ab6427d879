/*
 * Turns the finished image searches of a timeline into items that can be shown. The collecting
 * step picks raw entries out of the tool blocks without looking inside them; the parsing step then
 * checks each entry and drops those without an accepted page and image address.
 */
import { textOf } from '@/renderer/research/conversation-engine/runs/values'
import type { TimelineBlock } from '@/renderer/research/foundation/records/conversation-run'
import { isRecord } from '@/renderer/utils/values'
import { publicImageSearchUrl } from '../markdown/links/public-url'

export interface ImageSearchItem {
  key: string
  title: string
  /** The page that holds the image. */
  source: string
  image: string
  preview?: string
}

/**
 * Counts for each search alone, so a timeline with several searches can yield more.
 */
const RESULTS_PER_SEARCH = 10
const TITLE_LENGTH = 300

export const collectImageSearchResults = (timeline: readonly TimelineBlock[]): unknown[] =>
  timeline
    .filter(({ kind, name, status }) => kind === 'tool' && name === 'yune_web_search' && status === 'completed')
    .flatMap(({ detail }): unknown[] => {
      const isImageSearch = detail?.kind === 'search' && ['image', 'visual'].includes(detail.search_type ?? '')
      return isImageSearch && Array.isArray(detail.image_results)
        ? detail.image_results.slice(0, RESULTS_PER_SEARCH)
        : []
    })

export const parseImageSearchResults = (results: readonly unknown[]): ImageSearchItem[] =>
  results.flatMap((entry, at) => {
    if (!isRecord(entry)) return []
    const source = publicImageSearchUrl(entry.url)
    const image = publicImageSearchUrl(entry.image_url)
    if (!source || !image) return []
    // The position in the key keeps two entries with the same page and image apart. A preview has
    // to be https: the thumbnail is tried first, then the image itself, and otherwise there is
    // none.
    return {
      key: [source.href, image.href, at].join('\0'),
      title: textOf(entry.title)?.trim().slice(0, TITLE_LENGTH) || source.hostname,
      source: source.href,
      image: image.href,
      preview: [publicImageSearchUrl(entry.thumbnail_url), image].find((url) => url?.protocol === 'https:')?.href,
    }
  })
