export const IMAGE_TYPES = ['image/png', 'image/jpeg', 'image/gif', 'image/webp'] as const
export const IMAGE_ERRORS = [
  'native_image_invalid',
  'native_image_unsupported',
  'native_image_too_large',
  'native_image_limit_exceeded',
  'native_image_save_failed',
] as const

/** An image produced by a tool call; the service stores its bytes. */
export interface StoredToolImage {
  content_index: number
  image_id: string
  mime_type: (typeof IMAGE_TYPES)[number]
  size_bytes: number
}

/** A placeholder for images that the service could not store. */
export interface ToolImageMarker {
  content_index: number
  error_code: (typeof IMAGE_ERRORS)[number]
  omitted_count?: number
}

export type ToolImage = StoredToolImage | ToolImageMarker

export interface ToolImagesEvent {
  tool_call_id: string
  tool?: string
  images: ToolImage[]
}
