import { refAutoReset, useEventListener } from '@vueuse/core'
import { computed, watch } from 'vue'
import { t } from '@/renderer/research/foundation/i18n'

export interface FileDropOptions {
  enabled(): boolean
  /** Identifies the composer that would get the files. */
  scopeKey(): string
  onFiles(files: File[]): void
  onFolderDrop(): void
}

/** The events of a drag come several times a second, also while it rests. */
const ABANDONED_MS = 1000

export const carriesFiles = ({ dataTransfer }: DragEvent): boolean =>
  !!dataTransfer && (dataTransfer.types.includes('Files') || dataTransfer.files.length > 0)

export const carriesFolder = ({ dataTransfer }: DragEvent): boolean =>
  [...(dataTransfer?.items ?? [])].some((item) => item.webkitGetAsEntry()?.isDirectory)

export const folderDropText = (): string =>
  t(
    '请上传文件夹中的文件，或将文件夹压缩后上传。',
    '請上傳資料夾中的檔案，或先壓縮資料夾再上傳。',
    'Select the files in the folder or upload it as an archive.',
  )

const isInside = ({ currentTarget }: DragEvent, node: EventTarget | null) =>
  currentTarget instanceof Node && node instanceof Node && currentTarget.contains(node)

/** Accepts files dropped anywhere on the element that its handlers are bound to. Other drags pass through. */
export function useFileDrop({ enabled, scopeKey, onFiles, onFolderDrop }: FileDropOptions) {
  /** Ends by itself: an element that was removed under the pointer cannot report that the drag has left. */
  const isOver = refAutoReset(false, ABANDONED_MS)
  const reset = () => (isOver.value = false)
  useEventListener(window, 'dragend', reset)
  watch([enabled, scopeKey], reset, { flush: 'sync' })

  /** Also a refused drag is claimed, or the browser would open the file. */
  function claim(event: DragEvent): boolean {
    if (!isInside(event, event.target) || !carriesFiles(event)) return false
    event.preventDefault()
    event.dataTransfer!.dropEffect = enabled() ? 'copy' : 'none'
    return true
  }

  function onDragOver(event: DragEvent): void {
    if (claim(event) && enabled()) isOver.value = true
  }

  return {
    isDraggingFiles: computed(() => isOver.value && enabled()),
    onDragEnter: onDragOver,
    onDragOver,
    onDragLeave(event: DragEvent): void {
      if (!isInside(event, event.relatedTarget)) reset()
    },
    onDropCapture(event: DragEvent): void {
      if (!claim(event)) return
      event.stopPropagation()
      reset()
      if (!enabled()) return
      const { files } = event.dataTransfer!
      if (carriesFolder(event)) onFolderDrop()
      else if (files.length > 0) onFiles([...files])
    },
  }
}
