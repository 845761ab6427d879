import { nextTick, shallowReactive, shallowRef } from 'vue'
import { workspaceApi } from '@/renderer/research/foundation/endpoints/workspace-api'
import type { WorkspaceError } from '@/renderer/research/foundation/errors/workspace-errors'
import { readToken } from '@/renderer/research/foundation/requests/core'
import { createKeptImages } from '../../images/kept-images'

const IMAGE_DATA_URL = /^data:image\/(?:png|jpeg|webp);base64,[a-z0-9+/]+={0,2}$/i
/** A text that is only scrolled past requests nothing, and the busy frame that creates it sends nothing. */
const SETTLE_MS = 80

const keptSources = createKeptImages<string>(({ length }) => length)

export interface WorkspaceImage {
  path: string
  isLoading: boolean
  /** Absent when the file could not be loaded or decoded. */
  src?: string
}

export type WorkspaceImages = ReturnType<typeof useWorkspaceImages>

/**
 * The workspace images of one text. Each is fetched once and kept for as long as the text shows it. A text that returns
 * starts with the images it had; they are fetched again, as the files may have changed.
 */
export function useWorkspaceImages() {
  const held = new Map<string, { image: WorkspaceImage; request: AbortController; users: number }>()
  const enlarged = shallowRef<{ image: WorkspaceImage; alt: string } | null>(null)

  async function load(path: string, image: WorkspaceImage, signal: AbortSignal): Promise<void> {
    const token = readToken()
    const isCurrent = () => !signal.aborted && readToken() === token
    function show(url: unknown): void {
      const src = typeof url === 'string' && IMAGE_DATA_URL.test(url) ? url : undefined
      Object.assign(image, { isLoading: false, src })
      if (src) keptSources.keep(path, src)
      else keptSources.drop(path)
    }

    await new Promise((resolve) => setTimeout(resolve, SETTLE_MS))
    if (signal.aborted) return
    try {
      const preview = await workspaceApi.preview(path, 0, 1, undefined, signal)
      if (isCurrent()) show(preview.type === 'image' ? preview.data_url : undefined)
    } catch (error) {
      const { status = 0 } = error as WorkspaceError
      const isRefused = status >= 400 && status < 500
      // An outage says nothing about the file, so an image that the text started with stays.
      if (isCurrent()) show(isRefused ? undefined : image.src)
    }
  }

  function closeIfEnlarged(image: WorkspaceImage): void {
    if (enlarged.value?.image === image) enlarged.value = null
  }

  function acquire(path: string, authToken: string | null) {
    const key = `${path}\0${authToken}`
    const entry = held.get(key) ?? {
      image: shallowReactive<WorkspaceImage>({ path, isLoading: true, src: keptSources.find(path) }),
      request: new AbortController(),
      users: 0,
    }
    if (!held.has(key)) void load(path, entry.image, entry.request.signal)
    held.set(key, entry)
    entry.users++

    function release(): void {
      entry.users--
      // The same update may mount the image again elsewhere in its block.
      void nextTick(() => {
        if (entry.users > 0) return
        entry.request.abort()
        held.delete(key)
        closeIfEnlarged(entry.image)
      })
    }
    return { image: entry.image, release }
  }

  function markBroken(image: WorkspaceImage): void {
    image.src = undefined
    keptSources.drop(image.path)
    closeIfEnlarged(image)
  }

  return { acquire, markBroken, enlarged }
}
