import { useEventListener } from '@vueuse/core'
import { computed, shallowRef, watch } from 'vue'
import { t } from '@/renderer/research/foundation/i18n'

export interface FileDropOptions {
  enabled(): boolean
  /** Identifies the composer that would get the files. */
  scopeKey(): string
  onFiles(files: File[]): void
  onFolderDrop(): void
}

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
  /** How many nested elements the drag has entered. */
  const depth = shallowRef(0)
  const reset = () => (depth.value = 0)
  useEventListener(window, 'dragend', reset)
  watch([enabled, scopeKey], reset, { flush: 'sync' })

  /** Also a refused drag is claimed, or the browser would open the file. */
  function claim(event: DragEvent): boolean {
    if (!isInside(event, event.target) || !carriesFiles(event)) return false
    event.preventDefault()
    event.dataTransfer!.dropEffect = enabled() ? 'copy' : 'none'
    return true
  }

  return {
    isDraggingFiles: computed(() => depth.value > 0 && enabled()),
    onDragEnter(event: DragEvent): void {
      if (claim(event) && enabled()) depth.value++
    },
    onDragOver(event: DragEvent): void {
      if (claim(event) && enabled()) depth.value ||= 1
    },
    onDragLeave(event: DragEvent): void {
      if (depth.value === 0 || !isInside(event, event.target)) return
      const left = depth.value - 1
      if (isInside(event, event.relatedTarget)) depth.value = Math.max(1, left)
      else depth.value = event.relatedTarget === null ? left : 0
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
