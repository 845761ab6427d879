/*
 * Turns untrusted event data into image records, or undefined if it does not fit. An entry is
 * either a stored image or a marker with an error code, and never both. parseToolImages checks the
 * event itself and passes its list to takeImages, which parses each entry and enforces the limit.
 * Results are built field by field, so unknown fields do not get through.
 */
import {
  IMAGE_ERRORS,
  IMAGE_TYPES,
  type StoredToolImage,
  type ToolImage,
  type ToolImagesEvent,
} from '@/renderer/research/foundation/records/tool-images'
import { isSafeCount, isRecord } from '@/renderer/utils/values'
import { isSet, oneOf } from '../values'

const IMAGE_ID = /^[0-9a-f]{64}$/
const MAX_IMAGE_BYTES = 20 * 1024 * 1024
const MAX_INDEX = 2 ** 31 - 1
export const MAX_CALL_ID = 512
const MAX_TOOL_NAME = 128
const MAX_ENTRIES = 20

export const isStoredImage = (image: ToolImage | undefined): image is StoredToolImage =>
  image !== undefined && 'image_id' in image

export function parseToolImage(value: unknown): ToolImage | undefined {
  if (!isRecord(value)) return undefined
  const { content_index, image_id, mime_type, size_bytes, error_code, omitted_count } = value
  if (!isSafeCount(content_index) || content_index > MAX_INDEX) return undefined
  // One image field is enough to hold the entry to the image rules, so a half-filled image cannot
  // pass as a marker.
  const isImage = isSet(image_id) || isSet(mime_type) || isSet(size_bytes)

  if (!isImage) {
    const code = oneOf(IMAGE_ERRORS, error_code)
    // A zero or malformed count is left out, but the marker itself remains valid.
    const omitted = isSafeCount(omitted_count) && omitted_count > 0 ? { omitted_count } : undefined
    return code && { content_index, error_code: code, ...omitted }
  }
  const type = oneOf(IMAGE_TYPES, mime_type)
  const hasBytes = isSafeCount(size_bytes) && size_bytes > 0 && size_bytes <= MAX_IMAGE_BYTES
  if (isSet(error_code) || !type || !hasBytes) return undefined
  if (typeof image_id !== 'string' || !IMAGE_ID.test(image_id)) return undefined
  return { content_index, image_id, mime_type: type, size_bytes }
}

export function parseToolImages(event: unknown): ToolImagesEvent | undefined {
  if (!isRecord(event) || event.type !== 'tool_images') return undefined
  const { tool_call_id, tool, images } = event
  if (typeof tool_call_id !== 'string' || tool_call_id.trim() === '' || tool_call_id.length > MAX_CALL_ID) {
    return undefined
  }
  if (!Array.isArray(images)) return undefined
  // An unusable tool name is only left out, whereas an unusable call id rejects the whole event.
  const name = typeof tool === 'string' && tool.length <= MAX_TOOL_NAME ? { tool } : undefined
  return { tool_call_id, ...name, images: takeImages(images) }
}

/** The first entries up to the limit, plus one marker for the rest. */
function takeImages(entries: readonly unknown[]): ToolImage[] {
  const taken = new Map<number, ToolImage>()
  let count = 0
  let hasLimitMarker = false
  for (const entry of entries) {
    const image = parseToolImage(entry)
    // The first valid entry with an index wins, and repeats do not count towards the limit.
    if (!image || taken.has(image.content_index)) continue
    const isLimitMarker = !isStoredImage(image) && image.error_code === 'native_image_limit_exceeded'
    // The limit marker has its own place beside the twenty entries, so the result holds at most
    // 21. The loop must go on after the twentieth entry, as the marker may come last. Markers with
    // other error codes count like images.
    if (isLimitMarker ? hasLimitMarker : count === MAX_ENTRIES) continue
    if (isLimitMarker) hasLimitMarker = true
    else count++
    taken.set(image.content_index, image)
  }
  return [...taken.values()]
}
