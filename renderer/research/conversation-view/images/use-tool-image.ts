/*
 * Loads the picture of a tool step and exposes it as an object URL or an error text. One watcher
 * drives the loading: it runs again when the image's content, the run or the retry counter
 * changes, and its cleanup cancels the request and resets the state. Blobs live in a store shared
 * by all users of this module and keyed by address, so a component that is mounted again can show
 * its picture without a request.
 */
import { shallowReactive, shallowRef, watch } from 'vue'
import { resolveErrorMessage } from '@/renderer/research/foundation/errors/resolve'
import { path } from '@/renderer/research/foundation/endpoints/endpoint-helpers'
import type { ToolImage, ToolImageMarker } from '@/renderer/research/foundation/records/tool-images'
import { apiUrl } from '@/renderer/research/foundation/requests/api-url'
import { authHeaders, readToken, safeFetch } from '@/renderer/research/foundation/requests/core'
import { createKeptImages } from './kept-images'

const NATIVE_IMAGE_ERROR_TEXTS: Record<ToolImageMarker['error_code'], string> = {
  native_image_invalid: '图片数据无效，无法展示。',
  native_image_unsupported: '图片格式暂不支持。',
  native_image_too_large: '图片过大，无法展示。',
  native_image_save_failed: '图片保存失败，无法展示。',
  native_image_limit_exceeded: '图片数量超出限制。',
}
const LOAD_FAILED = '图片加载失败'

const keptImages = createKeptImages<Blob>(({ size }) => size)

async function fetchImage(url: string, signal: AbortSignal): Promise<Blob> {
  const response = await safeFetch(url, { headers: authHeaders(), signal }, LOAD_FAILED)
  if (!response.ok) throw new Error(LOAD_FAILED)
  return response.blob()
}

/** Loads a tool's image into an object URL; an `img` could not send the token. */
export function useToolImage(image: () => ToolImage | undefined, runId: () => string) {
  const state = shallowReactive({ url: '', error: '', isEnlarged: false })
  const retries = shallowRef(0)
  let address = ''

  function show(next: Partial<typeof state>): void {
    // An object URL holds on to its blob until it is revoked, so the previous one is released
    // before the state is replaced.
    if (state.url) URL.revokeObjectURL(state.url)
    Object.assign(state, { url: '', error: '', isEnlarged: false }, next)
  }

  // A refresh of the run replaces its records, so the image is compared by value.
  watch(
    [() => JSON.stringify(image()), runId, retries],
    async (_, __, onCleanup) => {
      const request = new AbortController()
      onCleanup(() => {
        request.abort()
        show({})
      })
      const source = image()
      if (!source) return show({ error: '图片信息无效，无法展示。' })
      if ('error_code' in source)
        return show({ error: NATIVE_IMAGE_ERROR_TEXTS[source.error_code] ?? '图片无法展示。' })

      // Remembered outside the watcher so that markBroken knows which blob to drop.
      address = apiUrl(path`/runs/${runId()}/images/${source.image_id}`)
      const kept = keptImages.find(address)
      if (kept) return show({ url: URL.createObjectURL(kept) })

      const token = readToken()
      // The token can change during the request, and a blob fetched for the earlier login must not
      // enter the store of the present one.
      const isCurrent = () => !request.signal.aborted && readToken() === token
      try {
        const blob = await fetchImage(address, request.signal)
        if (!isCurrent()) return
        keptImages.keep(address, blob)
        show({ url: URL.createObjectURL(blob) })
      } catch (error) {
        if (isCurrent()) show({ error: resolveErrorMessage(error, LOAD_FAILED) })
      }
    },
    { immediate: true },
  )

  return {
    state,
    retry: () => retries.value++,
    markBroken() {
      // Otherwise a retry would find the same undecodable blob and send no request.
      keptImages.drop(address)
      show({ error: '图片无法读取或解码，请重试。' })
    },
  }
}
