/*
 * Follows tool images from raw event data to the groups shown for a run. The first two tests call
 * the parsers directly, with single entries and then a whole event. The third sends a timeline
 * through normalizeRun before projectRunImages, so the projection receives normalized blocks.
 */
import { expect, test } from 'vitest'
import { projectRunImages } from './image-projection'
import { normalizeRun } from '../normalize-run'
import { parseToolImage, parseToolImages } from './tool-images'

const image = { content_index: 0, image_id: 'a1'.repeat(32), mime_type: 'image/png', size_bytes: 9 }
const marker = { content_index: 1, error_code: 'native_image_limit_exceeded', omitted_count: 3 }

// Each value gets an unknown field, which must be dropped without rejecting the entry. The
// rejected ones differ from a valid one in a single field: 20 * 2 ** 20 + 1 is one byte over the
// size limit, and 2 ** 31 is one above the highest index.
test.each<[boolean, object]>([
  [true, image],
  [true, marker],
  [false, { ...image, image_id: image.image_id.toUpperCase() }],
  [false, { ...image, size_bytes: 0 }],
  [false, { ...image, size_bytes: 20 * 2 ** 20 + 1 }],
  [false, { ...image, mime_type: 'image/bmp' }],
  [false, { ...image, error_code: marker.error_code }],
  [false, { ...image, content_index: 2 ** 31 }],
  [false, { ...marker, error_code: 'other' }],
])('%s: %o is an image or an omission marker', (isValid, value) =>
  expect(parseToolImage({ ...value, more: 1 })).toEqual(isValid ? value : undefined),
)

test('an event keeps twenty images and one marker for the rest', () => {
  const images = Array.from({ length: 25 }, (_, at) => ({ ...image, content_index: at }))
  const event = {
    type: 'tool_images',
    tool_call_id: 'c',
    images: [images[0], ...images, ...[30, 31].map((at) => ({ ...marker, content_index: at }))],
  }
  // The repeated index 0 takes no extra place, so 0 to 19 fill the limit and 20 to 24 are dropped.
  // Of the two markers, only the first, at 30, is kept.
  expect(parseToolImages(event)?.images.map(({ content_index }) => content_index)).toEqual([...Array(20).keys(), 30])
  for (const tool_call_id of ['  ', 'c'.repeat(513)])
    expect(parseToolImages({ ...event, tool_call_id })).toBeUndefined()
})

test('a file written twice shows its latest images at the first position; read images are shown separately', () => {
  const block = (id: string, seq: number, fields: object = {}) => ({
    id,
    seq,
    kind: 'image',
    status: 'completed',
    tool_call_id: id[0],
    image,
    ...fields,
  })
  const chart = { name: 'bash', image_source_path: 'chart.png' }
  const timeline = [
    block('a1', 1, chart),
    block('free', 2, { name: 'bash' }),
    block('b1', 5, chart),
    block('b2', 5, { ...chart, image: marker }),
    block('r1', 6, { name: 'read', image_source_path: 'chart.png' }),
    block('old', 7, { image_source_path: 'photo.png' }),
  ]
  // The expected b1 has seq 5 but comes before free with seq 2, because it takes the place of a1,
  // which wrote the same path at seq 1.
  const shown = projectRunImages(normalizeRun({ id: 'r', timeline: timeline as never }))
  expect(Object.values(shown).map((blocks: { id: string }[]) => blocks.map(({ id }) => id))).toEqual([
    ['b1', 'free'],
    ['a1', 'b2'],
    ['r1', 'old'],
  ])
})
